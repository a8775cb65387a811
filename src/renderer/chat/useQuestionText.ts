import { useCallback, useEffect, useRef, useState } from "react";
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

type Edit = { message: ShownMessage; text: string };

/** What stands in the field of a dialog: the next question, or for a while one that is being changed. */
export function useQuestionText({ dialogId, groupShort = "g", prefillQuery, prefillDraft }: Options) {
  const first = prefillQuery?.trim() || (prefillDraft?.trim() ? prefillDraft : "");
  const { place, giveBack, ...draft } = useDraft(groupShort, `d${dialogId}`, first);
  const [edit, setEdit] = useState<Edit | null>(null);
  const isInUse = useRef(first !== "");

  const change = useCallback(
    (next: Edit | null) => {
      isInUse.current = true;
      setEdit(next);
      const isChanged = next && next.text !== next.message.content;
      place.keep("edit-draft", isChanged ? JSON.stringify(next) : "");
    },
    [place],
  );
  useEffect(() => {
    const closing = new AbortController();
    void place.takeLeft("edit-draft", (left) => {
      // Whoever writes here by now would go on in an old question, and save that.
      if (closing.signal.aborted || isInUse.current) return false;
      change(JSON.parse(left));
      return true;
    });
    return () => closing.abort();
  }, [place, change]);

  return {
    /** Of the next question. */
    place,
    text: edit ? edit.text : draft.text,
    setText(text: string) {
      if (edit) return change({ ...edit, text });
      isInUse.current = true;
      draft.write(text);
    },
    edited: edit?.message ?? null,
    beginEdit: useCallback((message: ShownMessage) => change({ message, text: message.content }), [change]),
    endEdit: () => change(null),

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
