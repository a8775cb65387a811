import { useRef } from "react";
import type { ChatSendRequest } from "../../domain/utils/chat.ts";
import { useNotice } from "../kit/hooks/useNotice.ts";
import type { DraftPlace } from "./chatDraft.ts";
import type { ChatOptions } from "./chatOptions.ts";
import { findTagIds, sendQuestion } from "./sendQuestion.ts";

type Needs = {
  dialogId: number;
  place: DraftPlace;
  options: ChatOptions;
  /** Right away, and not when the server has answered. */
  onAsk: () => void;
  /** The question is not in the dialog. */
  onFailed: (error: unknown, question: string) => void;
};

const AT_MORE_LENGTH = { strategy: "manual", useGraphRag: true, graphMode: "hybrid" } as const;

/** Sends the questions of one screen. How they are answered is told by events. */
export function useAsking({ dialogId, place, options, onAsk, onFailed }: Needs) {
  const last = useRef("");
  const onTheirWay = useRef<string[]>([]);
  const [tagWarn, setTagWarn] = useNotice();

  async function ask(text: string, changes: Partial<ChatSendRequest> = {}) {
    last.current = text;
    onTheirWay.current.push(text);
    onAsk();
    try {
      const tagIds = findTagIds(options, (names) => setTagWarn(warnOf(names)));
      await sendQuestion({ dialogId, text }, { options, tagIds, place }, changes);
    } catch (error) {
      onFailed(error, text);
    }
    onTheirWay.current.splice(onTheirWay.current.indexOf(text), 1);
  }

  return {
    ask,
    askAgainAtLength: () => ask(last.current, AT_MORE_LENGTH),
    /** Other windows, and earlier screens, ask in the same dialog. */
    hasAsked: () => last.current !== "",
    isAsking: (question: string) => onTheirWay.current.includes(question),
    tagWarn,
  };
}

function warnOf(names: string[]) {
  const subject =
    names.length === 1
      ? `Тег «${names[0]}» ещё не отправлен`
      : `Теги «${names.join("», «")}» ещё не отправлены`;
  return `${subject} на сервер. Запрос пойдёт без фильтра по ним.`;
}
