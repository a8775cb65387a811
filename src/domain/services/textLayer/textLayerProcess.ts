import { once } from "node:events";
import { registerHooks } from "node:module";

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

export type ReaderRequest =
  /** Loading a reader takes nothing of the time that a file is given. */
  | { step: "load"; name: keyof Extractors }
  /** A file given by its size follows on the standard input. */
  | { step: "read"; name: keyof Extractors; file: string | { sizeBytes: number }; options?: object };

export type ReaderAnswer = { result?: unknown } | { error: string };

process.on("message", async (request: ReaderRequest) => {
  process.send?.(await answer(request));
});

async function answer(request: ReaderRequest): Promise<ReaderAnswer> {
  try {
    const extract: (file: never, options?: never) => unknown = await EXTRACTORS[request.name]();
    if (request.step === "load") return {};
    const file = typeof request.file === "string" ? request.file : await receive(request.file.sizeBytes);
    // Whoever asks through TextLayers can only hand over what the extractor takes.
    return { result: await extract(file as never, request.options as never) };
  } catch (error) {
    return { error: error instanceof Error ? error.message : String(error) };
  }
}

async function receive(sizeBytes: number) {
  const file = new Uint8Array(sizeBytes);
  let receivedBytes = 0;
  while (receivedBytes < sizeBytes) {
    const chunk: Uint8Array | null = process.stdin.read();
    if (chunk) {
      file.set(chunk, receivedBytes);
      receivedBytes += chunk.length;
    } else {
      await once(process.stdin, "readable");
    }
  }
  return file;
}
