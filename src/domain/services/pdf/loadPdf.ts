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
    // The entry that announces the protection is itself never encrypted or compressed.
    const isProtected = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).includes("/Encrypt");
    throw new Error(isProtected ? "файл защищён паролем" : "файл повреждён или это не PDF", { cause: error });
  }
  throw new Error("в файле нет страниц");
}
