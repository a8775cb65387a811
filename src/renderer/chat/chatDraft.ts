import type { OpenedDialog } from "../../domain/utils/chat.ts";
import { findGroupKeys, groupKey } from "../lib/groupValues.ts";
import { readLocalValue, removeLocalValue, writeLocalValue } from "../lib/localStore.ts";
import { readPopoutView } from "../tabs/pageFragment.ts";

/**
 * What somebody has begun to ask, how it is to be answered, what was asked as long as nobody knows whether it arrives, and
 * how a question that was sent is being changed.
 */
type Kind = "chat-draft" | "options-draft" | "asked-draft" | "edit-draft";

/** After a restart each text is looked for first in the window where it was written. */
const WINDOW = readPopoutView(location.hash) ? "popout" : "main";

/** So long may a tab or window that is just closing still have its texts. */
const CLOSING_MS = 2000;

export type DraftPlace = ReturnType<typeof createDraftPlace>;

/**
 * Where a field keeps its texts on this computer. Fields that are open at once have a place each, in whichever windows.
 * It is locked as long as its field is open, and a lock goes with its page: what nobody has locked was left behind, and
 * belongs to whoever opens such a field next.
 */
export function createDraftPlace(group: string, field: string) {
  const name = `${WINDOW}:${crypto.randomUUID()}:${field}`;
  const keyOf = (kind: Kind) => groupKey(kind, group, name);
  return {
    hold(closed: AbortSignal) {
      const { promise, resolve } = Promise.withResolvers<void>();
      closed.addEventListener("abort", () => resolve());
      void navigator.locks.request(keyOf("chat-draft"), () => promise);
    },

    keep(kind: Kind, text: string) {
      if (text.trim()) writeLocalValue(keyOf(kind), text);
      else removeLocalValue(keyOf(kind));
    },

    /** Unless another text is there by now. */
    forget(kind: Kind, text: string) {
      if (readLocalValue(keyOf(kind)) === text) removeLocalValue(keyOf(kind));
    },

    /** Offers what such fields have left behind. What is taken is gone for all others. */
    async takeLeft(kind: Kind, take: (text: string) => boolean) {
      const isFromHere = (key: string) => key.includes(`:${WINDOW}:`);
      const keys = findGroupKeys(kind, group, field);
      const offer = async (key: string) => {
        const ask = (options: LockOptions) =>
          navigator.locks.request(key.replace(kind, "chat-draft"), options, (lock) => {
            const text = lock && readLocalValue(key);
            if (text && take(text)) removeLocalValue(key);
          });
        // A busy browser may tell only after the wait that nobody has locked it.
        await ask({ signal: AbortSignal.timeout(CLOSING_MS) }).catch(() => ask({ ifAvailable: true }));
      };
      // Those whose fields stay open are refused.
      await Promise.allSettled(
        [...keys.filter(isFromHere), ...keys.filter((key) => !isFromHere(key))].map(offer),
      );
    },
  };
}

/**
 * Gives back the questions whose fields were closed before anybody knew what became of them, if they have not reached the
 * server. Each comes only once: the user may not want to ask it any more.
 */
export function takeUnsent(
  place: DraftPlace,
  { messages, resumable }: Pick<OpenedDialog, "messages" | "resumable">,
  giveBack: (question: string) => boolean,
) {
  return place.takeLeft("asked-draft", (question) => {
    // It may still be on its way.
    if (resumable) return false;
    const row = messages.findLast(({ role, content }) => role === "user" && content === question);
    // To one that has arrived an answer may still come.
    return Boolean(row?.uuid) || giveBack(question);
  });
}
