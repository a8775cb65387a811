import { open, rename, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";

/** The last writer of each temporary file. */
const writers = new Map<string, Promise<void>>();

/**
 * Puts a whole new file in the place of `path`. `write` fills the temporary file that it is given; when that
 * fails, or the process ends on the way, the old file is still there unchanged. Of several writers the last wins.
 */
export async function replaceFile(path: string, write: (temporaryPath: string) => Promise<unknown>) {
  // A file name has room for 255 bytes, and the name of a document may need them all.
  const temporaryPath = join(dirname(path), `${basename(path).slice(0, 80)}.tmp`);
  const turn = (writers.get(temporaryPath) ?? Promise.resolve()).then(() =>
    writeAndRename(path, temporaryPath, write),
  );
  const end = turn.catch(() => {});
  writers.set(temporaryPath, end);
  try {
    await turn;
  } finally {
    if (writers.get(temporaryPath) === end) writers.delete(temporaryPath);
  }
}

async function writeAndRename(
  path: string,
  temporaryPath: string,
  write: (temporaryPath: string) => Promise<unknown>,
) {
  // A crash may have left one behind, with contents and access rights of its own.
  await rm(temporaryPath, { force: true });
  try {
    await write(temporaryPath);
    await flush(temporaryPath);
    await rename(temporaryPath, path);
  } catch (error) {
    // The first error tells what went wrong; a leftover is removed by the next attempt.
    await rm(temporaryPath, { force: true }).catch(() => {});
    throw error;
  }
}

export async function flush(path: string) {
  const file = await open(path, "r+");
  try {
    await file.sync();
  } finally {
    await file.close();
  }
}
