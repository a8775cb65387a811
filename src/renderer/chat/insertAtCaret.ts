import { flushSync } from "react-dom";

/** Puts words in place of what is selected in a text, with blanks around them. `caret` is where they end. */
export function insertAtCaret(text: string, selectionStart: number, selectionEnd: number, insert: string) {
  const before = text.slice(0, selectionStart);
  const after = text.slice(selectionEnd);
  const inserted = before + (/\S$/.test(before) ? " " : "") + insert;
  return { value: inserted + (/^\S/.test(after) ? " " : "") + after, caret: inserted.length };
}

/** The same in a field, which takes the focus so that one can write on. */
export function insertIntoField(
  field: HTMLTextAreaElement | null,
  insert: string,
  onText: (text: string) => void,
) {
  if (!field) return;
  const { value, caret } = insertAtCaret(field.value, field.selectionStart, field.selectionEnd, insert);
  // The caret can stand behind the words only once they are there.
  flushSync(() => onText(value));
  field.focus();
  field.setSelectionRange(caret, caret);
}
