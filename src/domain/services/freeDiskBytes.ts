import { statfs } from "node:fs/promises";

/** How many bytes the user may still write on the disk of a folder; without end where the system does not tell. */
export async function freeDiskBytes(folder: string) {
  try {
    const { bavail, bsize } = await statfs(folder);
    return bavail * bsize;
  } catch {
    return Number.POSITIVE_INFINITY;
  }
}
