import { failureText, NO_CONNECTION } from "../domain/utils/humanizeError.ts";
import { statusOf } from "../domain/utils/serviceErrors.ts";

/** After a server proved unreachable, background refreshes leave it alone for this long. */
const OFFLINE_COOLDOWN_MS = 60_000;

/** On the clock that nobody can set back. */
let offlineCooldownUntil = 0;

export function isOfflineCooldown() {
  return performance.now() < offlineCooldownUntil;
}

/** Opens or renews the cooldown unless the server did answer or the call was stopped; tells whether it did. */
export function noteOfflineFailure(error?: unknown) {
  if (!isLostServer(error)) return false;
  offlineCooldownUntil = performance.now() + OFFLINE_COOLDOWN_MS;
  return true;
}

/** A server that has answered need not be left alone. */
export function endOfflineCooldown() {
  offlineCooldownUntil = 0;
}

/** For the event after a refresh: how it has failed. */
export function refreshFailure(error: unknown) {
  return { offline: noteOfflineFailure(error), failure: failureText(error) };
}

/** The same for one that was left out during the cooldown. */
export const REFRESH_LEFT_OUT = { offline: true, failure: NO_CONNECTION };

/** Whether a call has failed for want of an answer. */
function isLostServer(error: unknown) {
  if (typeof error !== "object" || error === null) return true;
  const { name } = error as { name?: unknown };
  return name !== "AuthError" && name !== "AbortError" && statusOf(error) === undefined;
}
