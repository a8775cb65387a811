import { lstat, rm, utimes } from "node:fs/promises";
import { saveUnderFreeName } from "./saveUnderFreeName.ts";

const MINUTE_MS = 60_000;

/**
 * Writes the copy of a document that its program is to open, and answers its path. It takes the place of an earlier
 * copy, unless the user has changed that one: what he wrote there is nowhere else.
 */
export async function writeOpenedCopy(folder: string, name: string, bytes: Uint8Array) {
  const path = await saveUnderFreeName(folder, name, bytes, {
    beforeEach: async (taken) => {
      if (await isUnchanged(taken)) await rm(taken);
    },
  });
  const fullMinute = new Date(Math.floor(Date.now() / MINUTE_MS) * MINUTE_MS);
  await utimes(path, fullMinute, fullMinute);
  return path;
}

/** A copy bears a full minute as its time, to the nanosecond; whatever is saved later bears the moment. */
async function isUnchanged(path: string) {
  const file = await lstat(path).catch(() => null);
  return file?.isFile() && file.mtimeMs % MINUTE_MS === 0;
}
