import { DEFAULT_GROUP } from "../../db/Database.ts";

/** How many backups of each kind are kept. A name belongs to the first kind here that it contains. */
export const CATEGORY_RETENTION = {
  pre_update: 5,
  pre_restore: 3,
  post_install: 3,
  auto: 3,
  manual: 5,
  // The backups that users make by hand are among these: their names tell no kind.
  untagged: 4,
} as const;

export type BackupCategory = keyof typeof CATEGORY_RETENTION;

export const VALID_CATEGORIES = Object.keys(CATEGORY_RETENTION) as BackupCategory[];

const TIMESTAMP = /(\d{4})(\d{2})(\d{2})_(\d{2})(\d{2})(\d{2})_(\d{3})/;

/** Local time, so that a user finds the file of last evening. */
export function formatTimestamp(date = new Date()) {
  const digits = (value: number, count = 2) => String(value).padStart(count, "0");
  const day = digits(date.getFullYear(), 4) + digits(date.getMonth() + 1) + digits(date.getDate());
  const time = digits(date.getHours()) + digits(date.getMinutes()) + digits(date.getSeconds());
  return `${day}_${time}_${digits(date.getMilliseconds(), 3)}`;
}

/** A name without a time stamp dates from 1970, so that it sorts as the oldest. */
export function parseDateFromFileName(fileName: string) {
  const stamp = TIMESTAMP.exec(fileName);
  if (!stamp) return new Date(0);
  const [year = 0, month = 0, day, hour, minute, second, millisecond] = stamp.slice(1).map(Number);
  return new Date(year, month - 1, day, hour, minute, second, millisecond);
}

export function hasTimestamp(fileName: string) {
  return TIMESTAMP.test(fileName);
}

export function getCategoryFromFileName(fileName: string): BackupCategory {
  return VALID_CATEGORIES.find((category) => fileName.includes(`_${category}_`)) ?? "untagged";
}

/** Tells the file that stands for a backup from its companions and from everything else in the folder. */
export function isMainFile(fileName: string) {
  return fileName.startsWith("qel_backup_") && fileName.endsWith(".db") && !fileName.includes("_group_");
}

const COMPANION_ENDING = /^(\.creds\.json|\.groups\.json|(_group_.*)?\.db(-wal|-shm|-journal)?)$/;

/** Whether a file lies beside the main one as part of the same backup. */
export function isCompanion(fileName: string, mainFile: string) {
  const stem = companionOf(mainFile, "");
  return (
    fileName !== mainFile && fileName.startsWith(stem) && COMPANION_ENDING.test(fileName.slice(stem.length))
  );
}

/** The name or address of a file that belongs to a backup: the main file's, with another ending. */
export function companionOf(mainFile: string, ending: string) {
  return mainFile.replace(/\.db$/, () => ending);
}

export const deriveSidecarUri = (mainFile: string) => companionOf(mainFile, ".creds.json");
export const manifestOf = (mainFile: string) => companionOf(mainFile, ".groups.json");
export const groupSidecarName = (mainFile: string, shortName: string) =>
  companionOf(mainFile, `_group_${shortName}.db`);

/** The file of a backup that holds the data of a group. */
export function copyOfGroup(mainFile: string, shortName: string) {
  return shortName === DEFAULT_GROUP ? mainFile : groupSidecarName(mainFile, shortName);
}

/** Whose copy a file of this name is; "" when that of no group. */
export function groupOfCopy(fileName: string) {
  // A short name may itself contain what divides it from the name of the backup.
  const [, ...parts] = fileName.replace(/\.db$/, "").split("_group_");
  return parts.join("_group_");
}
