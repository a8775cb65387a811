import { formatRuDate } from "../lib/format.ts";

const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;

/** How long ago it was, or the day of what is older; empty for what is no time. */
export function formatNotificationTime(time: string) {
  const moment = Date.parse(time);
  if (Number.isNaN(moment)) return "";
  const minutes = Math.floor((Date.now() - moment) / MINUTE_MS);
  if (minutes < 1) return "только что";
  if (minutes < 60) return `${minutes} мин`;
  const hours = Math.floor(minutes / 60);
  if (hours < 24) return `${hours} ч`;
  const isYesterday = moment >= new Date().setHours(0, 0, 0, 0) - DAY_MS;
  return isYesterday ? "Вчера" : formatRuDate(moment);
}
