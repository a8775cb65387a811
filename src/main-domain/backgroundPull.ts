import { currentWindowGroup } from "../domain/services/groups/WindowGroupContext.ts";
import type { PushOptions } from "../domain/services/sync/groupRuns.ts";
import type { ListEvent } from "../domain/utils/bridgeEvents.ts";
import { failureText } from "../domain/utils/humanizeError.ts";
import { isMinuteOld } from "../domain/utils/isMinuteOld.ts";
import { isServiceError, isSignInRefused } from "../domain/utils/serviceErrors.ts";
import { backgroundPush } from "./backgroundPush.ts";
import {
  endOfflineCooldown,
  isOfflineCooldown,
  noteOfflineFailure,
  offlineFailure,
} from "./offlineCooldown.ts";
import { emitChatEvent } from "./sinks.ts";

/** What a command that lists rows is told about the server. */
export type RefreshRequest = {
  /** Asks it in the background; an event of the list follows. */
  refresh?: boolean;
  /** Also while the server is left alone because it was not reached a moment ago. */
  userRefresh?: boolean;
  /** Not when it was asked within the last minute, for whichever window. */
  ifOld?: boolean;
};

type Options = Pick<RefreshRequest, "userRefresh" | "ifOld"> & {
  /** Tells apart lists of one kind that the server narrows. */
  query?: object;
  /** Sends what waits here: a user who asks for the list wants to see that gone, too. Only for pulls of the whole list. */
  push?: (options: PushOptions) => Promise<unknown>;
  onLeftOut?: () => void;
  onFailure?: (error: unknown) => void;
};

/** When the server was last asked for each list, unless that has failed. */
const askedAt = new Map<string, number>();
const listKey = (kind: ListEvent, query: object = {}) => JSON.stringify([currentWindowGroup(), kind, query]);

/** For a list that has come with a sync. */
export const noteListRead = (kind: ListEvent) => void askedAt.set(listKey(kind), Date.now());

/**
 * Brings a list up to date behind the answer that this computer has just given. Never fails: the event tells the windows
 * to read the list again, and how it went.
 */
export async function backgroundPull(
  kind: ListEvent,
  pull: () => Promise<{ pulled?: number; changed?: boolean }>,
  { userRefresh = false, ifOld = false, query, push, onLeftOut, onFailure }: Options = {},
) {
  const list = listKey(kind, query);
  if (ifOld && !isMinuteOld(askedAt.get(list))) return;
  if (isOfflineCooldown() && !userRefresh) {
    onLeftOut?.();
    return emitChatEvent(kind, { offline: true, failure: offlineFailure() });
  }
  askedAt.set(list, Date.now());
  try {
    const { changed } = await pull();
    endOfflineCooldown();
    emitChatEvent(kind, { offline: false, ...(changed !== undefined && { changed }) });
    if (userRefresh && push) void backgroundPush(kind, () => push({ isListed: true }));
  } catch (error) {
    askedAt.delete(list);
    const isLocal = !isServiceError(error) || isSignInRefused(error);
    const offline = noteOfflineFailure(error);
    emitChatEvent(kind, { offline, failure: failureText(error), ...(isLocal && { isLocal }) });
    onFailure?.(error);
  }
}
