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

/** Opens an office file, whose parts are read by their names; an absent part reads as an empty text. */
export function openOfficeFile(bytes: Uint8Array) {
  const entries = readZipEntries(bytes);
  const readPart = (name: string, maxBytes = PART_HEAD_BYTES) =>
    new TextDecoder().decode(readZipFile(bytes, entries, name)?.subarray(0, maxBytes));
  /** The names that match, in the order of the number that they carry. */
  const numberedParts = (pattern: RegExp) =>
    [...entries.keys()]
      .flatMap((name) => {
        const number = name.match(pattern)?.[1];
        return number ? [{ name, number: Number(number) }] : [];
      })
      .sort((a, b) => a.number - b.number)
      .map(({ name }) => name);
  return { readPart, numberedParts };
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
