/*
 * Holds the thing asked about in state, shows the dialog while there is one, and hands the action
 * to `useSubmit` only after a yes.
 */
import { type ComponentProps, useState } from "react";
import { ConfirmDialog } from "../ConfirmDialog.tsx";
import { useSubmit } from "./useSubmit.ts";

type Question = Pick<ComponentProps<typeof ConfirmDialog>, "title" | "text" | "confirmLabel" | "tone">;

/** Does something with a thing after a question about it. `question` stands somewhere in the screen. */
export function useConfirmed<Thing>(ask: (thing: Thing) => Question, act: (thing: Thing) => Promise<void>) {
  // Boxed, so that a thing that is itself 0, null or an empty text still brings up its question.
  const [asked, setAsked] = useState<{ thing: Thing } | null>(null);
  const { isBusy, error, submit } = useSubmit(async () => {
    if (asked) await act(asked.thing);
  });
  const question = asked && (
    <ConfirmDialog
      {...ask(asked.thing)}
      onConfirm={() => {
        // Closes the dialog at the next render; the action made in this one still holds its thing.
        setAsked(null);
        submit();
      }}
      onCancel={() => setAsked(null)}
    />
  );
  return { isBusy, error, question, askFor: (thing: Thing) => setAsked({ thing }) };
}
