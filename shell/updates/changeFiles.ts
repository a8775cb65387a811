import { hash } from "node:crypto";
import {
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";

/** A file before and after; null where there is none. The path is relative to the changed folder. */
export type FileChange = { path: string; before: Buffer | null; after: Buffer | null };

/** Holds digests, so that every later start can tell how far the changes have come. */
type Journal = {
  backup: string;
  files: { path: string; before: string | null; after: string | null; copy: string }[];
};

/** Stands in the changed folder as long as its files may belong to two builds. */
const WORK = ".update";
const PATIENCE_MS = 10_000;
const PAUSE_MS = 100;

export const sha256 = (data: Buffer) => hash("sha256", data);

export function readFileOrNull(path: string) {
  return statSync(path, { throwIfNoEntry: false })?.isFile() ? readFileSync(path) : null;
}

/** Whether changes are under way or broke off. */
export const isHalfChanged = (folder: string) => existsSync(join(folder, WORK));

/**
 * Changes the files in their order. When this throws, or the process ends on the way, `undoChanges` brings the old
 * ones back from their copies in `backup`.
 */
export function changeFiles(folder: string, backup: string, changes: FileChange[]) {
  const staged = (index: number) => join(folder, WORK, String(index));
  let copies = 0;
  const files = changes.map(({ path, before, after }) => ({
    path,
    before: before && sha256(before),
    after: after && sha256(after),
    copy: before ? join(backup, String(copies++)) : "",
  }));

  mkdirSync(join(folder, WORK), { recursive: true });
  writeJournal(folder, { backup, files });
  mkdirSync(backup, { recursive: true });
  for (const [index, { path, before, after }] of changes.entries()) {
    if (before) writeFileSync(files[index]?.copy ?? "", before, { flush: true });
    if (!after) continue;
    writeFileSync(staged(index), after, { flush: true });
    const isWritten = readFileSync(staged(index)).equals(after);
    if (!isWritten) throw new Error(`запись не сошлась после записи: ${path}`);
  }

  for (const [index, { path, after }] of changes.entries()) {
    const target = join(folder, path);
    if (after) {
      mkdirSync(dirname(target), { recursive: true });
      insist(() => renameSync(staged(index), target));
    } else {
      insist(() => removeFile(folder, target));
    }
  }
  cleanUp(folder, backup);
}

/**
 * Brings the old files back after changes that broke off, and answers the paths of those that it can't. Their copies
 * are kept, and a later call tries again.
 */
export function undoChanges(folder: string) {
  // One for all, because it goes on past a file that stays locked.
  const deadline = Date.now() + PATIENCE_MS;
  const journal = readJournal(folder);
  const files = (journal?.files ?? []).map((file) => {
    const now = insist(() => readFileOrNull(join(folder, file.path)), deadline);
    return { ...file, now: now && sha256(now) };
  });
  const isWhole = files.every(({ now, after }) => now === after);
  // Otherwise an installer has replaced everything since, and the copies belong to a build that is gone.
  const isOurs = files.every(({ now, before, after }) => now === null || now === before || now === after);

  // Backwards, because a file may have made way for a folder of its name.
  const left = isWhole || !isOurs ? [] : files.reverse().filter((file) => !isRestored(file));
  if (left.length === 0) cleanUp(folder, journal?.backup);
  return left.map(({ path }) => path);

  function isRestored({ path, now, before, copy }: (typeof files)[number]) {
    if (before && now === before) return true;
    const target = join(folder, path);
    try {
      insist(() => (before ? restore(folder, target, copy) : removeFile(folder, target)), deadline);
      return true;
    } catch {
      return false;
    }
  }
}

function restore(folder: string, target: string, copy: string) {
  const draft = join(folder, WORK, "restored");
  writeFileSync(draft, readFileSync(copy), { flush: true });
  mkdirSync(dirname(target), { recursive: true });
  renameSync(draft, target);
}

/** Removes the folders as well that become empty, because no build has any. */
function removeFile(folder: string, file: string) {
  if (existsSync(file)) rmSync(file);
  try {
    for (let parent = dirname(file); parent !== folder; parent = dirname(parent)) {
      if (existsSync(parent)) rmdirSync(parent);
    }
  } catch {
    // Something else lies there.
  }
}

const journalFile = (folder: string) => join(folder, WORK, "journal.json");

function writeJournal(folder: string, journal: Journal) {
  const file = journalFile(folder);
  writeFileSync(`${file}.tmp`, JSON.stringify(journal), { flush: true });
  renameSync(`${file}.tmp`, file);
}

function readJournal(folder: string): Journal | null {
  const text = readFileOrNull(journalFile(folder));
  return text && JSON.parse(text.toString());
}

/** By now the files are all old or all new. What can't be removed does no harm, and the next start tries again. */
function cleanUp(folder: string, backup: string | undefined) {
  try {
    if (backup) rmSync(backup, { recursive: true, force: true });
    rmSync(join(folder, WORK), { recursive: true, force: true });
  } catch {}
}

/** Tries again until the deadline: a process that is ending, or a virus scanner, holds a file for a moment. */
function insist<Result>(action: () => Result, deadline = Date.now() + PATIENCE_MS) {
  for (;;) {
    try {
      return action();
    } catch (error) {
      if (Date.now() > deadline) throw error;
      sleepSync(PAUSE_MS);
    }
  }
}

export function sleepSync(ms: number) {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms);
}
