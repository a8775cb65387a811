import { serveCalls } from "../../../platform/BackgroundCalls.ts";
import { buildMergedPdf } from "./buildMergedPdf.ts";
import { loadPdf, mentions } from "./loadPdf.ts";

export type PdfThread = typeof functions;

const functions = {
  buildMergedPdf,

  async countPages(bytes: Uint8Array) {
    return (await loadPdf(bytes)).getPageCount();
  },

  async writeTitle(bytes: Uint8Array, title: string) {
    // An electronic signature names the bytes that it covers; none of them may change.
    if (mentions(bytes, "/ByteRange")) throw new Error("файл подписан, его название не изменить");
    const document = await loadPdf(bytes);
    // It could only be saved without its protection, which is not ours to take away.
    if (document.context.isDecrypted) throw new Error("файл защищён, его название не изменить");
    document.setTitle(title);
    return document.save({ addDefaultPage: false, updateFieldAppearances: false });
  },
};

serveCalls(functions);
