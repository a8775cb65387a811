import {
  endOfflineCooldown,
  isOfflineCooldown,
  REFRESH_LEFT_OUT,
  refreshFailure,
} from "./offlineCooldown.ts";
import { emitChatEvent } from "./sinks.ts";

type ListEvent = "tags-updated" | "articles-updated" | "conferences-updated";

/**
 * Brings a list up to date behind the answer that this computer has just given. The event tells the windows to read it
 * again; with `alwaysEvent` it also comes when nothing was pulled, and tells why. For the user a server is asked again
 * that was not reached a moment ago.
 */
export async function backgroundPull(
  pull: () => Promise<{ pulled: number }>,
  kind: ListEvent,
  { alwaysEvent = false, byUser = false } = {},
) {
  if (isOfflineCooldown() && !byUser) return emitChatEvent(kind, REFRESH_LEFT_OUT);
  try {
    const { pulled } = await pull();
    endOfflineCooldown();
    if (alwaysEvent || pulled > 0) emitChatEvent(kind, { offline: false });
  } catch (error) {
    // The pull has logged it.
    const failure = refreshFailure(error);
    if (alwaysEvent) emitChatEvent(kind, failure);
  }
}
