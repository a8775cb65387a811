import { extForFormat, stripDocumentExtTail } from "./documentFormat.ts";
import { withoutMarksAndGaps } from "./withoutMarksAndGaps.ts";

/**
 * File systems take 255. An office program locks a document by a file beside it, whose name is longer by 8, and opens it for
 * reading only where that has no room.
 */
const MAX_NAME_BYTES = 255 - 8;

/** Windows opens a device under these names, whatever the extension. */
const RESERVED_NAMES = /^(?:con|prn|aux|nul|com[1-9]|lpt[1-9])$/i;

/** The name under which a document's file is saved. */
export function sanitizeDocumentFilename(title: string | null | undefined, format: string | null) {
  const [, ownExtension = "bin"] = /^\.?([a-z0-9]{1,8})$/.exec(format?.toLowerCase() ?? "") ?? [];
  const extension = extForFormat(format) ?? ownExtension;
  return sanitizeBaseWithExt(stripDocumentExtTail(title ?? "", extension), extension);
}

/** The same for a name that came from a server. */
export function sanitizeFilenameWithExt(filename: string | null | undefined) {
  const name = withoutMarksAndGaps(filename ?? "").trim();
  const [, base, extension] = /^(.+)\.([a-z0-9]{1,8})$/is.exec(name) ?? [];
  return sanitizeBaseWithExt(base ?? name, extForFormat(extension) ?? extension);
}

export function sanitizeBaseWithExt(base: string | null | undefined, extension = "") {
  const clean = (base ?? "")
    .replace(/\s+/g, " ")
    // biome-ignore lint/suspicious/noControlCharactersInRegex: no file system takes them
    .replace(/[\x00-\x1f\x7f]/g, "")
    .replace(/[\\/:*?"<>|]/g, "-")
    .replace(/^[ .]+/, "");
  const isReserved = RESERVED_NAMES.test(clean.split(".", 1)[0]?.trimEnd() ?? "");
  return fitName(isReserved ? `_${clean}` : clean, extension && `.${extension}`);
}

/** The name itself, or the first of its numbered forms that is free: "Договор.pdf", then "Договор (2).pdf". */
export function ensureUniqueFilename(name: string, taken: ReadonlySet<string>) {
  let free = name;
  for (let number = 2; taken.has(free); number += 1) free = numberedFilename(name, number);
  return free;
}

/** "Договор (1).pdf", or "Договор (v1).pdf" for "v1". */
export function numberedFilename(name: string, number: number | string) {
  const point = name.lastIndexOf(".");
  const base = point > 0 ? name.slice(0, point) : name;
  // What follows the last point need not be an extension; it can be most of the name.
  const extension = truncateUtf8Bytes(name.slice(base.length), MAX_NAME_BYTES / 2);
  return fitName(base, ` (${number})${extension}`);
}

export function utf8ByteLength(text: string) {
  return new TextEncoder().encode(text).length;
}

/** As many whole characters as the bytes have room for. */
export function truncateUtf8Bytes(text: string, maxBytes: number) {
  const { read } = new TextEncoder().encodeInto(text, new Uint8Array(maxBytes));
  return text.slice(0, read);
}

function fitName(base: string, ending: string) {
  const fitting = truncateUtf8Bytes(base, MAX_NAME_BYTES - utf8ByteLength(ending));
  return (fitting.replace(/(?<![ .])[ .]+$/, "") || "Документ") + ending;
}
