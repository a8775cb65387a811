import { formatRuDateTime } from "../lib/format.ts";

type TimeText = string | null | undefined;

const DAY_MS = 24 * 60 * 60 * 1000;
const MINUTE_MS = 60 * 1000;

// People meet by the clock on their wall, so all of this is in the computer's own zone, unless it says UTC.

/** Null without a time and for a text that is none. */
export function parseConferenceTime(text: TimeText) {
  const time = new Date(text || Number.NaN);
  return Number.isNaN(time.getTime()) ? null : time;
}

/** 09:05 */
export function formatTimeOfDay(date: Date) {
  return date.toLocaleTimeString("ru-RU", { hour: "2-digit", minute: "2-digit" });
}

/** 07.03 */
function formatDayMonth(date: Date) {
  return date.toLocaleDateString("ru-RU", { day: "2-digit", month: "2-digit" });
}

/** 7 марта */
function formatDayMonthLong(date: Date) {
  return date.toLocaleDateString("ru-RU", { day: "numeric", month: "long" });
}

/** Пн */
function formatWeekdayShort(date: Date) {
  const name = date.toLocaleDateString("ru-RU", { weekday: "short" });
  return name.charAt(0).toUpperCase() + name.slice(1);
}

/** How many days the first is after the second, whatever the hour. A day may have 23 or 25 of them. */
function dayDifference(date: Date, other: Date) {
  return Math.round((midnightMs(date) - midnightMs(other)) / DAY_MS);
}

export function isSameDay(date: Date, other: Date) {
  return midnightMs(date) === midnightMs(other);
}

export function pastDayLabel(date: Date, now: Date) {
  const difference = dayDifference(date, now);
  if (difference === 0) return "Сегодня";
  return difference === -1 ? "Вчера" : formatDayMonth(date);
}

/** Within a week the name of the day says more than its date. */
export function comingDayLabel(date: Date, now: Date) {
  const difference = dayDifference(date, now);
  if (difference === 0) return "Сегодня";
  return difference > 0 && difference < 7 ? formatWeekdayShort(date) : formatDayMonth(date);
}

export function conferenceEndTime(start: Date, minutes: number | null | undefined) {
  return minutes && minutes > 0 ? new Date(start.getTime() + minutes * MINUTE_MS) : null;
}

/** 07.03.2027, 09:05; null without a time, and a text that is none as it stands. */
export function formatConferenceDateTime(text: TimeText) {
  return text ? formatRuDateTime(text) || text : null;
}

/** 7 марта; "—" without a date. */
export function formatRecordingDate(text: TimeText) {
  const time = parseConferenceTime(text);
  return time ? formatDayMonthLong(time) : "—";
}

/** 2027-03-07 06:05:00 in UTC; empty without a time. */
export function formatUtcTimestamp(text: TimeText) {
  return parseConferenceTime(text)?.toISOString().slice(0, 19).replace("T", " ") ?? "";
}

/** 1 ч 5 мин; "—" when nothing was recorded. */
export function formatRecordingDuration(seconds: number | null | undefined) {
  if (!seconds || seconds < 0) return "—";
  const minutes = Math.floor(seconds / 60);
  return minutes < 60 ? `${minutes} мин` : `${Math.floor(minutes / 60)} ч ${minutes % 60} мин`;
}

/** 2027-03-07T09:05, as a field for date and time has it; empty without a time. */
export function toDateTimeLocalValue(text: TimeText) {
  const time = parseConferenceTime(text);
  if (!time) return "";
  const localMs = time.getTime() - time.getTimezoneOffset() * MINUTE_MS;
  return new Date(localMs).toISOString().slice(0, 16);
}

function midnightMs(date: Date) {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();
}
