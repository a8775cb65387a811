/** What a full archive of documents lists itself in; without it the server can't read the archive back. */
export const MANIFEST = "manifest.json";

/** Whether an entry of a full archive holds one document with all that belongs to it. */
export function isDocumentEntry(name: string) {
  return /^doc_.+\.zip$/is.test(name);
}
