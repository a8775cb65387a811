/*
 * Puts a form's fields into a modal frame with a cancel and a submit button, and shows a notice
 * when the draft holds unsaved text. Closing the frame calls only `onClose`, so the draft is left
 * alone. "Отмена" goes through `cancel`, which may ask first, and then `giveUp`, which forgets the
 * draft. The busy state, the error and the draft belong to the caller.
 */
import type { ReactNode } from "react";
import { Button } from "./controls/Button.tsx";
import { ErrorLine } from "./controls/ErrorLine.tsx";
import { Notice } from "./controls/Notice.tsx";
import type { FormDraft } from "./hooks/useKeptFields.ts";
import { useQuestion } from "./hooks/useQuestion.tsx";
import { ModalFrame } from "./ModalFrame.tsx";
import type { ModalDrag } from "./useModalDrag.ts";

type Props = {
  title: string;
  submitLabel: string;
  busyLabel?: string;
  /** From `useSubmit`. */
  isBusy: boolean;
  /**
   * Null or an empty text draws no error line.
   */
  error: string | null;
  submit: () => void;
  width: number;
  /** Unless it is as large as can be from the beginning. */
  grows?: boolean;
  /** From `useModalDrag`. */
  drag?: ModalDrag;
  /** From `useKeptFields`. */
  draft?: FormDraft;
  onClose: () => void;
  children: ReactNode;
};

/** Creates or changes a thing. What was typed is given up for nothing but "Отмена". */
export function FormModal({
  submitLabel,
  busyLabel = "Сохраняем…",
  isBusy,
  error,
  submit,
  grows = true,
  draft,
  onClose,
  children,
  ...frame
}: Props) {
  const { ask, question } = useQuestion();
  // Forgets the draft before `onClose`, which may take this form away; without a draft it only
  // closes.
  const giveUp = async () => {
    draft?.forget();
    onClose();
  };
  function cancel() {
    // With no draft the optional call gives undefined, so the form closes unasked, as it does when
    // the draft isn't long. For a long one `giveUp` is handed to the question as its `act`.
    if (!draft?.isLong()) return giveUp();
    ask({
      title: "Удалить новый текст?",
      text: "Вы написали его и не сохранили. Вернуть его будет нельзя.",
      act: giveUp,
    });
  }
  return (
    <>
      <ModalFrame
        {...frame}
        grows={grows}
        closeOnEscape={false}
        closeOnBackdrop={false}
        busy={isBusy}
        onClose={onClose}
        onSubmit={submit}
        aside={error && <ErrorLine>{error}</ErrorLine>}
        actions={
          <>
            <Button disabled={isBusy} onClick={cancel}>
              Отмена
            </Button>
            <Button type="submit" tone="accent" busy={isBusy} busyLabel={busyLabel}>
              {submitLabel}
            </Button>
          </>
        }
      >
        {draft && !draft.isEmpty && !draft.isOutdated && (
          <Notice>Здесь то, что вы не успели сохранить. Если это не нужно, нажмите «Отмена».</Notice>
        )}
        {draft?.isOutdated && (
          <Notice tone="warning">
            Здесь то, что вы не успели сохранить. С тех пор текст изменили: «Сохранить» заменит его, «Отмена»
            оставит новый.
          </Notice>
        )}
        {children}
      </ModalFrame>
      {question}
    </>
  );
}
