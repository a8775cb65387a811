import { ooxmlCoreTitle } from "./metaTitle.ts";
import { collectParagraphs } from "./officeLines.ts";
import { cutAt, openOfficeFile, withUsualPrefix, xmlUnescape } from "./officeXml.ts";

/** More lines than a page holds: what comes before the title may be a long letterhead in a table. */
const MAX_PARAGRAPHS = 400;

const TEXT_OR_MARK = /<w:t(?:\s[^<>]*)?>([^<]*)<\/w:t>|<w:(tab|br|noBreakHyphen)(?:\s[^<>]*)?\/>/g;
const MARKS: Record<string, string> = { tab: " ", br: "\n", noBreakHyphen: "-" };

/** The first lines and the title of a DOCX file; of a damaged one what comes before the damage. */
export function extractDocxTextAndMeta(bytes: Uint8Array) {
  const result = { lines: [] as string[], metaTitle: "" };
  try {
    const file = openOfficeFile(bytes);
    result.metaTitle = ooxmlCoreTitle(file);
    const [body = "word/document.xml"] = file.relatedParts("", "officeDocument");
    const xml = withUsualPrefix(file.readPart(body), { format: "wordprocessingml", usual: "w:" });
    const paragraphs = cutAt(xml, /<\/w:p>/g);
    collectParagraphs(result.lines, paragraphs.map(paragraphText), MAX_PARAGRAPHS);
  } catch {
    // What was read before the damage stands.
  }
  return result;
}

function paragraphText(xml: string) {
  let text = "";
  for (const [, content = "", mark] of xml.matchAll(TEXT_OR_MARK)) {
    text += mark ? MARKS[mark] : xmlUnescape(content);
  }
  return text;
}
