import { failureText } from "../domain/utils/humanizeError.ts";
import { NetworkError } from "../domain/utils/serviceErrors.ts";

/** After a server proved unreachable, background refreshes leave it alone for this long. */
const OFFLINE_COOLDOWN_MS = 60_000;

/** On the clock that nobody can set back. */
let offlineCooldownUntil = 0;
let failure = "";

export function isOfflineCooldown() {
  return performance.now() < offlineCooldownUntil;
}

/** Why the server is left alone, in words for the user. It need not be the line: a wifi can want a sign-in first. */
export const offlineFailure = () => failure;

/** Opens or renews the cooldown when a call has failed for want of an answer; tells whether it did. */
export function noteOfflineFailure(error: unknown) {
  if (!(error instanceof NetworkError)) return false;
  offlineCooldownUntil = performance.now() + OFFLINE_COOLDOWN_MS;
  failure = failureText(error);
  return true;
}

/** A server that has answered need not be left alone. */
export function endOfflineCooldown() {
  offlineCooldownUntil = 0;
}
