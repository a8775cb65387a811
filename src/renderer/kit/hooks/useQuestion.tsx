import { type ComponentProps, useState } from "react";
import { ConfirmDialog } from "../ConfirmDialog.tsx";
import { useSubmit } from "./useSubmit.ts";

type Words = Pick<
  ComponentProps<typeof ConfirmDialog>,
  "title" | "text" | "confirmLabel" | "tone" | "isFinal"
>;
type Question = Words & { act: () => Promise<void> };

/**
 * Asks before something is done. `question` stands somewhere in the screen; `isBusy` and `error` tell how it goes with
 * what was confirmed last.
 */
export function useQuestion() {
  const [asked, setAsked] = useState<Question | null>(null);
  const { isBusy, error, submit } = useSubmit(async () => {
    await asked?.act();
  });

  function showQuestion({ act, ...words }: Question) {
    return (
      <ConfirmDialog
        {...words}
        onConfirm={() => {
          setAsked(null);
          submit();
        }}
        onCancel={() => setAsked(null)}
      />
    );
  }

  return {
    isBusy,
    error,
    question: asked && showQuestion(asked),
    ask: (question: Question) => setAsked(question),
    /** For what takes a moment to find out: says more in the question, if it still stands. */
    addText(question: Question, text: string) {
      setAsked((old) => (old === question ? { ...question, text: `${question.text} ${text}` } : old));
    },
  };
}
