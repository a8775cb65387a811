import { NetworkError } from "../domain/utils/serviceErrors.ts";

/** After a server proved unreachable, background refreshes leave it alone for this long. */
const OFFLINE_COOLDOWN_MS = 60_000;

/** On the clock that nobody can set back. */
let offlineCooldownUntil = 0;

export function isOfflineCooldown() {
  return performance.now() < offlineCooldownUntil;
}

/** Opens or renews the cooldown when a call has failed for want of an answer; tells whether it did. */
export function noteOfflineFailure(error: unknown) {
  if (!(error instanceof NetworkError)) return false;
  offlineCooldownUntil = performance.now() + OFFLINE_COOLDOWN_MS;
  return true;
}

/** A server that has answered need not be left alone. */
export function endOfflineCooldown() {
  offlineCooldownUntil = 0;
}
