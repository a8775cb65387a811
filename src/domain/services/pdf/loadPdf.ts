import { PDF } from "@libpdf/core";

/**
 * Opens a PDF, a protected one with the empty password that most of them take. Fails with a reason in Russian when that
 * does not open it.
 */
export async function loadPdf(bytes: Uint8Array) {
  const document = await PDF.load(bytes).catch((cause) => {
    throw new Error(mentions(bytes, "/Encrypt") ? "файл защищён паролем" : "файл повреждён или это не PDF", {
      cause,
    });
  });
  if (document.isEncrypted && !document.isAuthenticated) throw new Error("файл защищён паролем");
  if (document.getPageCount() === 0) throw new Error("в файле нет страниц");
  return document;
}

/** Whether a file has an entry of this name; only for those that are never encrypted or compressed. */
export function mentions(bytes: Uint8Array, name: "/Encrypt" | "/ByteRange") {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).includes(name);
}
