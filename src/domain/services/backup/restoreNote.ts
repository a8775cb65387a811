import type { FileSystem } from "../../../platform/FileSystem.ts";
import type { EncryptedRecord } from "../../../platform/SecureStore.ts";
import { groupDbName, SHARED_DB_NAME } from "../../db/Database.ts";
import { databasesFolder } from "./databaseFiles.ts";

/**
 * What a restore replaces. It is noted once each of these databases lies whole and up to date beside the present one, so
 * that the next process can complete the restore without the backup.
 */
export type RestoreNote = {
  hasShared: boolean;
  /** Whether the shared database was to stay as it is. */
  leavesShared: boolean;
  /** Short names, as everywhere here. */
  groups: string[];
  /** The groups whose data cannot be restored from the backup. */
  damagedGroups: string[];
  signIns: EncryptedRecord | null;
};

function noteAddress(files: FileSystem) {
  return `${databasesFolder(files)}restore.json`;
}

export async function writeRestoreNote(files: FileSystem, note: RestoreNote) {
  await files.writeAsStringAsync(noteAddress(files), JSON.stringify(note));
}

/** Null when no restore was cut off. */
export async function readRestoreNote(files: FileSystem): Promise<RestoreNote | null> {
  const { exists } = await files.getInfoAsync(noteAddress(files));
  return exists ? JSON.parse(await files.readAsStringAsync(noteAddress(files))) : null;
}

/** Never fails: a note that stays brings the sign-ins of the backup back once more, but none of its rows. */
export async function deleteRestoreNote(files: FileSystem) {
  await files.deleteAsync(noteAddress(files)).catch((error) => {
    console.warn("[DatabaseService] The note of a restore stays until the next start:", error);
  });
}

/** The name under which a database is made ready. */
export function preparedName(dbName: string) {
  return `${dbName}.tmp`;
}

/** Only while the database is closed. */
export async function putInPlace(files: FileSystem, dbName: string) {
  const path = databasesFolder(files) + dbName;
  // A log of the old database would be taken for one of the new.
  for (const ending of ["-wal", "-shm"]) await files.deleteAsync(path + ending);
  await files.moveAsync({ from: databasesFolder(files) + preparedName(dbName), to: path });
}

/** Puts in place what a restore had still to replace when its process ended; only before any database is opened. */
export async function replaceRemaining(files: FileSystem) {
  const note = await readRestoreNote(files);
  if (!note) return;
  for (const dbName of [...(note.hasShared ? [SHARED_DB_NAME] : []), ...note.groups.map(groupDbName)]) {
    // What is in place already may have been worked with since.
    const { exists } = await files.getInfoAsync(databasesFolder(files) + preparedName(dbName));
    if (exists) await putInPlace(files, dbName);
  }
}
