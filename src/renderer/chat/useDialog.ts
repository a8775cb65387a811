import { useCallback, useEffect, useEffectEvent, useReducer, useRef, useState } from "react";
import { DIALOG_MISSING, type OpenedDialog } from "../../domain/utils/chat.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { isMinuteOld } from "../../domain/utils/isMinuteOld.ts";
import { useLatest } from "../kit/hooks/useLatest.ts";
import { callDomain, onChatEvent } from "../lib/desktopBridge.ts";
import { beginDialog, changeDialog, type DialogChange, hasSameMessages } from "./dialogState.ts";
import { GrowingAnswer } from "./GrowingAnswer.ts";

type Options = {
  dialogId: number;
  /** Local ids are unique only within it. */
  group: string | undefined;
  /** Has just created the dialog: there is nothing else to read in it. */
  firstQuestion?: string;
  /** The messages have been read for the first time. */
  onOpened: (opened: OpenedDialog) => void;
  /** Once more for whatever else happens in the dialog. */
  onChange: (change: DialogChange) => void;
};

/** One dialog as it is stored, and as the events of its answers change it. */
export function useDialog({ dialogId, group, firstQuestion, onOpened, onChange }: Options) {
  const [state, dispatch] = useReducer(changeDialog, firstQuestion, beginDialog);
  const [answer] = useState(() => new GrowingAnswer());
  const newestRead = useRef(0);
  const readAt = useRef(0);
  const latestState = useLatest(state);

  const read = useCallback(
    async ({ userAction = false } = {}) => {
      const turn = ++newestRead.current;
      readAt.current = Date.now();
      const opened = await callDomain("chat.getMessages", { dialogId, userAction });
      if (!opened.dialog) {
        dispatch({ kind: "gone", payload: {} });
        throw new Error(DIALOG_MISSING);
      }
      if (turn === newestRead.current) {
        dispatch({ kind: "opened", payload: { ...opened, isAwaited: userAction } });
      }
      return opened;
    },
    [dialogId],
  );

  const showFailure = useCallback(
    (error: unknown) => dispatch({ kind: "failed", payload: { message: errorMessage(error) } }),
    [],
  );
  const reload = useCallback(() => read({ userAction: true }).catch(showFailure), [read, showFailure]);

  /** For whoever comes back to what somebody else may have gone on with. */
  async function renew() {
    // What has been read so far stays on the screen.
    if (isMinuteOld(readAt.current)) await read().catch(() => {});
  }

  /**
   * Its title and who may read it also change elsewhere, it goes on there, and it can be deleted there. What was asked
   * just now can be changed once it is known when the server got it.
   */
  async function describe() {
    const newest = await callDomain("chat.getNewestMessages", { dialogId }).catch(() => null);
    if (!newest) return;
    if (!newest.dialog) return dispatch({ kind: "gone", payload: {} });
    dispatch({ kind: "described", payload: newest });
    const { messages, isStreaming, failure } = latestState.current;
    const isSame = !failure && hasSameMessages(latestState.current, newest);
    const isOutdated = messages && !isStreaming && !isSame;
    // What has been read so far stays on the screen.
    if (isOutdated) await read().catch(() => {});
  }

  /** What has been written of it so far comes once more, as events. */
  async function showAnswer(dialog: OpenedDialog["dialog"]) {
    const dialogServerId = dialog?.server_id;
    return dialogServerId ? callDomain("chat.resumeActiveJob", { dialogId, dialogServerId }) : false;
  }

  const open = useEffectEvent(async (signal: AbortSignal) => {
    if (firstQuestion) return describe();
    const glimpse = callDomain("chat.getNewestMessages", { dialogId }).then(({ isAnswering, ...newest }) => {
      dispatch({ kind: "glimpsed", payload: newest });
      return isAnswering && showAnswer(newest.dialog);
    });
    // The whole dialog tells why it cannot be read.
    const isAnswerShown = glimpse.catch(() => false);
    try {
      const opened = await read();
      if (signal.aborted) return;
      onOpened(opened);
      if (opened.resumable && !(await isAnswerShown)) await showAnswer(opened.dialog);
    } catch (error) {
      showFailure(error);
    }
  });

  const take = useEffectEvent((change: DialogChange) => {
    const about: Record<string, unknown> = change.payload;
    if ((about.dialogId ?? dialogId) !== dialogId || (about.group ?? group) !== group) return;
    if (change.kind === "token") return answer.add(change.payload.text);
    if (change.kind === "streaming-start") answer.clear();
    if (["dialogs-updated", "done", "stopped", "error"].includes(change.kind)) describe();
    if (["messages-changed", "orphan-fixed", "orphan-deleted"].includes(change.kind)) reload();
    dispatch(change);
    onChange(change);
  });

  useEffect(() => {
    const unsubscribe = onChatEvent((event) => take(event));
    const closing = new AbortController();
    open(closing.signal);
    return () => {
      closing.abort();
      unsubscribe();
      answer.clear();
    };
  }, [answer]);

  return { state, dispatch, answer, reload, renew, showFailure };
}
