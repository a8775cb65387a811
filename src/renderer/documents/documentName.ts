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
  if (!extension) return name;
  const stem = stripDocumentExtTail(name);
  // Only the extensions of known formats are cut off.
  return stem.toLowerCase().endsWith(`.${extension}`) ? stem : `${stem}.${extension}`;
}
