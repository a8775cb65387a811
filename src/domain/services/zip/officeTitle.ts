import { readZipBuffer } from "./unzip.ts";
import { writeZipEntries } from "./writeZipEntries.ts";

type TitlePlace = { part: string; parent: string };

const OOXML: TitlePlace = { part: "docProps/core.xml", parent: "cp:coreProperties" };
const TITLE_PLACES = new Map<string, TitlePlace>([
  ["docx", OOXML],
  ["xlsx", OOXML],
  ["pptx", OOXML],
  ["odt", { part: "meta.xml", parent: "office:meta" }],
]);

const SIGNATURE_RE = /^(?:_xmlsignatures\/|META-INF\/documentsignatures\.xml$)/;
// biome-ignore lint/suspicious/noControlCharactersInRegex: XML forbids them even when they are escaped
const FORBIDDEN_RE = /[\x00-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]|\p{Surrogate}/gu;

export const hasOfficeTitle = (format: string) => TITLE_PLACES.has(format);

/** The same office file with another title; null when it has no place for one, or when a signature covers it. */
export function writeOfficeTitle(file: Uint8Array, format: string, title: string) {
  const place = TITLE_PLACES.get(format);
  if (!place) return null;
  const parts = readZipBuffer(file);
  if (parts.keys().some((name) => SIGNATURE_RE.test(name))) return null;
  const xml = withTitle(new TextDecoder().decode(parts.get(place.part)), place.parent, title);
  if (xml === null) return null;
  return writeZipEntries(
    Array.from(parts, ([name, data]) => ({ name, data: name === place.part ? xml : data })),
  );
}

function withTitle(xml: string, parent: string, title: string) {
  const escaped = title
    .replace(FORBIDDEN_RE, "")
    .replaceAll("&", "&amp;")
    .replaceAll("<", "&lt;")
    .replaceAll(">", "&gt;");
  const element = `<dc:title>${escaped}</dc:title>`;
  const present =
    /<dc:title(?:\s[^<>]*)?(?<!\/)>[^<]*<\/dc:title>/.exec(xml) ?? /<dc:title(?:\s[^<>]*)?\/>/.exec(xml);
  if (present) return replaceAt(xml, present.index, present[0].length, element);

  const opening = new RegExp(`<${parent}(?:\\s[^<>]*)?(?<!/)>`).exec(xml);
  // An element of an unknown prefix would make the file unreadable.
  if (!opening || !xml.includes("xmlns:dc=")) return null;
  return replaceAt(xml, opening.index + opening[0].length, 0, element);
}

function replaceAt(text: string, start: number, length: number, replacement: string) {
  return text.slice(0, start) + replacement + text.slice(start + length);
}
