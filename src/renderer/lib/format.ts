type Moment = string | number | Date | null | undefined;

const UTC3_MS = 3 * 60 * 60 * 1000;
const MIB = 1024 * 1024;
const MONTHS = ["янв", "фев", "мар", "апр", "мая", "июн", "июл", "авг", "сен", "окт", "ноя", "дек"];

/** The calendar fields of a moment in the service's zone, UTC+3; now when none is given, null for what is no date. */
export function toUtc3Parts(date?: Moment) {
  const shifted = new Date(new Date(date || Date.now()).getTime() + UTC3_MS);
  if (Number.isNaN(shifted.getTime())) return null;
  return {
    year: shifted.getUTCFullYear(),
    month: shifted.getUTCMonth() + 1,
    day: shifted.getUTCDate(),
    hours: shifted.getUTCHours(),
    minutes: shifted.getUTCMinutes(),
    seconds: shifted.getUTCSeconds(),
  };
}

/** 2026-12-31 22:30 in UTC+3; empty without a date. */
export function formatUtc3DateTime(date: Moment) {
  const parts = date ? toUtc3Parts(date) : null;
  if (!parts) return "";
  return `${parts.year}-${two(parts.month)}-${two(parts.day)} ${two(parts.hours)}:${two(parts.minutes)}`;
}

/** 2026-12-31 22:30:07 in UTC+3; "—" without a date. */
export function formatUtc3Seconds(date: Moment) {
  const parts = date ? toUtc3Parts(date) : null;
  return parts ? `${formatUtc3DateTime(date)}:${two(parts.seconds)}` : "—";
}

/** 31.12 22:30 in UTC+3; "—" without a date. */
export function formatUtc3Short(date: Moment) {
  const parts = date ? toUtc3Parts(date) : null;
  if (!parts) return "—";
  return `${two(parts.day)}.${two(parts.month)} ${two(parts.hours)}:${two(parts.minutes)}`;
}

/** 5 янв, 09:07 in UTC+3; empty without a date. */
export function formatChatTimeShort(date: Moment) {
  const parts = date ? toUtc3Parts(date) : null;
  return parts ? `${parts.day} ${MONTHS[parts.month - 1]}, ${two(parts.hours)}:${two(parts.minutes)}` : "";
}

/** 05.01.2027, 09:07 in UTC+3; empty without a date. */
export function formatChatTimeFull(date: Moment) {
  const parts = date ? toUtc3Parts(date) : null;
  if (!parts) return "";
  return `${two(parts.day)}.${two(parts.month)}.${parts.year}, ${two(parts.hours)}:${two(parts.minutes)}`;
}

/** 24.12.2026 in the computer's own zone; empty without a date. */
export function formatRuDate(date: Moment) {
  return formatLocal(date, { day: "2-digit", month: "2-digit", year: "numeric" });
}

/** 24.12.2026, 16:05 in the computer's own zone; empty without a date. */
export function formatRuDateTime(date: Moment) {
  return formatLocal(date, {
    day: "2-digit",
    month: "2-digit",
    year: "numeric",
    hour: "2-digit",
    minute: "2-digit",
  });
}

export function formatBackupDate(date: Moment) {
  return formatRuDateTime(date) || "дата неизвестна";
}

// The sizes below are written differently on purpose: each as its own list has always shown them.

export function formatBackupSize(bytes: number | null | undefined) {
  if (!bytes) return "";
  return bytes < MIB ? `${Math.max(1, Math.round(bytes / 1024))} КБ` : `${(bytes / MIB).toFixed(1)} МБ`;
}

/** 1.5 КБ; empty for an empty file and for none. */
export function formatFileSize(bytes: number | null | undefined) {
  if (!bytes || bytes < 0) return "";
  const power = [1, 2, 3].findLast((power) => bytes >= 1024 ** power) ?? 0;
  const size = bytes / 1024 ** power;
  return `${size.toFixed(size < 10 ? 1 : 0)} ${["Б", "КБ", "МБ", "ГБ"][power]}`;
}

export function formatMegabytes(bytes: number | null | undefined) {
  return `${Math.max(1, Math.round((bytes ?? 0) / 1_000_000))} МБ`;
}

function formatLocal(date: Moment, form: Intl.DateTimeFormatOptions) {
  const moment = new Date(date || Number.NaN);
  return Number.isNaN(moment.getTime()) ? "" : moment.toLocaleString("ru-RU", form);
}

const two = (part: number) => String(part).padStart(2, "0");
