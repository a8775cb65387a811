/*
 * Proposes a title for a chosen file from its content and falls back to its name. `suggestOneFile`
 * asks `#propose`, which sends PNG and JPEG pictures straight to the recogniser and passes other
 * files through a queue to `#readText`. Both readers answer with a proposal in which null and an
 * empty title differ: null brings in the file's name, while an empty title stays empty. Errors end
 * in `#propose` as a warning, so a file that can't be read looks like one without text.
 */
import { open, readFile, stat } from "node:fs/promises";
import { createQueue } from "../../utils/createQueue.ts";
import { decodeText } from "../../utils/decodeText.ts";
import { cleanTitleText, suggestDocumentTitle } from "../../utils/docTitleHeuristic.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { isJunkFileName, withoutExtension } from "../../utils/junkName.ts";
import { isDoubtful, suggestTitle, suggestTitleFromLines } from "../../utils/scanTitleHeuristic.ts";
import type { DesktopOcrService } from "../ocr/DesktopOcrService.ts";
import { MAX_PDF_BYTES, type TextLayers } from "../textLayer/TextLayers.ts";
import { type PickedFile, pickedExtension, pickedName } from "./pickedFile.ts";
import { recognisedHead, textHead } from "./textHead.ts";

export type SuggestedFileTitle = {
  path?: string;
  name: string;
  /** Empty when nothing tells what the file is about. */
  title: string;
  /** The lines of the first pages, when there are any. */
  textPages?: string[][];
  /** They may be gibberish, so that no title is made of them. */
  isDoubtful?: boolean;
};

/** A title that is null leaves the file its name. */
type Proposal = { title: string | null; textPages: string[][] | null; isDoubtful?: boolean };

type Needs = { textLayers: TextLayers; desktopOcr: DesktopOcrService };

const SUGGEST_TEXT_HEAD = 4096;
const SUGGEST_PLAIN_TEXT_EXTS = "txt csv tsv md log json xml yml yaml ini cfg conf text srt".split(" ");
/**
 * RTF and HTML may open with long tables of fonts and styles before the first words, hence a
 * longer head than for plain text.
 */
const SUGGEST_STRUCT_HEAD = 1024 ** 2;
const PICTURE_EXTS = ["png", "jpg", "jpeg"];
const MAX_DISPLAY_NAME = 100;

const NOTHING: Proposal = { title: null, textPages: null };

/** Proposes titles for the files that the user has chosen, from what is written in them. */
export class FileTitles {
  readonly #needs: Needs;
  /** The readers take one file at a time, and many at once would fill the memory. */
  readonly #inTurn = createQueue();

  constructor(needs: Needs) {
    this.#needs = needs;
  }

  /** Never fails: a file that can't be read is called by its name. */
  async suggestOneFile(file: PickedFile): Promise<SuggestedFileTitle> {
    const name = pickedName(file);
    const displayName = suggestDisplayName(name);
    const { title, textPages, isDoubtful } = await this.#propose(file.path, name);
    // True when neither text nor a title beyond the name was found. Then a junk name gives an
    // empty title, as with `IMG_2031.heic`, but a `scan.txt` that holds just a date stays `scan`,
    // because it has text pages.
    const isNameAll = !textPages && (title ?? displayName) === displayName;
    return {
      path: file.path,
      name,
      title: isNameAll && isJunkFileName(name) ? "" : (title ?? displayName),
      ...(textPages && { textPages, isDoubtful }),
    };
  }

