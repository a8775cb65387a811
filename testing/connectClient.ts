/*
 * Puts the service client together from the real stores and services, without a window or a
 * running application. The shared database is migrated before the mirror gets it, and both groups
 * are stored before one of them is made active. The client is handed out wrapped by `inGroup`,
 * which settles at the time of each call which group the call belongs to.
 */
import { MigrationService } from "../src/domain/db/MigrationService.ts";
import { MIGRATIONS } from "../src/domain/db/migrationFiles.ts";
import { CredentialsMirrorRepository } from "../src/domain/repositories/CredentialsMirrorRepository.ts";
import { CredentialsCrypto } from "../src/domain/repositories/credentialsCrypto.ts";
import { createSavrionClient } from "../src/domain/services/client/SavrionClient.ts";
import { GroupCredentialsStore } from "../src/domain/services/groups/GroupCredentialsStore.ts";
import { SavrionCredentials } from "../src/domain/services/groups/SavrionCredentials.ts";
import { currentWindowGroup, withWindowGroup } from "../src/domain/services/groups/WindowGroupContext.ts";
import { createPreferencesService } from "../src/domain/services/preferences/PreferencesService.ts";
import { FileSystem } from "../src/platform/FileSystem.ts";
import { SecureStore } from "../src/platform/SecureStore.ts";
import { SQLite } from "../src/platform/SQLite.ts";
import { fakeEncryption } from "./fakeEncryption.ts";
import { SAMPLE_PASSWORD } from "./service/sampleGroups.ts";

/**
 * The service client alone, its stores in memory, with both sample groups connected as Anna; calls belong to
 * "sales", the active one, unless the test says otherwise. Nobody has signed in yet.
 */
export async function connectClient({ origin, dataFolder }: { origin: string; dataFolder: string }) {
  const sharedDb = await new SQLite({ folder: undefined }).openDatabaseAsync("qel.db");
  await MigrationService.apply(sharedDb, MIGRATIONS);
  const mirror = new CredentialsMirrorRepository({
    // Whenever the mirror asks for the database it gets this one, already open and migrated, so it
    // reads back what it wrote.
    openSharedDb: async () => sharedDb,
    crypto: new CredentialsCrypto({ secret: "test", getInstallId: async () => "test" }),
    compactSharedDb: async () => {},
  });
  const secureStore = new SecureStore({ dataFolder: undefined, encryption: () => fakeEncryption() });
  const preferences = createPreferencesService({ secureStore, mirror });
  const groupCredentials = new GroupCredentialsStore({ secureStore, mirror });
  const savrionCredentials = new SavrionCredentials({ secureStore });
  // Unlike the database and the secure store, which get no folder, files go to a real one that the
  // caller provides.
  const files = new FileSystem({ dataFolder });
  const savrionClient = createSavrionClient({ groupCredentials, savrionCredentials, preferences, files });

  const anna = { base_url: origin, email: "anna@example.org", password: SAMPLE_PASSWORD };
  // Both groups have the same address and login and differ only in their id, so a mix-up shows in
  // the group and not in a failed login.
  await groupCredentials.upsert("sales", anna);
  await groupCredentials.upsert("logistika", anna);
  await preferences.save({ activeGroupId: "sales" });
  return {
    savrionClient: inGroup("sales", savrionClient),
    groupCredentials,
    savrionCredentials,
    preferences,
    files,
  };
}

/** Its calls belong to the group as long as the test gives them no other. */
export function inGroup<Client extends object>(group: string, client: Client): Client {
  // A group that is already set wins over the one given here. In `inGroup("logistika",
  // inGroup("sales", client))` the outer wrapper sets "logistika", and the inner one finds it and
  // keeps it. `withSignal` returns another client, which has to be wrapped again, or its calls
  // would come without a group. Only own enumerable properties are carried over, and each is taken
  // for a function: a method on a prototype would be lost.
  const calls = Object.entries(client).map(([name, call]) => [
    name,
    name === "withSignal"
      ? (signal: AbortSignal) => inGroup(group, call(signal))
      : (...args: unknown[]) => withWindowGroup(currentWindowGroup() ?? group, () => call(...args)),
  ]);
  return Object.fromEntries(calls);
}
