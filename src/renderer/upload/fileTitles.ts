import { withoutExtension } from "../../domain/utils/junkName.ts";
import type { NamedFile } from "./uploadState.ts";

/** Formats whose texts can be read for a title. */
const TEXT_FORMATS = new Set(
  (
    "txt csv tsv md log json xml yml yaml ini cfg conf text srt rtf html htm docx doc dot odt xlsx xls xlt pptx " +
    "pdf png jpg jpeg"
  ).split(" "),
);

export const stripExtension = (name: string) => withoutExtension(name).trim();

/** In lower case; empty when the only point is the first character. */
export const extensionOf = (name: string) => name.slice(withoutExtension(name).length).slice(1).toLowerCase();

/** What the button that shows a file's text is good for, or why it is off. */
export function textHint({ name, textPages }: NamedFile) {
  if (textPages) return "Показать начало документа и выбрать название из него";
  const extension = extensionOf(name);
  return TEXT_FORMATS.has(extension)
    ? "Текст в документе не найден — название можно взять из имени файла"
    : `Формат .${extension || "файла"} не поддерживает извлечение текста — название можно взять из имени файла`;
}
