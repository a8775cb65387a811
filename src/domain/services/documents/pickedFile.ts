import { openAsBlob } from "node:fs";
import { stat } from "node:fs/promises";

/** A file that the user has chosen. */
export type PickedFile = { path?: string; name?: string };

const MIME_BY_EXT: Record<string, string> = {
  pdf: "application/pdf",
  // The service knows this format under no other name.
  doc: "application/ms-word",
  docx: "application/vnd.openxmlformats-officedocument.wordprocessingml.document",
  txt: "text/plain",
  rtf: "application/rtf",
  odt: "application/vnd.oasis.opendocument.text",
  xls: "application/vnd.ms-excel",
  xlsx: "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet",
  ppt: "application/vnd.ms-powerpoint",
  pptx: "application/vnd.openxmlformats-officedocument.presentationml.presentation",
  csv: "text/csv",
  png: "image/png",
  jpg: "image/jpeg",
  jpeg: "image/jpeg",
  webp: "image/webp",
  gif: "image/gif",
  tif: "image/tiff",
  tiff: "image/tiff",
  heic: "image/heic",
};

export function pickedName({ path = "", name }: PickedFile) {
  return name || path.split(/[/\\]/).at(-1) || "файл";
}

/** In lower case; all of a name that is nothing but an extension, and "" without a point. */
export function pickedExtension(name: string) {
  return name.includes(".") ? name.slice(name.lastIndexOf(".") + 1).toLowerCase() : "";
}

/** The file as it is sent: read from the disk piece by piece, so that its size does not matter. */
export async function fileToSend(path: string, name: string) {
  const file = await stat(path);
  if (!file.isFile()) throw new Error("это не файл");
  // Scanners name a file first and fill it last.
  if (file.size === 0) throw new Error("Файл пуст — возможно, он ещё сохраняется. Попробуйте через минуту");
  const extension = pickedExtension(name);
  const mimeType = Object.hasOwn(MIME_BY_EXT, extension) ? MIME_BY_EXT[extension] : undefined;
  return { name, buffer: await openAsBlob(path), mimeType };
}
