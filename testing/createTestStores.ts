/*
 * Wires the stores and services that keep credentials and preferences, for tests that need nothing
 * else of the application. They all share one secure store, and the preferences and group
 * credentials also share one mirror. The secure store, the mirror and the database are returned
 * too, so a test can look behind a service or prepare what it will find.
 */
import { vi } from "vitest";
import { MigrationService } from "../src/domain/db/MigrationService.ts";
import { MIGRATIONS } from "../src/domain/db/migrationFiles.ts";
import { CredentialsMirrorRepository } from "../src/domain/repositories/CredentialsMirrorRepository.ts";
import { CredentialsCrypto } from "../src/domain/repositories/credentialsCrypto.ts";
import { GroupCredentialsStore } from "../src/domain/services/groups/GroupCredentialsStore.ts";
import { SavrionCredentials } from "../src/domain/services/groups/SavrionCredentials.ts";
import { createPreferencesService } from "../src/domain/services/preferences/PreferencesService.ts";
import { SecureStore } from "../src/platform/SecureStore.ts";
import { SQLite } from "../src/platform/SQLite.ts";
import { fakeEncryption } from "./fakeEncryption.ts";

/** The stored records with their copies in a shared database, all in memory. */
export async function createTestStores() {
  const secureStore = new SecureStore({ dataFolder: undefined, encryption: () => fakeEncryption() });
  const db = await new SQLite({ folder: undefined }).openDatabaseAsync("qel.db");
  await MigrationService.apply(db, MIGRATIONS);
  // A mock, so that a test can count how often the database is opened or make an opening fail.
  // Otherwise each call gives the same migrated database.
  const openSharedDb = vi.fn(async () => db);
  const crypto = new CredentialsCrypto({ secret: "test", getInstallId: async () => "test" });
  const mirror = new CredentialsMirrorRepository({ openSharedDb, crypto, compactSharedDb: async () => {} });
  return {
    secureStore,
    db,
    openSharedDb,
    mirror,
    preferences: createPreferencesService({ secureStore, mirror }),
    groupCredentials: new GroupCredentialsStore({ secureStore, mirror }),
    savrionCredentials: new SavrionCredentials({ secureStore }),
  };
}
