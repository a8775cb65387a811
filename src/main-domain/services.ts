import { CredentialsMirrorRepository } from "../domain/db/CredentialsMirrorRepository.ts";
import { GroupCredentialsStore } from "../domain/services/GroupCredentialsStore.ts";
import { InstallInfoService } from "../domain/services/InstallInfoService.ts";
import { PreferencesService } from "../domain/services/PreferencesService.ts";
import { SavrionCredentials } from "../domain/services/SavrionCredentials.ts";
import { CredentialsCrypto } from "../domain/utils/credentialsCrypto.ts";
import { APP_SECRET } from "../domain/utils/settings.ts";
import { FileSystem } from "../platform/FileSystem.ts";
import type { Host } from "../platform/Host.ts";
import { SecureStore } from "../platform/SecureStore.ts";

// Every service and repository of the domain layer is created here, once, when the layer is loaded, and is
// handed what it needs. Creating one opens no database, starts no timer and sends no request.

let installedHost: Host | null = null;

/** The main process calls this right after loading the domain layer. */
export function installHost(host: Host) {
  installedHost = host;
}

export function host() {
  if (!installedHost) throw new Error("The desktop shell has not been installed into the domain layer");
  return installedHost;
}

const dataFolder = process.env.KORVAN_DATA_DIR;
const installInfo = new InstallInfoService();

export const files = new FileSystem({ dataFolder });
export const secureStore = new SecureStore({ dataFolder, encryption: () => host().encryption });

const credentialsMirror = new CredentialsMirrorRepository({
  openSharedDb: () => Promise.reject(new Error("The shared database is not open")),
  crypto: new CredentialsCrypto({
    secret: APP_SECRET,
    getFirstInstallTime: () => installInfo.getFirstInstallTime(),
  }),
});

export const preferences = new PreferencesService({ secureStore, mirror: credentialsMirror });
export const groupCredentials = new GroupCredentialsStore({ secureStore, mirror: credentialsMirror });
export const savrionCredentials = new SavrionCredentials({ secureStore });
