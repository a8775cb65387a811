/*
 * Checks the date helpers where zones and rounding matter: a clock change, a UTC time that falls
 * on the next local day, and durations cut to whole minutes.
 */
import { afterEach, expect, test, vi } from "vitest";
import {
  comingDayLabel,
  formatConferenceDateTime,
  formatRecordingDuration,
  toDateTimeLocalValue,
} from "./conferenceTimes.ts";

// Without this the stubbed zone would leak into later tests.
afterEach(() => void vi.unstubAllEnvs());

test("a day of 23 hours is a day like any other", () => {
  vi.stubEnv("TZ", "Europe/Berlin");
  // The clocks go forward on the 28th.
  expect(comingDayLabel(new Date(2027, 2, 29), new Date(2027, 2, 28))).toBe("Пн");
  // Seven days less an hour is about 6.96 days; rounded to 7, it falls outside the weekday range.
  expect(comingDayLabel(new Date(2027, 3, 4), new Date(2027, 2, 28))).toBe("04.04");
});

test("a field for a time shows it by the clock on the wall", () => {
  vi.stubEnv("TZ", "Asia/Vladivostok");
  const text = "2027-03-07T20:05:00Z";
  expect(toDateTimeLocalValue(text)).toBe("2027-03-08T06:05");
  // A date and time without a zone is parsed as local, so the field's value leads back to the same
  // instant.
  expect(new Date(toDateTimeLocalValue(text))).toEqual(new Date(text));
  expect(formatConferenceDateTime(text)).toBe("08.03.2027, 06:05");
});

// Seconds are cut off, not rounded: 7799 is 129 full minutes, or 2 h 9.
test.each([
  [null, "—"],
  [0, "—"],
  [59, "0 мин"],
  [3600, "1 ч 0 мин"],
  [7799, "2 ч 9 мин"],
])("%s seconds are %s", (seconds, text) => {
  expect(formatRecordingDuration(seconds)).toBe(text);
});
