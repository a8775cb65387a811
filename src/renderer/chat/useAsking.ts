import { useRef } from "react";
import type { ChatSendRequest } from "../../domain/utils/chat.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { useNotice } from "../kit/hooks/useNotice.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { buildSendRequest } from "./buildSendRequest.ts";
import { dropAsked, writeDraft } from "./chatDraft.ts";
import type { ChatOptions } from "./chatOptions.ts";

type Needs = {
  dialogId: number;
  askedKey: string;
  options: ChatOptions;
  onSent: () => void;
  /** The question is not in the dialog. */
  onFailed: (error: unknown, question: string) => void;
};

const AT_MORE_LENGTH = { strategy: "manual", useGraphRag: true, graphMode: "hybrid" } as const;

/** Sends the questions of one screen. How they are answered is told by events. */
export function useAsking({ dialogId, askedKey, options, onSent, onFailed }: Needs) {
  const last = useRef("");
  const [tagWarn, setTagWarn] = useNotice();

  async function ask(text: string, changes: Partial<ChatSendRequest> = {}) {
    last.current = text;
    writeDraft(askedKey, text);
    try {
      const tagIds = await findTagIds();
      const request = buildSendRequest({ dialogId, text }, options, tagIds);
      await callDomain("chat.send", { ...request, ...changes });
      dropAsked(askedKey, text);
      onSent();
    } catch (error) {
      onFailed(error, text);
    }
  }

  /** A question is asked without its tags rather than not at all. */
  async function findTagIds() {
    const { strategy, selectedTags } = options;
    if (strategy === "auto" || selectedTags.length === 0) return [];
    try {
      const ids = selectedTags.map(({ id }) => id);
      const { serverTagIds, unsyncedNames } = await callDomain("chat.resolveTags", { ids });
      if (unsyncedNames.length > 0) setTagWarn(warnOf(unsyncedNames));
      return serverTagIds;
    } catch (error) {
      console.warn("[ChatScreen] tag resolve failed:", errorMessage(error));
      return [];
    }
  }

  return {
    ask,
    askAgainAtLength: () => ask(last.current, AT_MORE_LENGTH),
    /** Other windows, and earlier screens, ask in the same dialog. */
    hasAsked: () => last.current !== "",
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
