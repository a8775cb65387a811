/*
 * Fixes the exact text of dates and sizes, including the edges where a unit, a day or a year
 * changes.
 */
import { expect, test } from "vitest";
import {
  formatBackupDate,
  formatBackupSize,
  formatChatTimeFull,
  formatChatTimeShort,
  formatFileSize,
  formatMegabytes,
  formatRuDate,
  formatUtc3DateTime,
  formatUtc3Seconds,
  formatUtc3Short,
} from "./format.ts";

test("shows a time of the service three hours ahead of UTC, over the end of a year", () => {
  expect(formatUtc3DateTime("2026-12-31T22:30:00Z")).toBe("2027-01-01 01:30");
  expect(formatUtc3Short("2026-12-31T22:30:00Z")).toBe("01.01 01:30");
  expect(formatUtc3Seconds("2026-12-31T22:30:07Z")).toBe("2027-01-01 01:30:07");
  expect(formatChatTimeShort("2026-12-31T22:30:07Z")).toBe("1 янв, 01:30");
  expect(formatChatTimeFull("2026-12-31T22:30:07Z")).toBe("01.01.2027, 01:30");
});

// "вчера" gets as far as `Date` and fails there; the others are falsy and count as no date, so 0
// does not mean 1970.
test.each(["", null, 0, "вчера"])("%j is no date", (value) => {
  expect(formatUtc3DateTime(value)).toBe("");
  expect(formatUtc3Short(value)).toBe("—");
  expect(formatUtc3Seconds(value)).toBe("—");
  expect(formatBackupDate(value)).toBe("дата неизвестна");
  expect(formatRuDate(value)).toBe("");
});

test("writes a local date in the Russian form", () => {
  // Months count from 0, so 2 is March. The date is built in local time, so the expected text
  // holds in any zone.
  const evening = new Date(2026, 2, 4, 19, 5);
  expect(formatBackupDate(evening)).toBe("04.03.2026, 19:05");
  expect(formatRuDate(evening)).toBe("04.03.2026");
});

test.each([
  [0, "", "1 МБ"],
  [100, "1 КБ", "1 МБ"],
  [1024 ** 2 - 1, "1024 КБ", "1 МБ"],
  [1.5 * 1024 ** 2, "1.5 МБ", "2 МБ"],
  [2_600_000, "2.5 МБ", "3 МБ"],
])("%d bytes are %j in the list of backups and %j elsewhere", (bytes, backup, plain) => {
  expect(formatBackupSize(bytes)).toBe(backup);
  expect(formatMegabytes(bytes)).toBe(plain);
});

// One decimal is kept below 10 only, and ГБ is the largest unit, hence 2048 ГБ.
test.each([
  [null, ""],
  [0, ""],
  [5, "5.0 Б"],
  [1023, "1023 Б"],
  [1024, "1.0 КБ"],
  [10 * 1024, "10 КБ"],
  [1.5 * 1024 ** 2, "1.5 МБ"],
  [2048 * 1024 ** 3, "2048 ГБ"],
])("a document of %d bytes has %j", (bytes, text) => {
  expect(formatFileSize(bytes)).toBe(text);
});
