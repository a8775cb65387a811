/*
 * Pins the age limit of a session cookie against a clock fixed at NOW.
 */
import { afterEach, expect, test, vi } from "vitest";
import { isCookieFresh } from "./sessionCookie.ts";

/**
 * Months count from zero, so 2 is March.
 */
const NOW = Date.UTC(2026, 2, 14, 9);

// Without this the faked clock would outlast its test.
afterEach(() => void vi.useRealTimers());

// The limit itself is excluded: one minute less is fresh, exactly 23 hours isn't.
test.each([
  { age: "22:59", cookie: "session=1", obtainedAt: "2026-03-13T10:01:00.000Z", expected: true },
  { age: "23:00", cookie: "session=1", obtainedAt: "2026-03-13T10:00:00.000Z", expected: false },
  { age: "unreadable", cookie: "session=1", obtainedAt: "yesterday", expected: false },
  { age: "0:00", cookie: "", obtainedAt: "2026-03-14T09:00:00.000Z", expected: false },
])("the cookie $cookie of age $age is fresh: $expected", ({ cookie, obtainedAt, expected }) => {
  vi.useFakeTimers({ now: NOW });
  expect(isCookieFresh(cookie, obtainedAt)).toBe(expected);
});
