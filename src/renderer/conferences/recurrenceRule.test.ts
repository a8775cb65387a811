/*
 * Sends each rule through parsing and rebuilding, and checks its two descriptions. The table shows
 * what a round trip normalises, what it drops and which rules it keeps as they came.
 */
import { expect, test } from "vitest";
import {
  buildRecurrenceRule,
  describeRecurrenceRule,
  parseRecurrenceRule,
  recurrenceAdverb,
} from "./recurrenceRule.ts";

// Rebuilding sorts the weekdays and removes repeats, while the description keeps both as written.
// «1TU» is no plain weekday, so that rule becomes weekly without days.
test.each([
  { rule: null, text: "", adverb: "", rebuilt: null },
  { rule: "freq=weekly; byday = we,mo", text: "Каждую неделю: Ср, Пн", rebuilt: "FREQ=WEEKLY;BYDAY=MO,WE" },
  { rule: "FREQ=WEEKLY;BYDAY=MO,MO", text: "Каждую неделю: Пн, Пн", rebuilt: "FREQ=WEEKLY;BYDAY=MO" },
  { rule: "FREQ=WEEKLY;BYDAY=1TU", text: "Каждую неделю", adverb: "еженедельно", rebuilt: "FREQ=WEEKLY" },
  { rule: "FREQ=DAILY;BYDAY=MO", text: "Каждый день", adverb: "ежедневно", rebuilt: "FREQ=DAILY" },
  { rule: "FREQ=MONTHLY", text: "Каждый месяц", adverb: "ежемесячно", rebuilt: "FREQ=MONTHLY" },
  { rule: " Freq=Weekly;Interval=2", text: " Freq=Weekly;Interval=2", rebuilt: "Freq=Weekly;Interval=2" },
  { rule: "BYDAY=MO", text: "BYDAY=MO", rebuilt: "BYDAY=MO" },
  { rule: "FREQ=YEARLY", text: "FREQ=YEARLY", rebuilt: "FREQ=YEARLY" },
])("$rule is «$text», and stored as $rebuilt", ({ rule, text, adverb = "", rebuilt }) => {
  // `raw` is set for custom rules alone, so the others need the default.
  const { mode, byDay, raw = "" } = parseRecurrenceRule(rule);
  expect(buildRecurrenceRule(mode, byDay, raw)).toBe(rebuilt);
  expect(describeRecurrenceRule(rule)).toBe(text);
  expect(recurrenceAdverb(rule)).toBe(adverb);
});
