import { currentGroupWork, type GroupWork } from "../domain/services/groups/WindowGroupContext.ts";
import { failureText } from "../domain/utils/humanizeError.ts";
import { NetworkError } from "../domain/utils/serviceErrors.ts";

/** After a server proved unreachable, background refreshes of its group leave it alone for this long. */
const OFFLINE_COOLDOWN_MS = 60_000;

type Cooldown = {
  /** On the clock that nobody can set back. */
  until: number;
  failure: string;
};

/** Other groups may have other servers. */
let cooldowns = new WeakMap<GroupWork, Cooldown>();

export function isOfflineCooldown() {
  return performance.now() < (cooldownOfCall()?.until ?? 0);
}

/** Why the server is left alone, in words for the user. It need not be the line: a wifi can want a sign-in first. */
export const offlineFailure = () => cooldownOfCall()?.failure ?? "";

/** Opens or renews the cooldown when a call has failed for want of an answer; tells whether it did. */
export function noteOfflineFailure(error: unknown) {
  if (!(error instanceof NetworkError)) return false;
  const work = currentGroupWork();
  const until = performance.now() + OFFLINE_COOLDOWN_MS;
  if (work) cooldowns.set(work, { until, failure: failureText(error) });
  return true;
}

/** A server that has answered need not be left alone. */
export function endOfflineCooldown() {
  const work = currentGroupWork();
  if (work) cooldowns.delete(work);
}

/** For a window that was loaded anew and has not told its group yet. */
export function endAllOfflineCooldowns() {
  cooldowns = new WeakMap();
}

function cooldownOfCall() {
  const work = currentGroupWork();
  return work ? cooldowns.get(work) : undefined;
}
