type Options = {
  withTime: boolean;
  /** What stood there before, "" for nothing: it lends what isn't written. */
  stored: string;
  now?: Date;
};

const TIME_ALONE = /^(?<time>\d\d?:\d\d)$/;
/** What may be a year or a time is neither: "5.1 10", "5.1 2030". */
const DAY_AND_TIME =
  /^(?<day>\d\d?)(?<mark>[ ./-])(?<month>\d\d?|[а-я]+)\.?(?:\k<mark>(?<year>20\d\d|(?<! )\d\d)\.?)?(?: (?<time>\d\d?[:.]\d\d))?$/;

const MONTHS = ["янв", "фев", "мар", "апр", "ма", "июн", "июл", "авг", "сен", "окт", "ноя", "дек"];

/**
 * Reads a day, or a day and a time, as people write them. Gives what a browser's own field would hold, 2027-01-05 or
 * 2027-01-05T10:00, or a sentence about what is missing or wrong.
 */
export function readDate(
  text: string,
  { withTime, stored, now = new Date() }: Options,
): { value: string } | { error: string } {
  const plain = plainText(text);
  if (!plain) return { value: "" };
  const written = (TIME_ALONE.exec(plain) ?? DAY_AND_TIME.exec(plain))?.groups;
  const [storedDay = "", storedTime] = stored.split("T");
  if (!written || (withTime ? !written.day && !storedDay : written.time)) {
    return { error: `Напишите так: 31.12.${now.getFullYear()}${withTime ? " 10:00" : ""}` };
  }
  const day = written.day ? findDay(written, storedDay, now) : storedDay;
  if (!day) return { error: "Такого дня нет" };
  if (!withTime) return { value: day };
  const time = written.time?.replace(".", ":").padStart(5, "0") ?? storedTime;
  if (!time) return { error: `Добавьте время: ${writtenDate(day)} 10:00` };
  return /^([01]\d|2[0-3]):[0-5]/.test(time) ? { value: `${day}T${time}` } : { error: "Такого времени нет" };
}

/** 05.01.2027 10:00 for 2027-01-05T10:00 */
export const writtenDate = (value: string) =>
  value.replace(/^(\d+)-(\d\d)-(\d\d)/, "$3.$2.$1").replace("T", " ");

/**
 * In small letters, with single blanks, without the full stop of a sentence, and "2027-01-05T10:00", "050120271000" as
 * "05.01.2027 10:00".
 */
function plainText(text: string) {
  return text
    .toLowerCase()
    .replace(/\p{Default_Ignorable_Code_Point}/gu, "")
    .replace(/[,«»"]|(?<![а-я])(?:года?|г|в)(?![а-я])\.?/g, " ")
    .trim()
    .replace(/^(\d{4})-(\d\d)-(\d\d)t?/, "$3.$2.$1 ")
    .replace(/^(\d\d)(\d\d)(20\d\d|\d\d)(?=\s|(?:\d{4})?$)/, "$1.$2.$3 ")
    .replace(/(?<=^\d+\.\d+\.\d+\s+\d\d)(?=\d\d$)/, ":")
    .replace(/(?:(?<=:\d\d):00)?\.?$/, "")
    .replace(/\s+/g, " ")
    .trim();
}

/** Without a year it is the next such day; where one more than a year ahead was stored, the next from that year on. */
function findDay({ day, month = "", year }: Record<string, string>, storedDay: string, now: Date) {
  const monthIndex = /\d/.test(month)
    ? Number(month) - 1
    : MONTHS.findIndex((name) => month.startsWith(name));
  const today = dayOf(now);
  const thisYear = now.getFullYear();
  const isFarAhead = storedDay > `${thisYear + 1}${today.slice(4)}`;
  const firstYear = isFarAhead ? Number(storedDay.slice(0, 4)) : thisYear;
  // A 29 February may be eight years away.
  const years = year
    ? [Number(year.padStart(4, "20"))]
    : Array.from({ length: 9 }, (_, more) => firstYear + more);
  const days = years.map((possible) => isoDay(possible, monthIndex, Number(day)));
  return days.find((found) => found && (year || found >= today));
}

/** The day on this computer's calendar, 2027-01-05. */
export const dayOf = (moment: Date) => isoDay(moment.getFullYear(), moment.getMonth(), moment.getDate());

/** Empty for a day that the month doesn't have. */
function isoDay(year: number, monthIndex: number, day: number) {
  const date = new Date(Date.UTC(year, monthIndex, day));
  return date.getUTCMonth() === monthIndex ? date.toISOString().slice(0, 10) : "";
}
