import WordExtractor from "word-extractor";
import { toBuffer } from "../zip/zipDirectory.ts";
import { firstLines } from "./officeLines.ts";

const reader = new WordExtractor();

/** The first lines of an old Word file; none when it cannot be read. */
export async function extractDocLines(bytes: Uint8Array) {
  try {
    const document = await reader.extract(toBuffer(bytes));
    // The filter would turn dashes and quotation marks into plain ones.
    return firstLines(document.getBody({ filterUnicode: false }).replaceAll("\r", ""));
  } catch {
    return [];
  }
}
