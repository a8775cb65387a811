import { useCallback, useState } from "react";
import type { OpenedDialog } from "../../domain/utils/chat.ts";
import { takeUnsent } from "./chatDraft.ts";
import type { ShownMessage } from "./dialogState.ts";
import { useDraft } from "./useDraft.ts";

type Options = {
  dialogId: number;
  groupShort: string | undefined;
  prefillQuery?: string | null;
  prefillDraft?: string | null;
};

/** What stands in the field of a dialog: the next question, or for a while one that is being changed. */
export function useQuestionText({ dialogId, groupShort = "g", prefillQuery, prefillDraft }: Options) {
  const first = prefillQuery?.trim() || (prefillDraft?.trim() ? prefillDraft : "");
  const { place, giveBack, ...draft } = useDraft(groupShort, `d${dialogId}`, first);
  const [edit, setEdit] = useState<{ message: ShownMessage; text: string } | null>(null);

  return {
    /** Of the next question. */
    place,
    text: edit ? edit.text : draft.text,
    setText: edit ? (text: string) => setEdit({ ...edit, text }) : draft.write,
    edited: edit?.message ?? null,
    beginEdit: useCallback((message: ShownMessage) => setEdit({ message, text: message.content }), []),
    endEdit: useCallback(() => setEdit(null), []),

    /** For a question that was asked here and has not reached the server. */
    takeBack(question: string) {
      place.forget("asked-draft", question);
      giveBack(question);
    },

    /** The same for one that was asked elsewhere: it comes back here unless its own field is still open, or another has it. */
    takeOver: (question: string) =>
      place.takeLeft("asked-draft", (left) => left === question && giveBack(left)),

    takeUnsent: (opened: OpenedDialog) => takeUnsent(place, opened, giveBack),
  };
}
