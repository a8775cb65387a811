/*
 * Checks how readDate completes and normalises a typed date, with a fixed present moment and the
 * value the field held before. The first table covers spellings and refusals, the second the
 * choice of a year, the last test a field without a time.
 */
import { expect, test } from "vitest";
import { readDate } from "./readDate.ts";

/**
 * Months count from 0 here, so this is 2 January.
 */
const NOW = new Date(2027, 0, 2, 15, 30);
const STORED = "2027-10-05T10:00";

// A missing time comes from the stored value; without one the answer asks for it. A missing year
// is the next that fits: 2.1 is today and stays in 2027, 1 January is over and moves to 2028, and
// 29.02 needs the leap year 2028. "10.30" is read as day 10 of month 30, not as a time.
test.each([
  // What people write, whole.
  ["05.01.2027 10:00", "", "2027-01-05T10:00"],
  ["5.1.27 10.00", "", "2027-01-05T10:00"],
  ["5/1/2027", STORED, "2027-01-05T10:00"],
  ["5 января 2027 в 10:00", "", "2027-01-05T10:00"],
  ["«05» мая 2027 г., 9:05", "", "2027-05-05T09:05"],
  ["2027-01-05T10:00", "", "2027-01-05T10:00"],
  ["05012027 1000", "", "2027-01-05T10:00"],
  ["05012027 9:30", "", "2027-01-05T09:30"],
  ["0501270930", "", "2027-01-05T09:30"],
  ["\u200e05.\u200e01.\u200e2027\u00a0\u202f10:00.\n", "", "2027-01-05T10:00"],
  // A part of it.
  ["5.1 10:00", STORED, "2027-01-05T10:00"],
  ["12.10", STORED, "2027-10-12T10:00"],
  ["1 янв.", STORED, "2028-01-01T10:00"],
  ["2.1", STORED, "2027-01-02T10:00"],
  ["2.1", "2029-10-05T10:00", "2029-01-02T10:00"],
  ["29.02", STORED, "2028-02-29T10:00"],
  ["12:10", STORED, "2027-10-05T12:10"],
  ["", STORED, ""],
  // What might mean something else, or doesn't exist.
  ["12:10", "", "Напишите так: 31.12.2027 10:00"],
  ["5.1 10", STORED, "Напишите так: 31.12.2027 10:00"],
  ["5.1 2030", STORED, "Напишите так: 31.12.2027 10:00"],
  ["1030", STORED, "Напишите так: 31.12.2027 10:00"],
  ["5.1.202", STORED, "Напишите так: 31.12.2027 10:00"],
  ["2027-01-05T10:00Z", STORED, "Напишите так: 31.12.2027 10:00"],
  ["5.1", "", "Добавьте время: 05.01.2027 10:00"],
  ["31.02.", STORED, "Такого дня нет"],
  ["29.2.27", STORED, "Такого дня нет"],
  ["10.30", STORED, "Такого дня нет"],
  ["24:30", STORED, "Такого времени нет"],
])("%j over %j is %j", (text, stored, expected) => {
  const read = readDate(text, { withTime: true, stored, now: NOW });
  // One column of the table holds both outcomes, the value or the message.
  expect("error" in read ? read.error : read.value).toBe(expected);
});

// The year normally follows from today, even when the stored day lies in the next one. The last
// two rows mark the border: a stored day exactly one year ahead still leaves 28.12 in 2027, one
// day more and its own year 2028 is taken.
test.each([
  { today: "2026-12-20", stored: "2027-01-12", text: "28.12", expected: "2026-12-28" },
  { today: "2026-12-20", stored: "2027-01-12", text: "14.1", expected: "2027-01-14" },
  { today: "2027-01-02", stored: "2026-12-28", text: "12.1", expected: "2027-01-12" },
  { today: "2027-01-02", stored: "2027-01-12", text: "1.1", expected: "2028-01-01" },
  { today: "2027-07-01", stored: "2028-07-01", text: "28.12", expected: "2027-12-28" },
  { today: "2027-07-01", stored: "2028-07-02", text: "28.12", expected: "2028-12-28" },
])("on $today $text over $stored is $expected", ({ today, stored, text, expected }) => {
  // Without a zone the time is local. So late in the evening, a date taken in UTC would already be
  // the next day in zones west of Greenwich.
  const now = new Date(`${today}T23:30`);
  expect(readDate(text, { withTime: false, stored, now })).toEqual({ value: expected });
});

test("a field for a day drops no time that was written", () => {
  const options = { withTime: false, stored: "", now: NOW };
  expect(readDate("31.12", options)).toEqual({ value: "2027-12-31" });
  // The hint shows a day alone, as this field takes no time.
  expect(readDate("31.12 10:00", options)).toEqual({ error: "Напишите так: 31.12.2027" });
});
