/*
 * Drives the cooldown with fake timers inside the "sales" window group, from the failures that
 * must not open it to its expiry and its end with the group's work. The steps of the one test
 * build on each other, since each looks at the cooldown that the steps before have left.
 */
import { expect, test, vi } from "vitest";
import { endGroupWork, withWindowGroup } from "../domain/services/groups/WindowGroupContext.ts";
import { AuthError, NetworkError, ServerError } from "../domain/utils/serviceErrors.ts";
import { isOfflineCooldown, noteOfflineFailure, offlineFailure } from "./offlineCooldown.ts";

test("only a server that did not answer is left alone for a minute, and only in its group", () => {
  vi.useFakeTimers();
  const inSales = <Result>(run: () => Result) => withWindowGroup("sales", run);
  const note = (error: unknown) => inSales(() => noteOfflineFailure(error));
  const stopped = new DOMException("stopped", "AbortError");
  const unwritable = new Error("attempt to write a readonly database");
  for (const other of [new AuthError("no"), new ServerError("busy", { status: 503 }), stopped, unwritable]) {
    expect(note(other)).toBe(false);
  }
  expect(inSales(isOfflineCooldown)).toBe(false);

  expect(note(new NetworkError("gone"))).toBe(true);
  // The second failure comes at 50 s and renews the minute, so the cooldown now ends at 110 s. At
  // 109.999 s it still holds, and one more millisecond ends it because the comparison is strict.
  vi.advanceTimersByTime(50_000);
  const refused = "Network error: certificate refused (CERT_HAS_EXPIRED)";
  expect(note(new NetworkError(refused))).toBe(true);
  expect(inSales(offlineFailure)).toContain("страницу входа в Wi-Fi");
  expect(withWindowGroup("logistika", isOfflineCooldown)).toBe(false);
  vi.advanceTimersByTime(59_999);
  expect(inSales(isOfflineCooldown)).toBe(true);
  vi.advanceTimersByTime(1);
  expect(inSales(isOfflineCooldown)).toBe(false);

  note(new NetworkError("gone"));
  // Its next user has just signed in there.
  endGroupWork("sales");
  expect(inSales(isOfflineCooldown)).toBe(false);
  vi.useRealTimers();
});
