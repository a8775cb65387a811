import { diagFileLog } from "../../src/domain/services/diagFileLog.ts";
import { currentWindowGroup } from "../../src/domain/services/groups/WindowGroupContext.ts";
import type { BridgeEvent, ChatEvents, EventSink } from "../../src/domain/utils/bridgeEvents.ts";
import type { DesktopShell } from "../desktop/DesktopShell.ts";
import type { WindowRegistry } from "../windows/WindowRegistry.ts";
import { CHANNELS } from "./channels.ts";
import { joinTokens } from "./joinTokens.ts";

/** Start and end of an answer. Its text comes in hundreds of events, which would only fill the log. */
const LOGGED_KINDS = ["streaming-start", "done", "error", "stopped", "paused"] as const;

type ChatEvent = BridgeEvent<ChatEvents>;
type LoggedEvent = Extract<ChatEvent, { kind: (typeof LOGGED_KINDS)[number] }>;

/**
 * Tells the windows what happened in the domain layer. Row ids repeat in every group, so an event that comes out
 * of one group's work goes only to windows of that group; a window that has not said yet what it shows gets all.
 */
export function createChatEventSink(shell: DesktopShell, windows: WindowRegistry): EventSink<ChatEvents> {
  const send = joinTokens((event, group) => {
    for (const window of shell.windows()) {
      const shown = windows.groupOf(window.page.id);
      if (!group || !shown || group === shown) window.page.send(CHANNELS.chatEvent, event);
    }
  });
  return (event) => {
    if (isLogged(event)) diagFileLog("chat", `${event.kind} ${brief(event.payload)}`);
    send(event, currentWindowGroup());
  };
}

const isLogged = (event: ChatEvent): event is LoggedEvent => LOGGED_KINDS.some((kind) => kind === event.kind);

type AnswerNews = {
  dialogId?: number | undefined;
  partialText?: string;
  message?: string | { role: string; content: string };
};

/** What the log needs to know of an answer: its size, never its text. */
function brief({ dialogId, partialText, message }: AnswerNews) {
  const answer = typeof message === "object" ? message : undefined;
  return JSON.stringify({
    dialogId,
    partialLen: partialText?.length,
    msgRole: answer?.role,
    msgLen: answer?.content.length,
    message: typeof message === "string" ? message.slice(0, 200) : undefined,
  });
}
