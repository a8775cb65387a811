import { readdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { sanitizeBaseWithExt } from "../../utils/documentFilename.ts";
import { requireWindowGroup } from "../groups/WindowGroupContext.ts";
import { writeOwnFile } from "./writeOwnFile.ts";

/** Pages may stand open over a long weekend. */
const UNUSED_MS = 7 * 24 * 60 * 60 * 1000;

/** The files of documents whose pages are being changed, as the windows show them. */
export class WorkingCopies {
  readonly #ownUploadsDir: string;
  /** By folder: the removal of what the windows of an earlier run have left there. */
  readonly #cleared = new Map<string, Promise<void>>();

  constructor({ ownUploadsDir }: { ownUploadsDir: string }) {
    this.#ownUploadsDir = ownUploadsDir;
  }

  /** That of the calling group: in different groups the ids are the same small numbers. */
  getFolder() {
    return join(this.#ownUploadsDir, sanitizeBaseWithExt(requireWindowGroup()));
  }

  /** Answers the path. Another window may still show the pages of an earlier file, so that keeps its own copy. */
  async write(serverId: number, bytes: Buffer<ArrayBuffer>) {
    const folder = this.getFolder();
    await this.#clearOnce(folder);
    const digest = Buffer.from(await crypto.subtle.digest("SHA-256", bytes)).toString("hex", 0, 12);
    const path = join(folder, digest, `edit-doc-${serverId}.pdf`);
    await writeOwnFile(path, bytes);
    return path;
  }

  async #clearOnce(folder: string) {
    // Copies that cannot be removed cost only their room on the disk.
    const cleared = this.#cleared.get(folder) ?? rm(folder, { recursive: true, force: true }).catch(() => {});
    this.#cleared.set(folder, cleared);
    await cleared;
    await removeOld(folder).catch(() => {});
  }
}

/** Each copy has a folder of its own, and is written anew when somebody opens its pages again. */
async function removeOld(folder: string) {
  for (const name of await readdir(folder)) {
    const path = join(folder, name);
    if (Date.now() - (await stat(path)).mtimeMs > UNUSED_MS) await rm(path, { recursive: true, force: true });
  }
}
