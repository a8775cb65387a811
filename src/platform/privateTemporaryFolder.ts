import { chmod, lstat, mkdir, mkdtemp } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";

/**
 * A folder for temporary files that no other account can open. All accounts may share the place where it lies, so
 * somebody else can have taken the name; it then gets another.
 */
export async function privateTemporaryFolder(name: string) {
  const folder = join(tmpdir(), name);
  await mkdir(folder, { mode: 0o700 }).catch((error) => {
    if (error.code !== "EEXIST") throw error;
  });
  const entry = await lstat(folder);
  const isOwn = !process.getuid || entry.uid === process.getuid();
  if (!entry.isDirectory() || !isOwn) return mkdtemp(`${folder}-`);
  await chmod(folder, 0o700);
  return folder;
}
