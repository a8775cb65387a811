import { documentFormatOf, stripDocumentExtTail } from "../../domain/utils/documentFormat.ts";

type NamedDocument = {
  id: number;
  title: string;
  filename: string | null;
  filepath: string | null;
  local_file_uri: string | null;
};

/** What lists call a document: its title, with the extension of its file. */
export function documentName(document: NamedDocument) {
  const name = document.title || document.filename || `Документ #${document.id}`;
  const extension = documentFormatOf(document);
  return extension ? `${stripDocumentExtTail(name, extension)}.${extension}` : name;
}
