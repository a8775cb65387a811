import { vi } from "vitest";
import { CredentialsMirrorRepository } from "../src/domain/db/CredentialsMirrorRepository.ts";
import { MigrationService } from "../src/domain/db/MigrationService.ts";
import { MIGRATIONS } from "../src/domain/db/migrationFiles.ts";
import { createSavrionClient } from "../src/domain/services/client/SavrionClient.ts";
import { GroupCredentialsStore } from "../src/domain/services/GroupCredentialsStore.ts";
import { PreferencesService } from "../src/domain/services/PreferencesService.ts";
import { SavrionCredentials } from "../src/domain/services/SavrionCredentials.ts";
import { CredentialsCrypto } from "../src/domain/utils/credentialsCrypto.ts";
import { FileSystem } from "../src/platform/FileSystem.ts";
import { SecureStore } from "../src/platform/SecureStore.ts";
import { SQLite } from "../src/platform/SQLite.ts";
import { fakeEncryption } from "./fakeEncryption.ts";
import { SAMPLE_PASSWORD } from "./service/sampleGroups.ts";
import { startTrustedService } from "./startTrustedService.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

/**
 * The service client alone, with both sample groups connected as Anna; "sales" is the active one and nobody has
 * signed in yet. What it writes to the log stays out of the test's output.
 */
export async function startClient() {
  const lines = [vi.spyOn(console, "log"), vi.spyOn(console, "warn")].map((spy) =>
    spy.mockImplementation(() => {}),
  );
  const service = await startTrustedService();
  const sharedDb = await new SQLite({ folder: undefined }).openDatabaseAsync("qel.db");
  await MigrationService.apply(sharedDb, MIGRATIONS);

  const secureStore = new SecureStore({ dataFolder: undefined, encryption: () => fakeEncryption() });
  const mirror = new CredentialsMirrorRepository({
    openSharedDb: async () => sharedDb,
    crypto: new CredentialsCrypto({ secret: "test", getFirstInstallTime: async () => null }),
  });
  const preferences = new PreferencesService({ secureStore, mirror });
  const groupCredentials = new GroupCredentialsStore({ secureStore, mirror });
  const savrionCredentials = new SavrionCredentials({ secureStore });
  const files = new FileSystem({ dataFolder: temporaryFolder() });
  const savrionClient = createSavrionClient({ groupCredentials, savrionCredentials, preferences, files });

  for (const shortName of service.groups.keys()) {
    await groupCredentials.upsert(shortName, {
      base_url: service.origin,
      email: "anna@example.org",
      password: SAMPLE_PASSWORD,
    });
  }
  await preferences.save({ activeGroupId: "sales" });
  return {
    service,
    savrionClient,
    groupCredentials,
    savrionCredentials,
    preferences,
    files,
    /** Everything that was logged, as one text. */
    logged: () => lines.flatMap((spy) => spy.mock.calls).join("\n"),
  };
}
