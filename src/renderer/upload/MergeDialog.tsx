/*
 * Connects the page merging modal to the upload flow: pages, title and errors come from the flow's
 * state, and each action goes straight back to it. Its own state is only which smaller dialog lies
 * on top, either the text of the first pages or the question before closing. Leaving an untouched
 * merge resets the flow at once; an edited one asks first.
 */
import { useId, useState } from "react";
import { DocumentMergeModal } from "../documentPages/DocumentMergeModal.tsx";
import { ConfirmDialog } from "../kit/ConfirmDialog.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { FIRST_PAGES } from "./createScanReader.ts";
import type { UploadFlow } from "./createUploadFlow.ts";
import { FirstPagesTextModal } from "./FirstPagesTextModal.tsx";
import { TitleInput } from "./TitleInput.tsx";
import type { UploadState } from "./uploadState.ts";

/** Makes one document of all chosen pages. */
export function MergeDialog({ flow, state }: { flow: UploadFlow; state: UploadState }) {
  const { pages, leftOut, title, error, isSending, isAdding, isEdited } = state;
  // A single value, so the two dialogs can't be open together, and null means neither.
  const [dialog, setDialog] = useState<"texts" | "closing" | null>(null);
  const titleId = useId();
  // Follows the current order of pages, so moving a page also moves its text. A page gives its
  // text only if its pageNumber is at most FIRST_PAGES and its textHead has lines; the others
  // return an empty list, which flatMap drops. When none is left, the button for texts disappears.
  const texts = pages.flatMap(({ pageNumber, textHead }) =>
    pageNumber <= FIRST_PAGES && textHead?.length ? [textHead] : [],
  );

  // After an error the same modal stays with its pages and title, and only the heading and the
  // confirming label change, so that a repeat starts from what the user arranged. The closing
  // question needs no reset of its own on confirmation: this state goes away when the step moves
  // on and the component unmounts.
  return (
    <>
      <DocumentMergeModal
        {...{ pages, leftOut, error }}
        headerTitle={error ? "Не загрузился" : "Объединение в один документ"}
        confirmLabel={error ? "Повторить" : `Загрузить (${pages.length} стр.)`}
        pictures={flow.pictures}
        busy={isSending}
        addingFiles={isAdding}
        aside={
          <Button tone="ghost" disabled={isSending} onClick={flow.splitAgain}>
            ← Каждый файл — отдельный документ
          </Button>
        }
        onReorder={flow.movePage}
        onRotate={flow.turnPage}
        onRemove={flow.removePage}
        onAddFiles={flow.addFiles}
        onConfirm={flow.sendMerged}
        onCancel={isEdited ? () => setDialog("closing") : flow.reset}
      >
        <div className="file-title">
          <label className="note" htmlFor={titleId}>
            Название документа
          </label>
          <TitleInput
            id={titleId}
            title="К названию добавится сегодняшняя дата, если оно не кончается датой"
            value={title}
            disabled={isSending}
            onTitle={flow.setTitle}
          />
          {texts.length > 0 && (
            <Button
              tone="ghost"
              small
              disabled={isSending}
              title="Показать начало документа и выбрать название из него"
              onClick={() => setDialog("texts")}
            >
              Из текста
            </Button>
          )}
        </div>
      </DocumentMergeModal>
      {dialog === "texts" && (
        <FirstPagesTextModal
          pages={texts}
          initialTitle={title}
          onPick={(picked) => {
            // Both calls are needed: the first stores the title in the flow, the second closes the
            // text, which doesn't close itself after a pick.
            flow.setTitle(picked);
            setDialog(null);
          }}
          onClose={() => setDialog(null)}
        />
      )}
      <ConfirmDialog
        open={dialog === "closing"}
        title="Закрыть объединение?"
        text="Черновик сохранится — продолжить можно будет позже с экрана документов."
        confirmLabel="Закрыть"
        tone="accent"
        onConfirm={flow.reset}
        onCancel={() => setDialog(null)}
      />
    </>
  );
}
