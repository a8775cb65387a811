import { randomUUID } from "node:crypto";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import type { DocumentUploadRepository } from "../../repositories/DocumentUploadRepository.ts";
import type { ScanSessionInfo, ScanSessionRepository } from "../../repositories/ScanSessionRepository.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { isOwnTempFile } from "./documentFolders.ts";
import type { PreparedPage } from "./MergePages.ts";
import { writeOwnFile } from "./writeOwnFile.ts";

/** The file of a document, as its scan session has to describe it. */
type DocumentFile = { filesize: number; pageCount: number };

type Needs = { uploads: DocumentUploadRepository; scanSessions: ScanSessionRepository; scanPagesDir: string };

/** How much text of a page or document is kept and sent. */
export const MERGE_TEXT_CONTENT_CAP = 200 * 1024;
const DAY_MS = 24 * 60 * 60 * 1000;

/** Keeps the photos and texts from which documents were put together, for changing their pages later. */
export class ScanRecords {
  readonly #needs: Needs;

  constructor(needs: Needs) {
    this.#needs = needs;
  }

  /** Never fails: the document itself is on the server. */
  async recordScanSession(documentUploadId: number, title: string, pages: PreparedPage[]) {
    try {
      const { scanSessions } = this.#needs;
      const sessionId = await scanSessions.createSession({ uuid: randomUUID(), title, documentUploadId });
      await this.#addPages(sessionId, pages, 0);
      await this.#forgetGoneDocuments();
    } catch (error) {
      console.warn("[main-domain] scan session record failed:", errorMessage(error));
    }
  }

  /** The session of a document whose file is still the one that it was recorded for. */
  async findCurrentSession(serverId: number, { filesize, pageCount }: DocumentFile) {
    const found = await this.#needs.scanSessions.forServerDocument(serverId);
    const isCurrent =
      found &&
      (found.session.filesize === null || found.session.filesize === filesize) &&
      found.pages.every(({ page_no }) => page_no <= pageCount);
    return isCurrent ? found : null;
  }

  /** After pages were put behind the others, which were `pageCount`. */
  async appendPages({ session }: ScanSessionInfo, pages: PreparedPage[], before: number, filesize: number) {
    await this.#addPages(session.id, pages, before);
    if (session.document_upload_id) {
      await this.#needs.uploads.updateFilesize(session.document_upload_id, filesize);
    }
  }

  /** After the document was given a whole new list of pages. One without a session keeps having none. */
  async replacePages(serverId: number, title: string, pages: PreparedPage[], filesize: number) {
    const { uploads, scanSessions } = this.#needs;
    const { session, pages: formerPages = [] } = (await scanSessions.forServerDocument(serverId)) ?? {};
    if (!session?.document_upload_id) return;
    await scanSessions.deleteForUpload(session.document_upload_id);
    await this.recordScanSession(session.document_upload_id, session.title || title, pages);
    await uploads.updateFilesize(session.document_upload_id, filesize);
    await this.#removePhotos(formerPages.map(({ image_uri }) => image_uri));
  }

  async #forgetGoneDocuments() {
    const { scanSessions } = this.#needs;
    const pictures = await scanSessions.pictures();
    // The list may not have a newer one yet.
    await scanSessions.deleteOfGoneDocuments({ sentBefore: new Date(Date.now() - DAY_MS).toISOString() });
    await this.#removePhotos(pictures);
  }

  async #addPages(sessionId: number, pages: PreparedPage[], before: number) {
    const stamp = uploadStamp();
    let photoCount = 0;
    for (const [index, { path, spec, textHead, ocrLines }] of pages.entries()) {
      try {
        const photo =
          spec.kind === "image" ? await this.#persistScanPhoto(stamp, ++photoCount, spec.bytes) : null;
        await this.#needs.scanSessions.addPage(sessionId, before + index + 1, {
          imageUri: photo ?? path,
          ocrText: joinLines(textHead),
          ocrLines,
        });
      } catch (error) {
        console.warn("[main-domain] scan session page failed:", errorMessage(error));
      }
    }
  }

  /** The photo as the document has it: turned by the user, and safe from what he does with his own file. */
  async #persistScanPhoto(stamp: string, number: number, bytes: Uint8Array) {
    const path = join(this.#needs.scanPagesDir, `scan-${stamp}-p${number}.jpg`);
    try {
      await writeOwnFile(path, bytes);
      return path;
    } catch (error) {
      console.warn("[main-domain] scan photo persist failed:", errorMessage(error));
      return null;
    }
  }

  /** Of these, what no page needs any more: one whose photo could not be written anew goes on with the former one. */
  async #removePhotos(paths: string[]) {
    const needed = new Set(await this.#needs.scanSessions.pictures());
    for (const path of paths) {
      if (needed.has(path) || !isOwnTempFile(path, this.#needs.scanPagesDir)) continue;
      // What cannot be removed takes up room and does no other harm.
      await rm(path, { force: true }).catch(() => {});
    }
  }
}

export function joinLines(lines: string[] | null) {
  return (lines ?? []).join("\n").slice(0, MERGE_TEXT_CONTENT_CAP);
}

/** "20260312101530-1b9d6bcd": the UTC time, and something that no other upload of this second has. */
function uploadStamp() {
  const time = new Date().toISOString().slice(0, 19).replace(/[-:T]/g, "");
  return `${time}-${randomUUID().slice(0, 8)}`;
}
