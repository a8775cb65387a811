import { join } from "node:path";
import { onTestFinished, vi } from "vitest";
import { fakeEncryption } from "./fakeEncryption.ts";
import { fakeHost } from "./fakeHost.ts";

/** The domain layer as a new process finds it: nothing in memory, and on disk what the one before has left. */
export async function loadDomain(profile: string, encryption = fakeEncryption()) {
  const dataFolder = join(profile, "data");
  vi.stubEnv("KORVAN_DATA_DIR", dataFolder);
  vi.stubEnv("KORVAN_DB_DIR", join(dataFolder, "documents", "SQLite"));
  onTestFinished(() => void vi.unstubAllEnvs());
  vi.resetModules();
  endWithTest();
  const services = await import("../src/main-domain/services.ts");
  const { dispatch } = await import("../src/main-domain/dispatch.ts");
  const desktop = fakeHost({ folder: profile, encryption });
  services.installHost(desktop);
  return { ...services, dispatch, desktop };
}

/** The same after its start. */
export async function startDomain(profile: string, encryption = fakeEncryption()) {
  const domain = await loadDomain(profile, encryption);
  const commands = await import("../src/main-domain/backupCommands.ts");
  const { initDomain } = await import("../src/main-domain/initDomain.ts");
  await initDomain();
  // It would otherwise still write when the test has cleared up.
  await domain.dailyBackup.autoBackup();
  return { ...domain, ...commands };
}

/** For what these modules start in the background, the end of the test is that of their process. */
function endWithTest() {
  const earlier = process.listeners("exit");
  onTestFinished(() => {
    for (const listener of process.listeners("exit").filter((listener) => !earlier.includes(listener))) {
      process.off("exit", listener);
      listener(0);
    }
  });
}
