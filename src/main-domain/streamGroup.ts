import { currentWindowGroup, withWindowGroup } from "../domain/services/WindowGroupContext.ts";
import { groupManager } from "./services.ts";
import { emitChatEvent } from "./sinks.ts";

/** The group whose command is starting or continuing an answer right now. */
let activeStreamGroup: string | null = null;

/** Lets a command run in the group of its window and marks the chat events that it emits with that group. */
export function withStreamGroup<Payload, Answer>(handler: (payload: Payload) => Promise<Answer>) {
  return async (payload: Payload) => {
    const group = currentWindowGroup() ?? (await groupManager.getActiveId());
    activeStreamGroup = group;
    try {
      return await withWindowGroup(group, () => handler(payload));
    } finally {
      activeStreamGroup = null;
    }
  };
}

/** Passes the events of the chat flow on to the windows. */
export function emitStreamEvent(kind: string, payload: unknown) {
  const groupMark = activeStreamGroup === null ? {} : { groupId: activeStreamGroup };
  if (kind === "dialog-renamed") return emitChatEvent("dialogs-updated", groupMark);
  const isObject = typeof payload === "object" && payload !== null;
  emitChatEvent(kind, isObject ? { ...payload, ...groupMark } : payload);
}
