/*
 * Builds the services for backups and connects them by handing each the others that it needs.
 * BackupService, BackupRestore and LostGroups get the same DamageNews, so that what they report
 * lands in the one list from which a window takes it. The folder and the companion for credentials
 * are likewise made once and shared. What reaches the windows goes through the two announce
 * functions of the caller.
 */
import type { FileSystem } from "../../../platform/FileSystem.ts";
import type { SecureStore } from "../../../platform/SecureStore.ts";
import type { SQLite } from "../../../platform/SQLite.ts";
import type { CredentialsMirrorRepository } from "../../repositories/CredentialsMirrorRepository.ts";
import { DailyBackup } from "../database/DailyBackup.ts";
import type { DatabaseService } from "../database/DatabaseService.ts";
import { DocumentDownloadStorage } from "../documents/DocumentDownloadStorage.ts";
import type { GroupCredentialsStore } from "../groups/GroupCredentialsStore.ts";
import type { GroupManager } from "../groups/GroupManager.ts";
import { withWindowGroup } from "../groups/WindowGroupContext.ts";
import type { PreferencesService } from "../preferences/PreferencesService.ts";
import { BackupFolder } from "./BackupFolder.ts";
import { BackupPreview } from "./BackupPreview.ts";
import { BackupRestore } from "./BackupRestore.ts";
import { BackupService } from "./BackupService.ts";
import { CredentialsCompanion } from "./CredentialsCompanion.ts";
import { DamageNews } from "./DamageNews.ts";
import { LostGroups } from "./LostGroups.ts";

type Needs = {
  files: FileSystem;
  secureStore: SecureStore;
  sqlite: SQLite;
  database: DatabaseService;
  credentialsMirror: CredentialsMirrorRepository;
  preferences: PreferencesService;
  groupCredentials: GroupCredentialsStore;
  groupManager: GroupManager;
  documentsFolder: () => string;
  /**
   * Carries no news itself: the window has to take them from damageNews. It is not called for a
   * backup found damaged during a restore, after which the window asks by itself.
   */
  announceDamage: () => void;
  announceRestoredData: (groups: string[]) => void;
};

/** Everything that makes, lists and restores backups. */
export function createBackupServices(needs: Needs) {
  const { files, secureStore, sqlite, database, credentialsMirror, preferences, groupCredentials } = needs;
  const { groupManager, documentsFolder, announceDamage, announceRestoredData } = needs;
  const downloads = new DocumentDownloadStorage({ files });
  const backupFolder = new BackupFolder({
    files,
    secureStore,
    downloads,
    groupCredentials,
    documentsFolder,
  });
  const credentials = new CredentialsCompanion({ files, secureStore, preferences, groupCredentials });
  const damageNews = new DamageNews({ groupCredentials, announce: announceDamage });
  const backups = new BackupService({
    files,
    folder: backupFolder,
    credentials,
    credentialsMirror,
    preferences,
    damageNews,
    // The active group is looked up at each call, not when the services are made, since the user
    // may have switched in between. The statistics are then read on behalf of that group.
    getDataStats: async () =>
      withWindowGroup(await groupManager.getActiveId(), () => database.getDataStats()),
  });
  // Meant to be made once per process: lostGroups remembers its look in the instance, so a second
  // set would search again and tell of the same losses twice.
  return {
    backupFolder,
    backups,
    backupPreview: new BackupPreview({ files, sqlite, credentials }),
    backupRestore: new BackupRestore({
      files,
      sqlite,
      database,
      backups,
      credentials,
      credentialsMirror,
      damageNews,
      announce: announceRestoredData,
    }),
    damageNews,
    lostGroups: new LostGroups({ database, folder: backupFolder, groupCredentials, damageNews }),
    dailyBackup: new DailyBackup({ secureStore, createBackup: () => backups.createDailyBackup() }),
  };
}
