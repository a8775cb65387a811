import { BackgroundCalls } from "../../../platform/BackgroundCalls.ts";
import type { ExportedDocument } from "./nameExportedFiles.ts";
import { hasOfficeTitle } from "./officeTitle.ts";
import type { ZipProcess } from "./zipProcess.ts";

const LIMIT_MS = 120_000;

const PROCESS_FILE = new URL("zipProcess.ts", import.meta.url);

/** Reads and writes whole archives in a process of its own. */
export class ZipArchives {
  readonly #process = new BackgroundCalls<ZipProcess>(PROCESS_FILE);
  readonly #fileWriter = new BackgroundCalls<ZipProcess>(PROCESS_FILE, { isTrusted: true });

  /** The files of an archive by name, in the order of its directory; the first of several with one name. */
  readZipBuffer(archive: Uint8Array) {
    return this.#process.call(LIMIT_MS, "readZipBuffer", archive);
  }

  /** An archive of these files in their order. */
  writeZipEntries(files: { name: string; data: Uint8Array | string }[]) {
    return this.#process.call(LIMIT_MS, "writeZipEntries", files);
  }

  /** The same DOCX, XLSX, PPTX or ODT file with another title; null when its title can't be written. */
  async writeOfficeTitle(file: Uint8Array, format: string, title: string) {
    // A film need not travel to the other process for that.
    if (!hasOfficeTitle(format)) return null;
    return this.#process.call(LIMIT_MS, "writeOfficeTitle", file, format, title);
  }

  /** An exported archive in which the files of known documents bear their titles. Fails when there are none. */
  nameExportedFiles(archive: Uint8Array, documents: ExportedDocument[]) {
    return this.#process.call(LIMIT_MS, "nameExportedFiles", archive, documents);
  }

  /** Unpacks an archive of known origin into a folder and answers the written paths, relative to the folder. */
  extractZipToDir(archivePath: string, folder: string) {
    return this.#fileWriter.call(LIMIT_MS, "extractZipToDir", archivePath, folder);
  }
}
