import { sep } from "node:path";
import { isMainFile } from "../domain/services/backup/backupNames.ts";
import { databasesFolder } from "../domain/services/backup/databaseFiles.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import {
  backupFolder,
  backupPreview,
  backupRestore,
  backups,
  damageNews,
  database,
  files,
  groupManager,
  preferences,
  push,
} from "./services.ts";

type BackupRef = { uri?: string; fileName?: string } | null | undefined;

const MONTH_MS = 30 * 24 * 60 * 60 * 1000;
const NO_FILE_CHOSEN = "Не выбран файл копии";

export const BACKUP_COMMANDS = {
  "backups.list": backupsList,
  "backups.create": backupsCreate,
  "backups.restore": backupsRestore,
  "backups.delete": backupsDelete,
  "backups.preview": backupsPreview,
  "backups.signIns": backupsSignIns,
  "backups.checkRecovery": backupsCheckRecovery,
};

export async function backupsList() {
  const { displayPath } = await backupFolder.ensureDesktopBackupDir();
  return { dir: displayPath, items: await backupFolder.listBackups() };
}

export async function backupsCreate() {
  const hadGroups = await groupManager.hasActive();
  const backup = await backups.createBackup();
  await backups.purgeOldExcept(backup.uri).catch((error) => {
    console.warn("[backups] purge failed (non-fatal):", errorMessage(error));
  });
  // Whoever has forgotten the last group meanwhile would be offered its sign-in at the next start.
  if (hadGroups && !(await groupManager.hasActive())) return backup;
  const now = Date.now();
  await preferences.save({
    lastBackupAt: now,
    lastBackupMeta: { uri: backup.uri, created_at: now, type: "manual" },
  });
  return backup;
}

/** `only` has the short names of a `Damage`; without it everything is replaced. */
export async function backupsRestore(payload: BackupRef & { only?: string[] | undefined }) {
  if (!payload?.uri) throw new Error(NO_FILE_CHOSEN);
  const result = await backupRestore.restoreFromBackup(payload.uri, payload);
  // Notifications are for the groups that are connected now.
  void push.syncSubscription();
  await preferences.setLastRestoreAt(Date.now()).catch((error) => {
    console.warn("[backups] the time of the restore was not kept:", errorMessage(error));
  });
  return result;
}

/** Deletes only what the list shows: a backup in the backups folder, by its bare file name. */
export async function backupsDelete(payload: BackupRef) {
  const { uri, fileName } = payload ?? {};
  if (!uri || !fileName) throw new Error(NO_FILE_CHOSEN);
  const { fileUri } = await backupFolder.ensureDesktopBackupDir();
  const isBareName = !/[\\/]/.test(fileName);
  const isInFolder = uri.replaceAll(sep, "/") === fileUri + fileName;
  if (!isBareName || !isInFolder || !isMainFile(fileName)) throw new Error(NO_FILE_CHOSEN);
  await backupFolder.deleteBackupWithCompanions({ uri, fileName });
  return { ok: true };
}

export async function backupsPreview(payload: BackupRef) {
  if (!payload?.uri) throw new Error(NO_FILE_CHOSEN);
  return await backupPreview.countData(payload.uri);
}

/** What the user should know before a restore, without counting everything. */
export async function backupsSignIns(payload: BackupRef) {
  if (!payload?.uri) throw new Error(NO_FILE_CHOSEN);
  return await backupPreview.describeSignIns(payload.uri);
}

/** What the user should know at the start, and later when damage was found. */
export async function backupsCheckRecovery() {
  const loss = await findLoss();
  const damages = damageNews.take();
  return { ...loss, ...(damages.length > 0 && { damages }) };
}

/** Offers the last backup when everything is gone, or tells that only the sign-ins are. */
async function findLoss() {
  const connections = await groupManager.listConnections().catch(() => []);
  if (connections.length > 0) return {};
  const { dialogs, messages, tags, contacts, organizations } = await database.getDataStats();
  const names = await files.readDirectoryAsync(databasesFolder(files)).catch(() => []);
  const groupDbs = names.filter((name) => /^qel_[a-z0-9_.-]+\.db$/i.test(name)).length;

  const isEmpty = [dialogs, messages, tags, contacts, organizations].every((count) => count === 0);
  if (isEmpty && groupDbs === 0) {
    const backup = await preferences.getLastBackupMeta();
    const isRecent = Date.now() - (backup?.created_at ?? 0) < MONTH_MS;
    return backup?.uri && isRecent ? { recovery: { backup } } : {};
  }
  return dialogs > 0 || groupDbs > 0 ? { secureStoreWarning: { dialogs, groupDbs } } : {};
}
