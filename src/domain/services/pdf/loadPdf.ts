import { ParseSpeeds, PDFDocument } from "@cantoo/pdf-lib";

/**
 * Opens a PDF, a protected one with the empty password that most of them take. When that does not open it,
 * this fails: pages copied without decryption would come out blank.
 */
export async function loadPdf(bytes: Uint8Array) {
  try {
    const document = await PDFDocument.load(bytes, {
      password: "",
      updateMetadata: false,
      parseSpeed: ParseSpeeds.Fastest,
    });
    if (document.getPageCount() > 0) return document;
  } catch (error) {
    throw new Error(mentions(bytes, "/Encrypt") ? "файл защищён паролем" : "файл повреждён или это не PDF", {
      cause: error,
    });
  }
  throw new Error("в файле нет страниц");
}

/** Whether a file has an entry of this name; only for those that are never encrypted or compressed. */
export function mentions(bytes: Uint8Array, name: "/Encrypt" | "/ByteRange") {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).includes(name);
}
