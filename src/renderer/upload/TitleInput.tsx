import type { ClipboardEvent, ComponentProps } from "react";
import { TextInput } from "../kit/controls/Field.tsx";
import { MAX_TITLE, oneLine } from "./titleFromText.ts";

type Props = Omit<ComponentProps<"input">, "onChange" | "onPaste"> & { onTitle: (title: string) => void };

/** One line for the title of a document. */
export function TitleInput({ onTitle, ...rest }: Props) {
  return (
    <TextInput
      placeholder="Введите название"
      {...rest}
      onChange={({ target }) => onTitle(target.value)}
      onPaste={pasteAsOneLine}
    />
  );
}

/** Left to itself, the field would join the last word of a line to the first of the next. */
function pasteAsOneLine(event: ClipboardEvent<HTMLInputElement>) {
  const text = event.clipboardData.getData("text/plain");
  if (!/[\r\n]/.test(text)) return;
  event.preventDefault();
  const { value, selectionStart, selectionEnd } = event.currentTarget;
  const keptLength = value.length - ((selectionEnd ?? 0) - (selectionStart ?? 0));
  // As if it were typed, so that it can be undone.
  document.execCommand("insertText", false, oneLine(text).slice(0, Math.max(0, MAX_TITLE - keptLength)));
}
