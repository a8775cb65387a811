/*
 * Offers two ways to change the pages of a document and tells how the last change went. It keeps
 * no state: the caller supplies the flag, the note and both handlers.
 */
import { Block } from "../kit/Block.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { DoneLine } from "../kit/controls/DoneLine.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import type { Note } from "../lib/Note.ts";

type Props = {
  /** The pages are being laid out. */
  busy: boolean;
  /** How the last change went. */
  note: Note | null;
  onAddPages: () => void;
  onEditPages: () => void;
};

/** Leads from the text of a PDF to its pages. */
export function DocumentPagesBlock({ busy, note, onAddPages, onEditPages }: Props) {
  // While busy both buttons are blocked, but only the second tells of the wait, whichever handler
  // was called. The note goes to one of two lines by its isError, and a null note shows neither.
  return (
    <Block title="Страницы документа" quiet>
      <p className="note">
        Можно добавить новые страницы, убрать лишние или изменить их порядок. Каждое изменение файла
        сохраняется в историю версий — прежний вариант документа всегда можно вернуть (раздел «История версий»
        ниже на странице).
      </p>
      <div className="row">
        <Button icon="plus" disabled={busy} onClick={onAddPages}>
          Добавить страницы…
        </Button>
        <Button icon="layers" busy={busy} busyLabel="Готовим страницы…" onClick={onEditPages}>
          Переставить или удалить страницы…
        </Button>
      </div>
      {note?.isError && <ErrorLine>{note.text}</ErrorLine>}
      {note && !note.isError && <DoneLine>{note.text}</DoneLine>}
    </Block>
  );
}
