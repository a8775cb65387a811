import { documentFormatOf, extForFormat, stripDocumentExtTail } from "../../domain/utils/documentFormat.ts";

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

/** How a message names a document: its title with the extension, and the number that leads back to it. */
export function formatDocumentRef(document: ReferredDocument) {
  const id = document.server_id ?? document.id;
  const title = document.title || document.filename || `Документ ${id}`;
  const extension = extForFormat(documentFormatOf(document) ?? document.format);
  const name = extension ? `${stripDocumentExtTail(title)}.${extension}` : title;
  return `${name} (документ ${id})`;
}
