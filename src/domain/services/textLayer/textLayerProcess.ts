import { registerHooks } from "node:module";
import { serveCalls } from "../../../platform/BackgroundCalls.ts";

// The PDF reader asks for a drawing library, which takes longer to load than the reader and serves no text.
registerHooks({
  resolve(specifier, context, nextResolve) {
    if (specifier === "@napi-rs/canvas") throw new Error("Pages are not drawn here");
    return nextResolve(specifier, context);
  },
});

// Each reader is loaded when the first file of its format comes.
const EXTRACTORS = {
  extractPdfTextAndMeta: async () => (await import("./pdfTextLayer.ts")).extractPdfTextAndMeta,
  extractPdfTextPagesByPhysical: async () =>
    (await import("./pdfTextLayer.ts")).extractPdfTextPagesByPhysical,
  extractDocxTextAndMeta: async () => (await import("./docxTextLayer.ts")).extractDocxTextAndMeta,
  extractOdtTextAndMeta: async () => (await import("./odtTextLayer.ts")).extractOdtTextAndMeta,
  extractXlsxTextAndMeta: async () => (await import("./xlsxTextLayer.ts")).extractXlsxTextAndMeta,
  extractPptxTextAndMeta: async () => (await import("./pptxTextLayer.ts")).extractPptxTextAndMeta,
  extractRtfLines: async () => (await import("./rtfTextLayer.ts")).extractRtfLines,
  extractHtmlLines: async () => (await import("./htmlTextLayer.ts")).extractHtmlLines,
  extractDocLines: async () => (await import("./docTextLayer.ts")).extractDocLines,
  extractXlsPages: async () => (await import("./xlsTextLayer.ts")).extractXlsPages,
};

export type Extractors = {
  [Name in keyof typeof EXTRACTORS]: Awaited<ReturnType<(typeof EXTRACTORS)[Name]>>;
};

export type TextLayerProcess = typeof functions;

const functions = {
  async load(name: keyof Extractors) {
    await EXTRACTORS[name]();
  },

  async extract(name: keyof Extractors, file: string | Uint8Array, options?: object): Promise<unknown> {
    const extract: (file: never, options?: never) => unknown = await EXTRACTORS[name]();
    // Whoever asks through TextLayers can only hand over what the extractor takes.
    return extract(file as never, options as never);
  },
};

void serveCalls(functions);
