import WordExtractor from "word-extractor";
import { decodeText } from "../../utils/decodeText.ts";
import { toBuffer } from "../zip/zipDirectory.ts";
import { extractHtmlLines } from "./htmlTextLayer.ts";
import { firstLines } from "./officeLines.ts";
import { extractRtfLines } from "./rtfTextLayer.ts";

const HEAD_BYTES = 1024 ** 2;

const UNBREAKABLE_HYPHEN = "\u001e";

const reader = new WordExtractor();

/**
 * The first lines of an old Word file; none when it cannot be read. Programs often save RTF and HTML under the ending of
 * Word, which opens them all the same.
 */
export async function extractDocLines(bytes: Uint8Array) {
  const head = toBuffer(bytes.subarray(0, HEAD_BYTES));
  const start = head.toString("latin1", 0, 1024);
  if (start.startsWith("{\\rtf")) return extractRtfLines(head.toString("latin1"));
  if (/<html[\s>]/i.test(start)) {
    return extractHtmlLines(decodeText(head, { isHead: bytes.length > HEAD_BYTES })).lines;
  }
  try {
    const document = await reader.extract(toBuffer(bytes));
    // The filter would turn dashes and quotation marks into plain ones.
    const text = document.getBody({ filterUnicode: false });
    return firstLines(text.replaceAll("\r", "").replaceAll(UNBREAKABLE_HYPHEN, "-"));
  } catch {
    return [];
  }
}
