import type { FileSystem } from "../../../platform/FileSystem.ts";
import type { SecureStore } from "../../../platform/SecureStore.ts";
import type { Database } from "../../db/Database.ts";
import type { CredentialsMirrorRepository } from "../../repositories/CredentialsMirrorRepository.ts";
import { createSavrionClient } from "../client/SavrionClient.ts";
import type { PreferencesService } from "../preferences/PreferencesService.ts";
import { GroupCredentialsStore } from "./GroupCredentialsStore.ts";
import { GroupManager } from "./GroupManager.ts";
import { SavrionCredentials } from "./SavrionCredentials.ts";

type Needs = {
  files: FileSystem;
  secureStore: SecureStore;
  databases: Database;
  credentialsMirror: CredentialsMirrorRepository;
  preferences: PreferencesService;
  onUserChange: () => void;
};

/** The connected groups and the way to their servers. */
export function createGroupServices(needs: Needs) {
  const { files, secureStore, databases, credentialsMirror, preferences, onUserChange } = needs;
  const groupCredentials = new GroupCredentialsStore({
    secureStore,
    mirror: credentialsMirror,
    onUserChange,
  });
  const savrionCredentials = new SavrionCredentials({ secureStore });
  const savrionClient = createSavrionClient({ groupCredentials, savrionCredentials, preferences, files });
  const groupManager = new GroupManager({
    groupCredentials,
    savrionCredentials,
    preferences,
    databases,
    client: savrionClient,
  });
  return { groupCredentials, savrionCredentials, savrionClient, groupManager };
}
