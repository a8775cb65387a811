import {
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  unwatchFile,
  watch,
  watchFile,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { makePrivateFolder } from "./folders.ts";
import { isThisSession, type Session, thisSession } from "./thisSession.ts";

const SQLITE_BUSY = 5;
/** Who waited longer for an application that did not answer has given up. */
const LETTER_AGE_MS = 60_000;
const POLL_MS = 1000;
const SESSION_FILE = "session";

/**
 * One running application per user-data folder. Its process keeps a file locked, which the system allows to one process
 * only, and ends with that process in whatever way. A refused start leaves its command line as a letter beside the
 * lock. The folder is the user's own: no other account can hold the lock, nor read or write a letter.
 */
export function createSingleInstanceLock(userDataFolder: string) {
  const folder = join(userDataFolder, "instance");
  let lock: DatabaseSync | "nowhere" | null = null;
  let stopWatching = () => {};
  let ownLetter: string | null = null;

  return {
    /** A refused process reports its command line to the holder, once, if the user can see what that does. */
    request() {
      lock ??= lockFolder(userDataFolder, folder);
      if (!lock) ownLetter ??= findOtherSession(folder) ? null : writeLetter(folder);
      // Between two requests the holder may have ended, and then nobody has to answer it.
      else if (ownLetter) rmSync(ownLetter, { force: true });
      return lock !== null;
    },

    /** The computer where another session of the user holds the lock; null when it is this session. */
    otherHolder: () => (lock ? null : findOtherSession(folder)),

    /** From now on tells of every start that this process has refused, also of those before. */
    listen(onSecondStart: (commandLine: string[]) => void) {
      if (!(lock instanceof DatabaseSync)) return;
      const read = () => readLetters(folder, onSecondStart);
      stopWatching = watchFolder(folder, read);
      read();
    },

    release() {
      stopWatching();
      if (lock instanceof DatabaseSync) {
        // An earlier version may be the next to run here, and would be taken for this session.
        rmSync(join(folder, SESSION_FILE), { force: true });
        lock.close();
      }
      lock = null;
    },
  };
}

/** Null while another process has the lock. Where no file can be, the application starts all the same. */
function lockFolder(userDataFolder: string, folder: string) {
  let lock: DatabaseSync | undefined;
  try {
    makePrivateFolder(userDataFolder);
    makePrivateFolder(folder);
    lock = new DatabaseSync(join(folder, "lock"));
    // A database is the only file that Node can lock. It stays empty, so that a full disk does not matter.
    lock.exec("PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE");
    noteSession(folder);
    return lock;
  } catch (error) {
    lock?.close();
    if ((error as { errcode?: number }).errcode === SQLITE_BUSY) return null;
    console.error("[desktop] a second start will not be noticed:", (error as Error).message);
    return "nowhere";
  }
}

function noteSession(folder: string) {
  try {
    writeFileSync(join(folder, SESSION_FILE), JSON.stringify(thisSession()), { mode: 0o600 });
  } catch (error) {
    console.error("[desktop] other sessions do not learn of this one:", (error as Error).message);
  }
}

function findOtherSession(folder: string) {
  try {
    const holder: Session = JSON.parse(readFileSync(join(folder, SESSION_FILE), "utf8"));
    return isThisSession(holder) ? null : holder.computer;
  } catch {
    // Earlier versions wrote nothing.
    return null;
  }
}

/** Answers where the letter lies; null when it could not be written. */
function writeLetter(folder: string) {
  const letter = join(folder, `${crypto.randomUUID()}.json`);
  try {
    writeFileSync(`${letter}.tmp`, JSON.stringify(process.argv), { mode: 0o600 });
    renameSync(`${letter}.tmp`, letter);
    return letter;
  } catch (error) {
    console.error("[desktop] the running application does not learn of this start:", error);
    return null;
  }
}

function readLetters(folder: string, onLetter: (commandLine: string[]) => void) {
  try {
    for (const name of readdirSync(folder)) {
      if (!name.endsWith(".json")) continue;
      const letter = join(folder, name);
      const ageMs = Date.now() - statSync(letter).mtimeMs;
      const text = readFileSync(letter, "utf8");
      rmSync(letter);
      if (ageMs < LETTER_AGE_MS) onLetter(JSON.parse(text));
    }
  } catch (error) {
    console.error("[desktop] unreadable report of a second start:", error);
  }
}

function watchFolder(folder: string, onChange: () => void) {
  try {
    const watcher = watch(folder, { persistent: false }, onChange);
    return () => watcher.close();
  } catch {
    // The system grants each user a limited number of watches.
    watchFile(folder, { persistent: false, interval: POLL_MS }, onChange);
    return () => unwatchFile(folder, onChange);
  }
}
