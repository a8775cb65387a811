import { oneLine } from "./officeLines.ts";
import { type OfficeFile, xmlUnescape } from "./officeXml.ts";

/** Far more than any title needs; a made-up file may hold megabytes in its place. */
const MAX_META_TITLE = 4096;

export function cutMetaTitle(title: string) {
  return title.trim().slice(0, MAX_META_TITLE);
}

/** The title of a DOCX, XLSX or PPTX file; the empty text when there is none. */
export function ooxmlCoreTitle({ relatedParts, readPart }: OfficeFile) {
  const [core = "docProps/core.xml"] = relatedParts("", "core-properties");
  return coreXmlMetaTitle(readPart(core));
}

/** The title in the metadata part of an office file; the empty text when there is none. */
export function coreXmlMetaTitle(xml: string) {
  const opening = /<dc:title(?:\s[^<>]*)?>/.exec(xml);
  if (!opening) return "";
  const start = opening.index + opening[0].length;
  const end = xml.indexOf("</dc:title>", start);
  return end < 0 ? "" : cutMetaTitle(oneLine(xmlUnescape(xml.slice(start, end))));
}
