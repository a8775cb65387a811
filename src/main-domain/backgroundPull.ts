import type { ListEvent } from "../domain/utils/bridgeEvents.ts";
import { failureText } from "../domain/utils/humanizeError.ts";
import { isServiceError, isSignInRefused } from "../domain/utils/serviceErrors.ts";
import { backgroundPush } from "./backgroundPush.ts";
import {
  endOfflineCooldown,
  isOfflineCooldown,
  noteOfflineFailure,
  offlineFailure,
} from "./offlineCooldown.ts";
import { emitChatEvent } from "./sinks.ts";

type Options = {
  /** For the user a server is asked again that was not reached a moment ago. */
  byUser?: boolean | undefined;
  /** Sends what waits here. Whoever asks for the list wants to see that gone, too. */
  push?: () => Promise<unknown>;
  onLeftOut?: () => void;
  onFailure?: (error: unknown) => void;
};

/**
 * Brings a list up to date behind the answer that this computer has just given. Never fails: the event tells the windows
 * to read the list again, and how it went.
 */
export async function backgroundPull(
  kind: ListEvent,
  pull: () => Promise<{ pulled?: number; changed?: boolean }>,
  { byUser = false, push, onLeftOut, onFailure }: Options = {},
) {
  if (isOfflineCooldown() && !byUser) {
    onLeftOut?.();
    return emitChatEvent(kind, { offline: true, failure: offlineFailure() });
  }
  try {
    const { changed } = await pull();
    endOfflineCooldown();
    emitChatEvent(kind, { offline: false, ...(changed !== undefined && { changed }) });
    if (byUser && push) void backgroundPush(kind, push);
  } catch (error) {
    const isLocal = !isServiceError(error) || isSignInRefused(error);
    const offline = noteOfflineFailure(error);
    emitChatEvent(kind, { offline, failure: failureText(error), ...(isLocal && { isLocal }) });
    onFailure?.(error);
  }
}
