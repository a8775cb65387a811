import type { ListEvent } from "../domain/utils/bridgeEvents.ts";
import { isUnreached } from "../domain/utils/serviceErrors.ts";
import { emitChatEvent, syncSoon } from "./sinks.ts";

/**
 * Sends in the background what was changed here. Never fails: what does has been logged, and waits for the next sync. The
 * event tells the windows to read the list again, where one that the server refuses to delete is back.
 */
export async function backgroundPush(kind: ListEvent, push: () => Promise<unknown>) {
  await push().catch(noteUnsent);
  emitChatEvent(kind, {});
}

/** For a change that stays here: once there is a connection, it shouldn't wait for the interval of the sync. */
export function noteUnsent(error: unknown) {
  if (isUnreached(error)) syncSoon();
}
