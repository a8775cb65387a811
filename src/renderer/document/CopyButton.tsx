/*
 * Puts the given text on the clipboard and swaps its icon and label while `isCopied` holds; the
 * longer label is named up front as `longestLabel`, whichever of the two is shown.
 */
import { Button } from "../kit/controls/Button.tsx";
import { useCopied } from "../kit/hooks/useCopied.ts";

/** Copies a whole text, however long it is. */
export function CopyButton({ text, title, disabled }: { text: string; title: string; disabled?: boolean }) {
  const { isCopied, copy } = useCopied();
  return (
    <Button
      longestLabel="Скопировано"
      tone="ghost"
      small
      icon={isCopied ? "check" : "copy"}
      iconSize={13}
      title={title}
      disabled={disabled}
      onClick={() => copy(text)}
    >
      {isCopied ? "Скопировано" : "Копировать"}
    </Button>
  );
}
