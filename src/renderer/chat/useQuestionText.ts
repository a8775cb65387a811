import { useCallback, useEffect, useRef, useState } from "react";
import { readDraft, writeDraft } from "./chatDraft.ts";
import type { ShownMessage } from "./dialogState.ts";

type Prefill = { prefillQuery?: string | null; prefillDraft?: string | null };

type Input = {
  text: string;
  /** The question that is being changed, and what stood in the field before. */
  edited: ShownMessage | null;
  kept: string;
};

/** What stands in the field of a dialog. It is kept as a draft with every letter, but for changes of old questions. */
export function useQuestionText(draftKey: string, { prefillQuery, prefillDraft }: Prefill) {
  const [input, setInput] = useState<Input>(() => ({
    text: prefillQuery?.trim() || (prefillDraft?.trim() ? prefillDraft : readDraft(draftKey)),
    edited: null,
    kept: "",
  }));
  const { text, edited } = input;

  // A question to be sent waits for its dialog to open, and stands nowhere else until then. Any other first text is kept
  // once it changes.
  const lastDraft = useRef(prefillQuery?.trim() ? null : text);
  useEffect(() => {
    if (edited || text === lastDraft.current) return;
    lastDraft.current = text;
    writeDraft(draftKey, text);
  }, [draftKey, text, edited]);

  return {
    text,
    edited,
    setText: useCallback((text: string) => setInput((old) => ({ ...old, text })), []),
    /** A question that was lost on its way comes back, unless something else has been written meanwhile. */
    giveBack: useCallback((text: string) => {
      setInput((old) => (old.edited || old.text.trim() ? old : { ...old, text }));
    }, []),
    beginEdit: useCallback((message: ShownMessage) => {
      setInput(({ text }) => ({ text: message.content, edited: message, kept: text }));
    }, []),
    endEdit: useCallback(() => setInput(({ kept }) => ({ text: kept, edited: null, kept: "" })), []),
  };
}
