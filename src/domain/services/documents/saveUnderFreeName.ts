import { mkdir, open, rm } from "node:fs/promises";
import { join } from "node:path";
import { numberedFilename } from "../../utils/documentFilename.ts";

type Options = {
  /** Whether a file that is there already can be taken instead. */
  willDo?: (path: string) => Promise<boolean | undefined>;
};

/**
 * Saves a new file: "Договор.pdf", or "Договор (1).pdf" where the first name is taken. A file that is there is never
 * touched, not even by two saves at once. Answers the path.
 */
export async function saveUnderFreeName(
  folder: string,
  name: string,
  bytes: Uint8Array,
  { willDo }: Options = {},
) {
  await mkdir(folder, { recursive: true });
  for (let number = 0; ; number += 1) {
    const path = join(folder, number === 0 ? name : numberedFilename(name, number));
    if ((await willDo?.(path)) || (await createFile(path, bytes))) return path;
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
