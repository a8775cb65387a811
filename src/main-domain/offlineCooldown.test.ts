import { expect, test, vi } from "vitest";
import { AuthError, NetworkError, ServerError } from "../domain/utils/serviceErrors.ts";
import { isOfflineCooldown, noteOfflineFailure, offlineFailure } from "./offlineCooldown.ts";

test("only a server that did not answer is left alone for a minute", () => {
  vi.useFakeTimers();
  const stopped = new DOMException("stopped", "AbortError");
  const unwritable = new Error("attempt to write a readonly database");
  for (const other of [new AuthError("no"), new ServerError("busy", { status: 503 }), stopped, unwritable]) {
    expect(noteOfflineFailure(other)).toBe(false);
  }
  expect(isOfflineCooldown()).toBe(false);

  expect(noteOfflineFailure(new NetworkError("gone"))).toBe(true);
  vi.advanceTimersByTime(50_000);
  const refused = "Network error: certificate refused (CERT_HAS_EXPIRED)";
  expect(noteOfflineFailure(new NetworkError(refused))).toBe(true);
  expect(offlineFailure()).toContain("страницу входа в Wi-Fi");
  vi.advanceTimersByTime(59_999);
  expect(isOfflineCooldown()).toBe(true);
  vi.advanceTimersByTime(1);
  expect(isOfflineCooldown()).toBe(false);
  vi.useRealTimers();
});
