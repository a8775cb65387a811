import { mkdir, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import { replaceFile } from "../../../platform/replaceFile.ts";

/** Writes a file below the data folder, whole or not at all; its folder is made when it is missing. */
export async function writeOwnFile(path: string, bytes: Uint8Array) {
  await mkdir(dirname(path), { recursive: true });
  await replaceFile(path, (temporaryPath) => writeFile(temporaryPath, bytes));
}
