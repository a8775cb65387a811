/*
 * Picks the dialog that belongs to the current step of the upload flow: waiting for files to be
 * read, choosing a method, naming the files or merging them. It holds no progress of its own; the
 * buttons call the flow, whose new state then selects the next dialog. The one decision made here
 * is to ask before a new merge replaces a kept draft.
 */
import { Button } from "../kit/controls/Button.tsx";
import { ProgressBar } from "../kit/controls/ProgressBar.tsx";
import { useQuestion } from "../kit/hooks/useQuestion.tsx";
import { useSettled } from "../kit/hooks/useSettled.ts";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { awaitedPages } from "./createScanReader.ts";
import type { UploadFlow } from "./createUploadFlow.ts";
import { DocumentTitlesModal } from "./DocumentTitlesModal.tsx";
import { MergeDialog } from "./MergeDialog.tsx";
import { UploadMethodModal } from "./UploadMethodModal.tsx";
import type { UploadState } from "./uploadState.ts";

type Props = { flow: UploadFlow; state: UploadState };

/** What leads from the chosen files to their upload. */
export function UploadDialogs({ flow, state }: Props) {
  const { step, reading, files, pages, isRetry, isSending, error, draft, isEdited } = state;
  // The button that was pressed shows it, too; mostly the files are read before anybody wonders.
  const isWaiting = useSettled(step, 1500) === "reading";
  const { ask, question } = useQuestion();

  // Three cases: without a draft, or with an edited merge, the switch happens at once; an
  // untouched merge beside a draft asks first, as only one can be kept.
  function mergeAll() {
    // Once it was edited, this merge is the one that is kept.
    if (!draft || isEdited) return flow.mergeAll();
    ask({
      title: "Начать новое объединение?",
      text: `Незаконченное объединение «${draft.title || "без названия"}» (${draft.items.length} стр.) пропадёт — хранится только одно.`,
      confirmLabel: "Начать новое",
      act: async () => flow.mergeAll(),
    });
  }

  // Decides by the step as it is now, so the delayed isWaiting can only hold back the reading
  // modal, not bring it up in another step.
  switch (step) {
    case "reading":
      return isWaiting && reading && <ReadingModal {...reading} onCancel={flow.reset} />;
    case "method":
      return (
        <UploadMethodModal
          count={files.length}
          onFast={flow.sendFast}
          onTitled={flow.nameScans}
          onCancel={flow.reset}
        />
      );
    case "names":
      // The question is rendered beside the titles because only this step can ask it. Merging is
      // offered when there are pages and this isn't a retry, where some files have already arrived
      // on their own.
      return (
        <>
          <DocumentTitlesModal
            // What is left of more files is another list, and its first title takes the focus.
            key={files.length}
            items={files}
            awaited={awaitedPages(state).map(({ path }) => path)}
            retry={isRetry}
            busy={isSending}
            error={error}
            onTitle={flow.setFileTitle}
            onSwitchMerge={pages.length > 0 && !isRetry ? mergeAll : undefined}
            onConfirm={flow.sendFiles}
            onCancel={flow.reset}
          />
          {question}
        </>
      );
    case "merge":
      return <MergeDialog {...{ flow, state }} />;
    default:
      return null;
  }
}

/**
 * The bar takes a share: 3 of 12 files give 0.25. This needs a total above zero.
 */
function ReadingModal({ count, of, onCancel }: { count: number; of: number; onCancel: () => void }) {
  return (
    <ModalFrame
      title="Загрузка документов"
      closeOnBackdrop={false}
      onClose={onCancel}
      actions={<Button onClick={onCancel}>Отмена</Button>}
    >
      <p>
        Читаем файлы, чтобы предложить названия: {count} из {of}
      </p>
      <ProgressBar label="Чтение файлов" value={count / of} />
    </ModalFrame>
  );
}
