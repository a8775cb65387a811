/*
 * Runs one table of conferences through both schedule formatters, against a fixed moment, so the
 * list labels and the page line are checked side by side. The cases sit on the borders: an end
 * past midnight, six and seven days ahead, yesterday, an unreadable start and a permanent room.
 */
import { expect, test } from "vitest";
import { conferenceWhenLabels, conferenceWhenLine } from "./conferenceLabels.ts";

/**
 * Months count from 0, so this is 10 March 2027, 09:30 local time.
 */
const WEDNESDAY = new Date(2027, 2, 10, 9, 30);

/**
 * Built from local parts and stored as UTC, so the expected hours hold in whichever zone the test
 * runs.
 */
const at = (day: number, hours: number, minutes = 0) => new Date(2027, 2, day, hours, minutes).toISOString();

// From the 10th, the 16th is 6 days ahead and gets a weekday; the 17th is 7 ahead and gets a date.
test.each([
  {
    conference: { scheduled_at: at(10, 10), duration_minutes: 90 },
    labels: ["Сегодня, 10:00–11:30", "разовая"],
    line: "Сегодня · 10:00–11:30",
  },
  {
    conference: { scheduled_at: at(10, 23), duration_minutes: 90, recurrence_rule: "FREQ=DAILY" },
    labels: ["Сегодня, 23:00", "Каждый день"],
    line: "Сегодня, ежедневно · 23:00",
  },
  {
    conference: { scheduled_at: at(16, 0, 5), recurrence_rule: "FREQ=WEEKLY;BYDAY=MO,WE" },
    labels: ["Вт, 00:05", "Каждую неделю: Пн, Ср"],
    line: "Вт · 00:05",
  },
  {
    conference: { scheduled_at: at(17, 9), duration_minutes: 0 },
    labels: ["17.03, 09:00", "разовая"],
    line: "17.03 · 09:00",
  },
  {
    conference: { scheduled_at: at(9, 23, 59), status: "ended" },
    labels: ["Вчера, 23:59", "завершена"],
    line: "Вчера · 23:59",
  },
  {
    conference: { scheduled_at: at(9, 8) },
    labels: ["09.03, 08:00", "разовая"],
    line: "09.03 · 08:00",
  },
  {
    conference: { scheduled_at: at(8, 8), status: "live" },
    labels: ["Идёт сейчас", "разовая"],
    line: "08.03 · 08:00",
  },
  { conference: { scheduled_at: "скоро" }, labels: ["По расписанию", ""], line: null },
  {
    conference: { conference_type: "persistent" as const, status: "live" },
    labels: ["Постоянная", "круглосуточно"],
    line: "Постоянная · вход круглосуточно",
  },
])("$labels.0, $labels.1", ({ conference, labels, line }) => {
  // The case is spread last, so it overrides these defaults.
  const whole = {
    conference_type: "scheduled" as const,
    status: "upcoming",
    scheduled_at: null,
    duration_minutes: null,
    recurrence_rule: null,
    ...conference,
  };
  const { t1, t2 } = conferenceWhenLabels(whole, WEDNESDAY);
  expect([t1, t2]).toEqual(labels);
  expect(conferenceWhenLine(whole, WEDNESDAY)).toBe(line);
});
