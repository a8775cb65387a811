/**
 * Translates between a stored RRULE and the choices of a form, and puts a rule into words. Parsing
 * accepts FREQ and BYDAY; a rule with other parts, or with a frequency the form lacks, becomes
 * `custom` and carries its text along unchanged. Both descriptions start from the parsed form, so
 * they agree with what the form shows. The order of the weekdays here is also their order in a
 * rebuilt rule.
 */
export const ConferenceWeekdays = [
  { code: "MO", label: "Пн" },
  { code: "TU", label: "Вт" },
  { code: "WE", label: "Ср" },
  { code: "TH", label: "Чт" },
  { code: "FR", label: "Пт" },
  { code: "SA", label: "Сб" },
  { code: "SU", label: "Вс" },
] as const;

/**
 * Derived from the list, as RepeatMode is below, so a new entry widens the type by itself.
 */
export type Weekday = (typeof ConferenceWeekdays)[number]["code"];

export const ConferenceRepeatOptions = [
  { value: "none", label: "Не повторяется" },
  { value: "daily", label: "Каждый день", hint: "Видеоконференция каждый день в то же время" },
  { value: "weekly", label: "Каждую неделю", hint: "В выбранные дни недели" },
  { value: "monthly", label: "Каждый месяц", hint: "Раз в месяц в тот же день" },
  { value: "custom", label: "Своё правило", hint: "Правило в формате RRULE — для особых случаев" },
] as const;

export type RepeatMode = (typeof ConferenceRepeatOptions)[number]["value"];

export type RecurrenceChoice = {
  mode: RepeatMode;
  /** Empty unless the conference repeats weekly. */
  byDay: Weekday[];
  /** A rule that the choices can't express. */
  raw?: string;
};

/** Reads the repetition of a conference, an RRULE of iCalendar, as choices of the form. */
export function parseRecurrenceRule(rule: string | null | undefined): RecurrenceChoice {
  // Trimmed but otherwise untouched, so a custom rule keeps its own letter case.
  const raw = rule?.trim() ?? "";
  if (!raw) return { mode: "none", byDay: [] };

  const parts = partsOf(raw);
  // One unfamiliar part, such as INTERVAL=2, makes the whole rule custom. Read as plain weekly, it
  // would lose that part when rebuilt.
  const isKnown = [...parts.keys()].every((name) => name === "FREQ" || name === "BYDAY");
  const frequency = isKnown ? parts.get("FREQ") : undefined;
  if (frequency === "DAILY") return { mode: "daily", byDay: [] };
  if (frequency === "MONTHLY") return { mode: "monthly", byDay: [] };
  // Also reached when FREQ is absent, as in «BYDAY=MO».
  if (frequency !== "WEEKLY") return { mode: "custom", byDay: [], raw };
  // Without BYDAY this gives one empty string, which the weekday filter removes.
  const days = (parts.get("BYDAY") ?? "").split(",").map((day) => day.trim());
  return { mode: "weekly", byDay: days.filter(isWeekday) };
}

export function buildRecurrenceRule(mode: RepeatMode, days: Iterable<string>, customRule: string) {
  if (mode === "daily") return "FREQ=DAILY";
  if (mode === "monthly") return "FREQ=MONTHLY";
  // A blank custom rule is stored as null, just like no repetition.
  if (mode === "custom") return customRule.trim() || null;
  if (mode === "none") return null;
  const chosen = new Set(days);
  // Filtering the fixed list, not the input, puts the days in week order, once each: WE, MO, MO
  // gives «MO,WE». Unknown codes vanish.
  const codes = ConferenceWeekdays.map(({ code }) => code).filter((code) => chosen.has(code));
  return codes.length > 0 ? `FREQ=WEEKLY;BYDAY=${codes.join(",")}` : "FREQ=WEEKLY";
}

/** "Каждую неделю: Пн, Ср"; a rule that has no words is its own description. */
export function describeRecurrenceRule(rule: string | null | undefined) {
  if (!rule) return "";
  const { mode, byDay } = parseRecurrenceRule(rule);
  if (mode === "daily") return "Каждый день";
  if (mode === "monthly") return "Каждый месяц";
  // Returns the argument itself, not the trimmed copy, so outer spaces stay.
  if (mode !== "weekly") return rule;
  const labels = byDay.map((day) => ConferenceWeekdays.find(({ code }) => code === day)?.label);
  return labels.length > 0 ? `Каждую неделю: ${labels.join(", ")}` : "Каждую неделю";
}

/** "ежедневно", for the middle of a line; empty where one word doesn't say it. */
export function recurrenceAdverb(rule: string | null | undefined) {
  const { mode, byDay } = parseRecurrenceRule(rule);
  if (mode === "daily") return "ежедневно";
  if (mode === "monthly") return "ежемесячно";
  // Weekly with named days has no adverb, since one word would hide which days are meant.
  return mode === "weekly" && byDay.length === 0 ? "еженедельно" : "";
}

/** Names and values in capitals. */
function partsOf(rule: string) {
  const parts = new Map<string, string>();
  for (const part of rule.toUpperCase().split(";")) {
    const equals = part.indexOf("=");
    // Skips parts without «=» or without a name, such as the empty one after a closing semicolon.
    // Trimming lets «byday = we,mo» through, and a repeated name keeps its last value.
    if (equals > 0) parts.set(part.slice(0, equals).trim(), part.slice(equals + 1).trim());
  }
  return parts;
}

/**
 * Compares whole codes, so a numbered day such as «1TU» doesn't pass.
 */
const isWeekday = (day: string): day is Weekday => ConferenceWeekdays.some(({ code }) => code === day);
