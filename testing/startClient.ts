import { vi } from "vitest";
import { connectClient } from "./connectClient.ts";
import { startTrustedService } from "./startTrustedService.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

/** `connectClient` with a service of its own. What is written to the log stays out of the test's output. */
export async function startClient() {
  const lines = [vi.spyOn(console, "log"), vi.spyOn(console, "warn")].map((spy) =>
    spy.mockImplementation(() => {}),
  );
  const service = await startTrustedService();
  const client = await connectClient({ origin: service.origin, dataFolder: temporaryFolder() });
  return {
    ...client,
    service,
    /** Everything that was logged, as one text. */
    logged: () => lines.flatMap((spy) => spy.mock.calls).join("\n"),
  };
}
