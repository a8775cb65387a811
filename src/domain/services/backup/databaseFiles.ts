import { createReadStream } from "node:fs";
import { stat, writeFile } from "node:fs/promises";
import { type FileSystem, toPath } from "../../../platform/FileSystem.ts";
import { makePrivate } from "../../../platform/makePrivate.ts";
import { replaceFile } from "../../../platform/replaceFile.ts";
import { findDamage, findText, holdsRows } from "../../../platform/SQLite.ts";
import { SHARED_DB_NAME } from "../../db/Database.ts";

export type GroupDatabase = { shortName: string; path: string };

/** What people write, collect and look up; all else comes and goes with an empty group, too. */
const DATA_TABLES = [
  "documents",
  "articles",
  "tags",
  "conferences",
  "dialogs",
  "messages",
  "document_uploads",
  "scan_sessions",
  "organizations",
  "contacts",
  "phones",
];

const GROUP_DB_RE = /^qel_([a-z0-9_-]+)\.db$/;
/** The coarsest that file systems keep. */
const CLOCK_TICK_MS = 2000;
const PREPARED_COPY = /\.tmp/;
const WORKING_COPY = /^peek_|\.tmp/;

/** The folder of the shared database and of those of all groups; it ends with "/". */
export function databasesFolder(files: FileSystem) {
  return `${files.documentDirectory}SQLite/`;
}

export function getLiveDbPath(files: FileSystem) {
  return databasesFolder(files) + SHARED_DB_NAME;
}

/** Every group with data on this computer, also one that is no longer connected. */
export async function listGroupDbFiles(files: FileSystem): Promise<GroupDatabase[]> {
  const folder = databasesFolder(files);
  // Without the folder there is no group yet.
  const names = await files.readDirectoryAsync(folder).catch(() => []);
  return names.flatMap((name) => {
    const shortName = GROUP_DB_RE.exec(name)?.[1];
    return shortName ? [{ shortName, path: folder + name }] : [];
  });
}

/** Null when the file can be restored. Every database of the application has recorded its version. */
export function findDatabaseDamage(address: string) {
  return findDamage(toPath(address), { table: "schema_version" });
}

export function holdsData(address: string) {
  return holdsRows(toPath(address), DATA_TABLES);
}

/** When a database was begun, which its copies keep; one made anew has another date. */
export const BEGINNING = "SELECT applied_at AS begunAt FROM schema_version ORDER BY version LIMIT 1";

/** The same of a copy; null when there is none. */
export function findBeginning(address: string) {
  return findText(toPath(address), BEGINNING);
}

/** The mark of the user whose data a copy has (`markOfUser`); 0 when nobody has said. */
export async function findOwner(address: string) {
  return Number(
    await findText(toPath(address), "SELECT CAST(application_id AS TEXT) FROM pragma_application_id"),
  );
}

/**
 * When a database was last written. A copy made with this time is known again as long as nothing has changed since; null
 * while a further change could still bear the same time.
 */
export async function findLastChange(path: string) {
  const timesMs = ["", "-wal"].map(async (ending) => {
    const file = await stat(toPath(path + ending)).catch(() => null);
    // An empty log stands beside every database that is open.
    return file?.size ? Math.round(file.mtimeMs) : 0;
  });
  const changedAtMs = Math.max(...(await Promise.all(timesMs)));
  return Date.now() - changedAtMs > CLOCK_TICK_MS ? new Date(changedAtMs) : null;
}

/** Copies a closed or unreadable database byte by byte, with the changes that only its log holds. */
export async function copyDatabaseFiles(files: FileSystem, { from, to }: { from: string; to: string }) {
  // The log goes first, so that the copy never stands there without it. An empty one vanishes with whoever looks into the
  // database.
  const { size: logBytes } = await files.getInfoAsync(`${from}-wal`);
  if (logBytes > 0) await copyFile(files, `${from}-wal`, `${to}-wal`);
  await replaceFile(toPath(to), (temporaryPath) => copyFile(files, from, temporaryPath));
}

/** The copy of a write-protected file could not be written either. */
async function copyFile(files: FileSystem, from: string, to: string) {
  await files.copyAsync({ from, to }).catch(async (error) => {
    // A disk that everybody may write, like that of another system, refuses the rights of a file.
    if (error.code !== "EPERM") throw error;
    await writeFile(toPath(to), createReadStream(toPath(from)));
  });
  makePrivate(toPath(to));
}

export async function moveDatabaseFiles(files: FileSystem, { from, to }: { from: string; to: string }) {
  const { exists: hasLog } = await files.getInfoAsync(`${from}-wal`);
  if (hasLog) await files.moveAsync({ from: `${from}-wal`, to: `${to}-wal` });
  await files.moveAsync({ from, to });
}

/** Removes what a restore has made ready and not put in place. */
export async function removePreparedCopies(files: FileSystem) {
  await removeCopies(files, PREPARED_COPY);
}

/** Removes the copies that a process has left which was killed while it restored or looked into a backup. */
export async function removeWorkingCopies(files: FileSystem) {
  await removeCopies(files, WORKING_COPY);
}

async function removeCopies(files: FileSystem, pattern: RegExp) {
  const folder = databasesFolder(files);
  const names = await files.readDirectoryAsync(folder).catch(() => []);
  for (const name of names.filter((name) => pattern.test(name))) {
    // What cannot be removed takes up room and does no other harm.
    await files.deleteAsync(folder + name).catch(() => {});
  }
}
