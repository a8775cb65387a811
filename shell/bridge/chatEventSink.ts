import { diagFileLog } from "../../src/domain/services/diagFileLog.ts";
import { currentWindowGroup } from "../../src/domain/services/groups/WindowGroupContext.ts";
import type { EventSink } from "../../src/main-domain/sinks.ts";
import type { DesktopShell } from "../desktop/DesktopShell.ts";
import type { WindowRegistry } from "../windows/WindowRegistry.ts";
import { CHANNELS } from "./channels.ts";

/** Start and end of an answer. Its text comes in hundreds of events, which would only fill the log. */
const LOGGED_KINDS = ["streaming-start", "done", "error", "stopped", "paused"];

/**
 * Tells the windows what happened in the domain layer. Row ids repeat in every group, so an event that comes out
 * of one group's work goes only to windows of that group; a window that has not said yet what it shows gets all.
 */
export function createChatEventSink(shell: DesktopShell, windows: WindowRegistry): EventSink {
  return (kind, payload) => {
    if (LOGGED_KINDS.includes(kind)) diagFileLog("chat", `${kind} ${brief(payload)}`);
    const group = currentWindowGroup();
    for (const window of shell.windows()) {
      const shown = windows.groupOf(window.pageId);
      if (!group || !shown || group === shown) window.send(CHANNELS.chatEvent, { kind, payload });
    }
  };
}

/** What the log needs to know of an answer: its size, never its text. */
function brief(payload: unknown) {
  if (!isRecord(payload)) return String(payload ?? "");
  const { dialogId, partialText, message } = payload;
  const { role, content } = isRecord(message) ? message : {};
  return JSON.stringify({
    dialogId: dialogId ?? undefined,
    partialLen: lengthOf(partialText),
    msgRole: role ?? undefined,
    msgLen: lengthOf(content),
    message: typeof message === "string" ? message.slice(0, 200) : undefined,
  });
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null;

const lengthOf = (text: unknown) => (typeof text === "string" ? text.length : undefined);
