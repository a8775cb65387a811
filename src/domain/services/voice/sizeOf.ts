import { stat } from "node:fs/promises";

/** The size of a file in bytes; 0 when there is none. */
export async function sizeOf(path: string) {
  try {
    return (await stat(path)).size;
  } catch {
    return 0;
  }
}
