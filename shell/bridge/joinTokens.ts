import type { BridgeEvent, ChatEvents } from "../../src/domain/utils/bridgeEvents.ts";

type Deliver = (event: BridgeEvent<ChatEvents>, group: string | null) => void;
type Words = { payload: ChatEvents["token"]; group: string | null };

const FRAME_MS = 16;

/**
 * The words of an answer can come faster than a window draws them, and each event costs every window some work. So those
 * of one frame travel together, and before whatever came after them.
 */
export function joinTokens(deliver: Deliver): Deliver {
  let waiting: Words | null = null;
  let frame: NodeJS.Timeout | undefined;

  function deliverWords() {
    const words = waiting;
    waiting = null;
    if (words) deliver({ kind: "token", payload: words.payload }, words.group);
    return words !== null;
  }

  function beginFrame() {
    frame = deliverWords() ? setTimeout(beginFrame, FRAME_MS) : undefined;
  }

  return (event, group) => {
    if (event.kind !== "token") {
      deliverWords();
      return deliver(event, group);
    }
    const { payload } = event;
    const isSameAnswer = waiting?.group === group && waiting.payload.dialogId === payload.dialogId;
    if (!isSameAnswer) deliverWords();
    waiting = { payload: { ...payload, text: (waiting?.payload.text ?? "") + payload.text }, group };
    if (!frame) beginFrame();
  };
}
