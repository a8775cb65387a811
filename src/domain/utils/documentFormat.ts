import { withoutMarksAndGaps } from "./withoutMarksAndGaps.ts";

/** The extension of each format that documents come in. */
const FORMAT_EXT: Record<string, string> = {
  pdf: "pdf",
  doc: "doc",
  docx: "docx",
  odt: "odt",
  ods: "ods",
  odp: "odp",
  xls: "xls",
  xlsx: "xlsx",
  ppt: "ppt",
  pptx: "pptx",
  txt: "txt",
  rtf: "rtf",
  csv: "csv",
  md: "md",
  html: "html",
  png: "png",
  jpg: "jpg",
  jpeg: "jpg",
  webp: "webp",
  gif: "gif",
  tif: "tif",
  tiff: "tif",
  heic: "heic",
  zip: "zip",
};

/** Documents whose file is nothing but their text. */
export const PLAIN_TEXT_DOC_FORMATS: readonly (string | null)[] = ["txt", "md", "csv"];

/** What else shows only text or a picture, and "bin", which no program claims. */
const HARMLESS_EXTENSIONS = ["bin", "text", "log", "bmp", "avif", "heif"];

const EXT_TAIL_RE = new RegExp(`\\.(?:${Object.values(FORMAT_EXT).join("|")})[\\s.]*$`, "i");

type DocumentFile = {
  filename?: string | null;
  filepath?: string | null;
  local_file_uri?: string | null;
};

/** In lower case, also when no table knows it; null when nothing tells. */
export function documentFormatOf(row: DocumentFile | null | undefined) {
  const name = withoutMarksAndGaps(row?.filename || row?.filepath || "");
  const [, format] = /\.([a-z0-9]{1,8})$/i.exec(name) ?? [];
  if (format) return format.toLowerCase();
  return /\.pdf$/i.test(row?.local_file_uri ?? "") ? "pdf" : null;
}

/** The extension that files of a format get; null for one that documents don't come in. */
export function extForFormat(format: string | null | undefined) {
  const key = (format ?? "").toLowerCase().replace(/^[\s.]+|(?<!\s)\s+$/g, "");
  return Object.hasOwn(FORMAT_EXT, key) ? (FORMAT_EXT[key] ?? null) : null;
}

/**
 * People write the extension into the title; shown or saved with its own, the document would have two. One that documents
 * don't come in is a part of the title, unless it is the file's own.
 */
export function stripDocumentExtTail(title: string, own = "") {
  const stem = withoutMarksAndGaps(title)
    .replace(EXT_TAIL_RE, "")
    .replace(/(?<![\s.])[\s.]+$/, "");
  return own && stem.toLowerCase().endsWith(`.${own}`) ? stem.slice(0, -own.length - 1) : stem;
}

/** Whether the system may open a file of this name: with any other it could run a program. */
export function isDocumentFile(filename: string) {
  const [, extension = ""] = /\.([a-z0-9]+)$/i.exec(filename) ?? [];
  return extForFormat(extension) !== null || HARMLESS_EXTENSIONS.includes(extension.toLowerCase());
}
