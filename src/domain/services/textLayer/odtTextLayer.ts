import { coreXmlMetaTitle } from "./metaTitle.ts";
import { collectParagraphs, MAX_LINES_PER_PAGE } from "./officeLines.ts";
import { cutAt, openOfficeFile, xmlUnescape } from "./officeXml.ts";
import { replaceStretches } from "./replaceStretches.ts";

/** Comments, and what was deleted while changes were recorded. */
const UNSEEN = [
  { open: /<office:annotation[\s>]/g, close: /<\/office:annotation>/g },
  { open: /<text:tracked-changes[\s>]/g, close: /<\/text:tracked-changes>/g },
];

/** The first lines and the title of an ODT file; of a damaged one what comes before the damage. */
export function extractOdtTextAndMeta(bytes: Uint8Array) {
  const result = { lines: [] as string[], metaTitle: "" };
  try {
    const { readPart } = openOfficeFile(bytes);
    result.metaTitle = coreXmlMetaTitle(readPart("meta.xml"));
    let content = readPart("content.xml");
    for (const { open, close } of UNSEEN) {
      content = replaceStretches(content, { open, close, replace: () => "" });
    }
    const paragraphs = cutAt(content, /<\/text:[ph]>/g);
    collectParagraphs(result.lines, paragraphs.map(odfParagraphText), MAX_LINES_PER_PAGE);
  } catch {
    // What was read before the damage stands.
  }
  return result;
}

function odfParagraphText(xml: string) {
  return xmlUnescape(
    xml
      .replace(/<text:(?:tab|s)[^<>]*\/>/g, " ")
      .replace(/<text:line-break[^<>]*\/>/g, "\n")
      .replace(/<[^<>]*>/g, ""),
  );
}
