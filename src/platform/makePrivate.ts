import { chmodSync, existsSync, readdirSync, statSync } from "node:fs";
import { join } from "node:path";

/**
 * Takes a folder or file away from the other accounts of this computer. A disk that knows no accounts, such as a memory
 * stick, is no reason to stop.
 */
export function makePrivate(path: string) {
  try {
    chmodSync(path, statSync(path).isDirectory() ? 0o700 : 0o600);
  } catch (error) {
    // Databases take the files beside them away when they are closed.
    if (existsSync(path)) console.warn("[FileSystem] Others may be able to read", path, error);
  }
}

/** The same for a folder and everything that lies in it. */
export function makeAllPrivate(folder: string) {
  makePrivate(folder);
  for (const name of readdirSync(folder)) makePrivate(join(folder, name));
}
