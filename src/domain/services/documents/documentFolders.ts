import { randomUUID } from "node:crypto";
import { isAbsolute, join, relative, sep } from "node:path";

export type DocumentFolders = ReturnType<typeof documentFoldersIn>;

/** Where the documents' own files lie in the data folder. */
export function documentFoldersIn(dataFolder: string) {
  return {
    /** Holds the unfinished merges. */
    runtimeDataDir: dataFolder,
    /** Merged PDFs that wait to be sent, and working copies of documents whose pages are being changed. */
    ownUploadsDir: join(dataFolder, "uploads"),
    /** The photos that documents were put together from. */
    scanPagesDir: join(dataFolder, "scans", "pages"),
  };
}

export function newMergedPdfName() {
  return `merged-${randomUUID()}.pdf`;
}

/** Whether the file has such a name, in whichever folder: a restored backup can come from another computer. */
export function isMergedPdf(path: string) {
  return /[/\\]merged-[\da-f-]{36}\.pdf$/.test(path);
}

/** Whether the file lies in this folder of ours, and so is not one that the user has chosen. */
export function isOwnTempFile(path: string, folder: string) {
  if (!path || !folder) return false;
  const inside = relative(folder, path);
  return inside !== "" && !isAbsolute(inside) && inside.split(sep)[0] !== "..";
}
