import { serveCalls } from "../../../platform/BackgroundCalls.ts";
import { buildMergedPdf } from "./buildMergedPdf.ts";
import { loadPdf, mentions } from "./loadPdf.ts";

export type PdfProcess = typeof functions;

const functions = {
  buildMergedPdf,

  async countPages(bytes: Uint8Array) {
    return (await loadPdf(bytes)).getPageCount();
  },

  async writeTitle(bytes: Uint8Array, title: string) {
    // An electronic signature names the bytes that it covers; none of them may change.
    if (mentions(bytes, "/ByteRange")) throw new Error("файл подписан, его название не изменить");
    const document = await loadPdf(bytes);
    if (document.isEncrypted) throw new Error("файл защищён, его название не изменить");
    const { trailer } = document.context.info;
    // The library would invent an author for a file that tells nothing about itself.
    if (!trailer.has("Info")) trailer.set("Info", document.createDict());
    document.setTitle(title);
    // The new title is appended where possible, so that nothing else of the file can suffer.
    return document.save({ incremental: true });
  },
};

void serveCalls(functions);
