import { documentFormatOf, extForFormat, stripDocumentExtTail } from "../../domain/utils/documentFormat.ts";
import { withoutMarksAndGaps } from "../../domain/utils/withoutMarksAndGaps.ts";

type Text = string | null | undefined;

export type ReferredDocument = {
  id: number | string;
  server_id?: number | string | null;
  title?: Text;
  filename?: Text;
  filepath?: Text;
  local_file_uri?: Text;
  format?: Text;
};

const SEPARATORS = [",", ";", ":", "\n"];

/** How a message names a document: its title with the extension, and the number that leads back to it. */
export function formatDocumentRef(document: ReferredDocument) {
  const id = document.server_id ?? document.id;
  const title = withoutMarksAndGaps(document.title || document.filename || `Документ ${id}`);
  const extension = extForFormat(documentFormatOf(document) ?? document.format);
  const name = extension ? `${stripDocumentExtTail(title)}.${extension}` : title;
  return `${name} (документ ${id})`;
}

export function formatDocumentRefList(documents: readonly ReferredDocument[]) {
  return `${documents.map(formatDocumentRef).join(", ")}.`;
}

/** The server ids of the documents that a message refers to. */
export function referencedDocumentIds(text: string) {
  return new Set(Array.from(text.matchAll(/\(документ (\d+)\)/g), ([, id]) => Number(id)));
}

export type TextPart =
  { type: "text"; text: string } | { type: "ref"; id: number; label: string; title: string };

/** Cuts a message where it refers to documents, so that they can be opened from there. */
export function splitDocumentRefs(text: string): TextPart[] {
  const parts: TextPart[] = [];
  let end = 0;
  for (const { 0: label, 1: id, index } of text.matchAll(/\(документ (\d+)\)/gi)) {
    const between = text.slice(end, index);
    // Nothing marks where a title begins, so it is all that follows the last punctuation.
    const separator = Math.max(...SEPARATORS.map((sign) => between.lastIndexOf(sign)));
    const words = between.slice(separator + 1).trimStart();
    parts.push({ type: "text", text: between.slice(0, between.length - words.length) });
    parts.push({ type: "ref", id: Number(id), label, title: words.trimEnd() });
    end = index + label.length;
  }
  return [...parts, { type: "text", text: text.slice(end) }];
}
