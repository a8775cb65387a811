import { ooxmlCoreTitle } from "./metaTitle.ts";
import { collectPages, cutLine, oneLine } from "./officeLines.ts";
import { cutAt, openOfficeFile, xmlUnescape } from "./officeXml.ts";

/** The lines of the first slides and the title of a PPTX file; of a damaged one what comes before the damage. */
export function extractPptxTextAndMeta(bytes: Uint8Array) {
  const result = { pages: [] as string[][], metaTitle: "" };
  try {
    const file = openOfficeFile(bytes);
    result.metaTitle = ooxmlCoreTitle(file);
    const slides = file.partsLike(/^ppt\/slides\/slide\d+\.xml$/);
    collectPages(result.pages, slides, (name) => cutAt(file.readPart(name), /<\/a:p>/g).map(paragraphLine));
  } catch {
    // What was read before the damage stands.
  }
  return result;
}

function paragraphLine(xml: string) {
  const texts = [...xml.matchAll(/<a:t(?:\s[^<>]*)?>([^<]*)<\/a:t>/g)];
  return cutLine(oneLine(texts.map(([, content = ""]) => xmlUnescape(content)).join("")));
}