  async #propose(path: string | undefined, name: string) {
    try {
      if (!path || (await stat(path)).size === 0) return NOTHING;
      // The `await` before returning keeps a rejection inside this `try`; without it the caller
      // would get the error.
      if (PICTURE_EXTS.includes(pickedExtension(name))) return await this.#readPicture(path);
      return await this.#inTurn(() => this.#readText(path, name));
    } catch (error) {
      console.warn("[main-domain] docs.suggestNames file failed:", name, errorMessage(error));
      return NOTHING;
    }
  }

  async #readPicture(path: string): Promise<Proposal> {
    const { text, lines } = await this.#needs.desktopOcr.recognizePageCached(path);
    if (!text) return NOTHING;
    const head = recognisedHead(lines);
    const textPages = head.length > 0 ? [head] : null;
    if (isDoubtful(lines)) return { title: null, textPages, isDoubtful: true };
    return { title: suggestTitleFromLines(lines) || suggestTitle(text), textPages };
  }

  async #readText(path: string, name: string): Promise<Proposal> {
    const { textLayers } = this.#needs;
    const extension = pickedExtension(name);
    if (SUGGEST_PLAIN_TEXT_EXTS.includes(extension)) {
      const text = decodeHead(await readHead(path, SUGGEST_TEXT_HEAD));
      const lines = textHead(text.split("\n").map((line) => line.trim()));
      // What makes a heading in Markdown is no part of the title.
      const title = suggestTitle(text.replace(/^#+ /gm, ""));
      return { title, textPages: lines.length > 0 ? [lines] : null };
    }
    switch (extension) {
      case "pdf": {
        // Too large a file is not read at all, and its name is all that is left to make a title
        // of.
        if ((await stat(path)).size > MAX_PDF_BYTES)
          return preferringName(applyTextPagesResult([], "", name));
        const { pages, metaTitle } = await textLayers.read("extractPdfTextAndMeta", await readFile(path));
        return preferringName(applyTextPagesResult(pages, metaTitle, name));
      }
      case "docx": {
        // Read whole, unlike plain text: a DOCX is a ZIP archive, whose directory lies at its end.
        const { lines, metaTitle } = await textLayers.read("extractDocxTextAndMeta", await readFile(path));
        const { title, textPages } = applyTextPagesResult([lines], metaTitle, name);
        // The title is sought in all the lines, but just their head is returned; null stays null.
        return preferringName({ title, textPages: textPages && [textHead(lines)] });
      }
      case "doc":
      case "dot": {
        const lines = await textLayers.read("extractDocLines", await readFile(path));
        return applyTextPagesResult([lines], "", name);
      }
      case "rtf": {
        const { bytes } = await readHead(path, SUGGEST_STRUCT_HEAD);
        // Latin-1 makes one character of each byte, so no byte is lost and the cut after 1 MiB
        // splits no character.
        const lines = await textLayers.read("extractRtfLines", bytes.toString("latin1"));
        return applyTextPagesResult([lines], "", name);
      }
      case "html":
      case "htm": {
        const html = decodeHead(await readHead(path, SUGGEST_STRUCT_HEAD));
        const { lines, metaTitle } = await textLayers.read("extractHtmlLines", html);
        return applyTextPagesResult([lines], metaTitle, name);
      }
      case "odt": {
        const { lines, metaTitle } = await textLayers.read("extractOdtTextAndMeta", await readFile(path));
        return applyTextPagesResult([lines], metaTitle, name);
      }
      case "xlsx": {
        const { pages, metaTitle } = await textLayers.read("extractXlsxTextAndMeta", await readFile(path));
        return applyTextPagesResult(pages, metaTitle, name, { firstLineTitle: true });
      }
      case "xls":
      case "xlt": {
        const pages = await textLayers.read("extractXlsPages", await readFile(path));
        return applyTextPagesResult(pages, "", name, { firstLineTitle: true });
      }
      case "pptx": {
        const { pages, metaTitle } = await textLayers.read("extractPptxTextAndMeta", await readFile(path));
        return applyTextPagesResult(pages, metaTitle, name, { firstLineTitle: true });
      }
      default:
        return NOTHING;
    }
  }
}

function suggestDisplayName(name: string) {
  // `Акт_сверки__март.pdf` becomes `Акт сверки март`. The second trim removes a space that the cut
  // at 100 may leave at the end, and a name of which nothing remains is given back whole.
  const stem = withoutExtension(name).replace(/_+/g, " ").replace(/\s+/g, " ").trim();
  return stem.slice(0, MAX_DISPLAY_NAME).trim() || name;
}

/** The first line of a table or a presentation says more than the rules for letters and contracts find. */
function applyTextPagesResult(
  pages: string[][],
  metaTitle: string,
  name: string,
  { firstLineTitle = false } = {},
) {
  const lines = pages.flat();
  // When the first line is empty after cleaning, no pages are passed on, so the title has to come
  // from the metadata or the name.
  const title = firstLineTitle
    ? cleanTitleText(lines[0] ?? "") || suggestDocumentTitle([], { name, metaTitle })
    : suggestDocumentTitle(pages, { name, metaTitle });
  // The pages are judged by their lines taken together, so a PDF of one blank page, `[[]]`, counts
  // as having no text.
  return { title, textPages: lines.length > 0 ? pages : null };
}

/** These formats often hold scans and forms, whose text gives no title. */
function preferringName({ title, textPages }: Proposal): Proposal {
  // With text but no title the answer is null, and `suggestOneFile` takes the name. Without text
  // the title stays as it came, even when empty, as the name was already weighed in making it.
  return { title: title || (textPages ? null : title), textPages };
}

type Head = { bytes: Buffer; isWhole: boolean };

function decodeHead({ bytes, isWhole }: Head) {
  // A head may stop inside a letter of several bytes, and the decoder has to be told so.
  return decodeText(bytes, { isHead: !isWhole });
}

async function readHead(path: string, maxBytes: number): Promise<Head> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    // The buffer is no larger than the file, and the part that was not filled is cut off below, or
    // its zero bytes would pass for text.
    const { buffer, bytesRead } = await file.read(Buffer.alloc(Math.min(maxBytes, size)), { position: 0 });
    return { bytes: buffer.subarray(0, bytesRead), isWhole: size <= maxBytes };
  } finally {
    await file.close();
  }
}
