/*
 * Writes times of the chat for people, in UTC+3 whatever the zone of the computer.
 */
import { toUtc3Parts } from "../lib/format.ts";

/**
 * In the form that follows the number of a day, hence "мая".
 */
const MONTHS = ["янв", "фев", "мар", "апр", "мая", "июн", "июл", "авг", "сен", "окт", "ноя", "дек"];

/** 5 янв, 09:07 in UTC+3; empty without a date. */
export function formatChatTimeShort(time: string | null | undefined) {
  const parts = time ? toUtc3Parts(time) : null;
  // Months count from 1 and the array from 0: month 1 takes "янв".
  return parts ? `${parts.day} ${MONTHS[parts.month - 1]}, ${two(parts.hours)}:${two(parts.minutes)}` : "";
}

/** 05.01.2027, 09:07 in UTC+3; empty without a date. */
export function formatChatTimeFull(time: string | null | undefined) {
  const parts = time ? toUtc3Parts(time) : null;
  if (!parts) return "";
  const { day, month, year, hours, minutes } = parts;
  return `${two(day)}.${two(month)}.${year}, ${two(hours)}:${two(minutes)}`;
}

const two = (part: number) => String(part).padStart(2, "0");
