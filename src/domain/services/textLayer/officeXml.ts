import { readZipEntries, readZipFile } from "../zip/zipEntries.ts";

const NAMED_ENTITIES = [
  ["&lt;", "<"],
  ["&gt;", ">"],
  ["&quot;", '"'],
  ["&apos;", "'"],
  ["&amp;", "&"],
] as const;

/** The first lines stand at the beginning; the megabytes that may follow would only cost time. */
const PART_HEAD_BYTES = 8 * 1024 ** 2;

const inOrderOfNumbers = new Intl.Collator("en", { numeric: true }).compare;

export type OfficeFile = ReturnType<typeof openOfficeFile>;

/** Opens an office file, whose parts are read by their names; an absent part reads as an empty text. */
export function openOfficeFile(bytes: Uint8Array) {
  const entries = readZipEntries(bytes);
  const readPart = (name: string, maxBytes = PART_HEAD_BYTES) =>
    new TextDecoder().decode(readZipFile(bytes, entries, name)?.subarray(0, maxBytes));
  const partsLike = (pattern: RegExp) =>
    [...entries.keys()].filter((name) => pattern.test(name)).sort(inOrderOfNumbers);
  /** The parts of a type to which a part refers; the empty name stands for the file itself. */
  const relatedParts = (name: string, type: string) =>
    [...readPart(name.replace(/[^/]*$/, "_rels/$&.rels")).matchAll(/<Relationship\s[^<>]*>/g)]
      .filter(([tag]) => attributeOf(tag, "Type").endsWith(`/${type}`))
      .map(([tag]) => decodeURI(new URL(attributeOf(tag, "Target"), `part:///${name}`).pathname.slice(1)))
      .sort(inOrderOfNumbers);
  return { readPart, partsLike, relatedParts };
}

function attributeOf(tag: string, name: string) {
  return xmlUnescape(new RegExp(`\\s${name}=["']([^"']*)["']`).exec(tag)?.[1] ?? "");
}

/**
 * The XML with the usual prefix on the elements of an office format, whatever prefix the writing program has chosen.
 */
export function withUsualPrefix(xml: string, { format, usual }: { format: string; usual: string }) {
  const namespace = new RegExp(`\\sxmlns(?::([\\w.-]+))?=["'][^"']*/${format}/(?:2006/)?main["']`).exec(xml);
  const prefix = namespace?.[1] ? `${namespace[1]}:` : "";
  if (!namespace || prefix === usual) return xml;
  return xml.replace(new RegExp(`(?<=</?)${RegExp.escape(prefix)}(?=[\\w.-]+[\\s/>])`, "g"), usual);
}

export function xmlUnescape(text: string) {
  if (!text.includes("&")) return text;
  let plain = unescapeReferences(text);
  for (const [entity, char] of NAMED_ENTITIES) plain = plain.replaceAll(entity, char);
  return plain;
}

/** Numbered character references; one that names no character is left out. */
export function unescapeReferences(text: string) {
  return text
    .replace(/&#x([\da-f]+);/gi, (_, digits) => charOf(Number.parseInt(digits, 16)))
    .replace(/&#(\d+);/g, (_, digits) => charOf(Number(digits)));
}

export function charOf(code: number) {
  return code <= 0x10ffff ? String.fromCodePoint(code) : "";
}

/** The pieces between the places where the pattern matches, cut one by one as they are asked for. */
export function* cutAt(text: string, pattern: RegExp) {
  let start = 0;
  for (const match of text.matchAll(pattern)) {
    yield text.slice(start, match.index);
    start = match.index + match[0].length;
  }
  yield text.slice(start);
}
