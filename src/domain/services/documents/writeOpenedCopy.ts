import { createHash } from "node:crypto";
import { chmod, lstat, utimes } from "node:fs/promises";
import { join } from "node:path";
import { saveUnderFreeName } from "./saveUnderFreeName.ts";

const MINUTE_MS = 60_000;

export type OpenedCopy = {
  name: string;
  bytes: Uint8Array;
  /** The file as the server has it, where something was written into it since. */
  original?: Uint8Array;
};

/**
 * Writes the copy of a document that its program is to open, and answers its path. An earlier copy of the same file will do,
 * unless the user has changed it: what he wrote there is nowhere else.
 */
export async function writeOpenedCopy(folder: string, { name, bytes, original = bytes }: OpenedCopy) {
  // A program that has a file open only raises its window, whatever has come to lie at that path since.
  const digest = createHash("sha256").update(original).digest("hex").slice(0, 16);
  const path = await saveUnderFreeName(join(folder, digest), name, bytes, { willDo: isUnchanged });
  if (await isUnchanged(path)) return path;
  const fullMinute = new Date(Math.floor(Date.now() / MINUTE_MS) * MINUTE_MS);
  await utimes(path, fullMinute, fullMinute);
  // Nobody would find again what is saved here, so the program should ask for another place. This comes last, as Windows may
  // refuse to date a file that is read-only.
  await chmod(path, 0o400);
  return path;
}

/** A copy bears a full minute as its time, to the nanosecond; whatever is saved later bears the moment. */
async function isUnchanged(path: string) {
  const file = await lstat(path).catch(() => null);
  return file?.isFile() && file.mtimeMs % MINUTE_MS === 0;
}
