import { open, rename, rm } from "node:fs/promises";

/**
 * Puts a whole new file in the place of `path`. `write` fills the temporary file that it is given; when that
 * fails, or the process ends on the way, the old file is still there unchanged.
 */
export async function replaceFile(path: string, write: (temporaryPath: string) => Promise<unknown>) {
  const temporaryPath = `${path}.tmp`;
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

async function flush(path: string) {
  const file = await open(path, "r+");
  try {
    await file.sync();
  } finally {
    await file.close();
  }
}
