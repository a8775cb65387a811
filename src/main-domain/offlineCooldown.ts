import { statusOf } from "../domain/utils/serviceErrors.ts";

/** After a server proved unreachable, background refreshes leave it alone for this long. */
export const OFFLINE_COOLDOWN_MS = 60_000;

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

/** Whether a call has failed for want of an answer. */
export function isLostServer(error: unknown) {
  if (typeof error !== "object" || error === null) return true;
  const { name } = error as { name?: unknown };
  return name !== "AuthError" && name !== "AbortError" && statusOf(error) === undefined;
}
