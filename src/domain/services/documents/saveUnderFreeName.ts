import { mkdir, open, rm } from "node:fs/promises";
import { join } from "node:path";
import { numberedFilename } from "../../utils/documentFilename.ts";

type Options = {
  /** Called for each name before it is tried; may make room there. */
  beforeEach?: (path: string) => Promise<unknown>;
};

/**
 * Saves a new file: "Договор.pdf", or "Договор (1).pdf" where the first name is taken. A file that is there is never
 * touched, not even by two saves at once. Answers the path.
 */
export async function saveUnderFreeName(
  folder: string,
  name: string,
  bytes: Uint8Array,
  { beforeEach }: Options = {},
) {
  await mkdir(folder, { recursive: true });
  for (let number = 0; ; number += 1) {
    const path = join(folder, number === 0 ? name : numberedFilename(name, number));
    await beforeEach?.(path);
    if (await createFile(path, bytes)) return path;
  }
}

async function createFile(path: string, bytes: Uint8Array) {
  const file = await open(path, "wx").catch((error) => {
    if (error.code === "EEXIST") return null;
    throw error;
  });
  if (!file) return false;
  try {
    await file.writeFile(bytes);
    await file.sync();
  } catch (error) {
    // Half a file would look like the whole one.
    await rm(path, { force: true }).catch(() => {});
    throw error;
  } finally {
    await file.close();
  }
  return true;
}
