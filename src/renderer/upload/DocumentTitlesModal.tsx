/*
 * Lets the user look over one title per file and then send them all with a single submit. The
 * titles live with the caller: each edit goes out through onTitle and comes back in items. The
 * modal itself keeps only which file's recognised text is open, and that text can supply a title
 * through a second modal on top. The same screen serves the first sending and the repeat for files
 * that failed, with other words for each.
 */
import { useLayoutEffect, useRef, useState } from "react";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { useModalDrag } from "../kit/useModalDrag.ts";
import { useModalSizing } from "../kit/useModalSizing.ts";
import { useUpdates } from "../updates/useUpdates.ts";
import { FileTitleField } from "./FileTitleField.tsx";
import { FirstPagesTextModal } from "./FirstPagesTextModal.tsx";
import type { NamedFile } from "./uploadState.ts";
import "./DocumentTitlesModal.css";

type Props = {
  /**
   * Position matters: onTitle names a file by its index here, while the path serves as the key of
   * its field and links it to awaited.
   */
  items: NamedFile[];
  /** The files whose pages are still to be recognised. */
  awaited: string[];
  /** Some have arrived, and these have not. */
  retry: boolean;
  /**
   * Blocks the fields and buttons while sending, so a title can't change under a running upload.
   */
  busy: boolean;
  error: string | null;
  onTitle: (index: number, title: string) => void;
  /** Without it the files can't become one document. */
  onSwitchMerge?: () => void;
  onConfirm: () => void;
  onCancel: () => void;
};

const LEAST_SIZE = { width: 420, height: 260 };

/** Proposes a title for each chosen file before it is sent. */
export function DocumentTitlesModal(props: Props) {
  const { items, awaited, retry, busy, error, onTitle, onSwitchMerge, onConfirm, onCancel } = props;
  // An index into items, not a file. Zero is a valid choice, hence the comparisons with null
  // instead of a test for truth.
  const [textOf, setTextOf] = useState<number | null>(null);
  const fields = useRef<HTMLDivElement>(null);
  // Undefined when nothing is open or the index lies past the end of a shortened list; the text
  // modal then isn't rendered.
  const shownFile = textOf === null ? undefined : items[textOf];

  // Read during the first render, before the modal can move the focus, and never updated. In the
  // effect document.activeElement might already be something inside the modal.
  const [focusedBefore] = useState(() => document.activeElement);
  // Runs once per mount, as focusedBefore never changes. A caller that wants the first title
  // selected again has to mount the modal anew, for instance with another key.
  useLayoutEffect(() => {
    // A refusal comes late and unasked: what somebody writes elsewhere by then must not become a title.
    if (focusedBefore?.matches("input, textarea")) return;
    // Typing begins with a title of one's own.
    fields.current?.querySelector("input")?.select();
  }, [focusedBefore]);

  // Three files give "Загрузить (3)", a single one just "Загрузить"; the label for a retry shows
  // its number even for one file.
  const count = items.length > 1 ? ` (${items.length})` : "";
  // The build that runs can't start the readers of the one that was installed.
  const isUnread = useUpdates()?.isReplaced && items.some(({ textPages }) => !textPages);
  // The order decides: a retry asks for corrections even if some files are also unread, because
  // that is what the user has to do next.
  const hint = retry
    ? "Исправьте названия у не загрузившихся файлов и повторите."
    : isUnread
      ? "Korvan обновлён: названия по содержимому появятся после перезапуска, а пока предложены имена файлов."
      : "Название предложено автоматически: по началу документа или имени файла. Можно поправить или оставить как есть.";
  return (
    <ModalFrame
      title={retry ? "Не загрузились" : "Названия документов"}
      width={680}
      drag={useModalDrag()}
      sizing={useModalSizing(LEAST_SIZE, "docs-names-modal-size-v1")}
      closeLabel="Закрыть, ничего не загружая"
      closeOnEscape={false}
      closeOnBackdrop={false}
      busy={busy}
      onClose={onCancel}
      onSubmit={onConfirm}
      aside={
        onSwitchMerge && (
          <Button
            tone="ghost"
            disabled={busy}
            title="Все выбранные файлы станут страницами одного документа"
            onClick={onSwitchMerge}
          >
            → Объединить все файлы в один документ
          </Button>
        )
      }
      actions={
        <>
          <Button disabled={busy} onClick={onCancel}>
            Отмена
          </Button>
          <Button
            type="submit"
            tone="accent"
            busy={busy}
            busyLabel="Загрузка…"
            title="Отправить файлы на сервер с этими названиями"
          >
            {retry ? `Повторить (${items.length})` : `Загрузить${count}`}
          </Button>
        </>
      }
    >
      <p className="note">{hint}</p>
      {error && <ErrorLine>{error}</ErrorLine>}
      <div ref={fields} className="file-titles">
        {items.map((item, index) => (
          <FileTitleField
            key={item.path}
            item={item}
            isAwaited={!item.textPages && awaited.includes(item.path)}
            disabled={busy}
            onTitle={(title) => onTitle(index, title)}
            onTexts={() => setTextOf(index)}
          />
        ))}
      </div>
      {textOf !== null && shownFile?.textPages && (
        <FirstPagesTextModal
          pages={shownFile.textPages}
          initialTitle={shownFile.title}
          onPick={(title) => {
            // Here textOf is still the index from this render, so the title reaches the right file
            // although the next call clears the choice.
            onTitle(textOf, title);
            setTextOf(null);
          }}
          onClose={() => setTextOf(null)}
        />
      )}
    </ModalFrame>
  );
}
