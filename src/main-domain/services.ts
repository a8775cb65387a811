import { join } from "node:path";
import { CredentialsMirrorRepository } from "../domain/db/CredentialsMirrorRepository.ts";
import { Database } from "../domain/db/Database.ts";
import { DatabaseGate } from "../domain/db/DatabaseGate.ts";
import { JsonToSqliteMigrator } from "../domain/db/JsonToSqliteMigrator.ts";
import { BackupFolder } from "../domain/services/backup/BackupFolder.ts";
import { BackupPreview } from "../domain/services/backup/BackupPreview.ts";
import { BackupRestore } from "../domain/services/backup/BackupRestore.ts";
import { BackupService } from "../domain/services/backup/BackupService.ts";
import { CredentialsCompanion } from "../domain/services/backup/CredentialsCompanion.ts";
import { createSavrionClient } from "../domain/services/client/SavrionClient.ts";
import { ContactBook } from "../domain/services/database/ContactBook.ts";
import { DailyBackup } from "../domain/services/database/DailyBackup.ts";
import { DatabaseService } from "../domain/services/database/DatabaseService.ts";
import { DocumentDownloadStorage } from "../domain/services/documents/DocumentDownloadStorage.ts";
import { GroupCredentialsStore } from "../domain/services/groups/GroupCredentialsStore.ts";
import { GroupManager } from "../domain/services/groups/GroupManager.ts";
import { SavrionCredentials } from "../domain/services/groups/SavrionCredentials.ts";
import { withWindowGroup } from "../domain/services/groups/WindowGroupContext.ts";
import { InstallInfoService } from "../domain/services/InstallInfoService.ts";
import { DesktopOcrService } from "../domain/services/ocr/DesktopOcrService.ts";
import { PdfWriter } from "../domain/services/pdf/PdfWriter.ts";
import { createPreferencesService } from "../domain/services/preferences/PreferencesService.ts";
import { TextLayers } from "../domain/services/textLayer/TextLayers.ts";
import { CredentialsCrypto } from "../domain/utils/credentialsCrypto.ts";
import { APP_SECRET } from "../domain/utils/settings.ts";
import { FileSystem } from "../platform/FileSystem.ts";
import type { Host } from "../platform/Host.ts";
import { resourcesBase } from "../platform/resourcesBase.ts";
import { SecureStore } from "../platform/SecureStore.ts";
import { SQLite } from "../platform/SQLite.ts";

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

export const files = new FileSystem({ dataFolder });
export const secureStore = new SecureStore({ dataFolder, encryption: () => host().encryption });
const installInfo = new InstallInfoService({ secureStore });

const sqlite = new SQLite({ folder: process.env.KORVAN_DB_DIR });
const databaseGate = new DatabaseGate();
export const databases = new Database({ sqlite, gate: databaseGate });

export const database = new DatabaseService({
  files,
  databases,
  gate: databaseGate,
  legacyContactBook: new JsonToSqliteMigrator({ files }),
  dailyBackup: new DailyBackup({
    secureStore,
    prepareFolder: () => backupFolder.ensureBackupDirBeforeAutoBackup(),
    createBackup: () => backups.createDailyBackup(),
  }),
  isConnected: (shortName) => groupCredentials.has(shortName),
});

export const contactBook = new ContactBook({
  openSharedDb: () => database.sharedDb(),
  createBackup: () => backups.createBackup(),
});

const credentialsMirror = new CredentialsMirrorRepository({
  openSharedDb: () => database.sharedDb(),
  crypto: new CredentialsCrypto({
    secret: APP_SECRET,
    getInstallId: () => installInfo.getInstallId(),
  }),
  compactSharedDb: () => databases.compactShared(),
});

export const preferences = createPreferencesService({ secureStore, mirror: credentialsMirror });
export const groupCredentials = new GroupCredentialsStore({ secureStore, mirror: credentialsMirror });
export const savrionCredentials = new SavrionCredentials({ secureStore });

export const savrionClient = createSavrionClient({
  groupCredentials,
  savrionCredentials,
  preferences,
  files,
});
export const groupManager = new GroupManager({
  groupCredentials,
  savrionCredentials,
  preferences,
  databases,
  client: savrionClient,
});

const downloads = new DocumentDownloadStorage({ files });
export const backupFolder = new BackupFolder({
  files,
  secureStore,
  downloads,
  documentsFolder: () => host().documentsFolder,
});
const credentialsCompanion = new CredentialsCompanion({ files, secureStore, preferences, groupCredentials });
export const backupPreview = new BackupPreview({ files, sqlite, credentials: credentialsCompanion });
export const backups = new BackupService({
  files,
  folder: backupFolder,
  credentials: credentialsCompanion,
  credentialsMirror,
  preferences,
  getDataStats: async () => withWindowGroup(await groupManager.getActiveId(), () => database.getDataStats()),
});
export const backupRestore = new BackupRestore({
  files,
  sqlite,
  database,
  backups,
  credentials: credentialsCompanion,
  credentialsMirror,
});

export const textLayers = new TextLayers();
export const desktopOcr = new DesktopOcrService({ modelsFolder: join(resourcesBase(), "models", "ppocr") });
export const pdfWriter = new PdfWriter();
