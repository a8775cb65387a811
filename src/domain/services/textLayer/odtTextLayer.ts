import { coreXmlMetaTitle } from "./metaTitle.ts";
import { collectParagraphs, MAX_LINES_PER_PAGE } from "./officeLines.ts";
import { cutAt, openOfficeFile, xmlUnescape } from "./officeXml.ts";

/** The first lines and the title of an ODT file; of a damaged one what comes before the damage. */
export function extractOdtTextAndMeta(bytes: Uint8Array) {
  const result = { lines: [] as string[], metaTitle: "" };
  try {
    const { readPart } = openOfficeFile(bytes);
    result.metaTitle = coreXmlMetaTitle(readPart("meta.xml"));
    const paragraphs = cutAt(readPart("content.xml"), /<\/text:[ph]>/g);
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
