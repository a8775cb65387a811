import type { ConferenceForm, ConferenceRow } from "../../domain/repositories/ConferenceRepository.ts";
import { parseConferenceTime, toDateTimeLocalValue } from "./conferenceTimes.ts";
import {
  buildRecurrenceRule,
  ConferenceWeekdays,
  parseRecurrenceRule,
  type RepeatMode,
  type Weekday,
} from "./recurrenceRule.ts";

/** What the form shows. Texts stand as they were typed. */
export type ConferenceValues = {
  title: string;
  description: string;
  type: ConferenceRow["conference_type"];
  recordingMode: ConferenceRow["recording_mode"];
  access: ConferenceRow["access_level"];
  start: string;
  minutes: string;
  repeat: RepeatMode;
  /** Null until one is chosen: the weekday of the start. */
  days: Weekday[] | null;
  customRule: string;
  maxParticipants: string;
  welcome: string;
  guestPassword: string;
  notifiesOnStart: boolean;
  /** Null until one is chosen. */
  videoServerId: number | null;
};

export type ScheduleKind = "once" | "recurring" | "persistent";

export function conferenceValues(conference: ConferenceRow | null): ConferenceValues {
  const { mode, byDay, raw = "" } = parseRecurrenceRule(conference?.recurrence_rule);
  return {
    title: conference?.title ?? "",
    description: conference?.description ?? "",
    type: conference?.conference_type ?? "persistent",
    recordingMode: conference?.recording_mode ?? "possible",
    access: conference?.access_level ?? "group_members",
    start: toDateTimeLocalValue(conference?.scheduled_at),
    minutes: String(conference?.duration_minutes || ""),
    repeat: mode,
    days: mode === "weekly" ? byDay : null,
    customRule: raw,
    maxParticipants: String(conference?.max_participants || ""),
    welcome: conference?.welcome_message ?? "",
    guestPassword: conference?.guest_password ?? "",
    notifiesOnStart: Boolean(conference?.notify_on_start),
    videoServerId: conference?.bbb_server_id ?? null,
  };
}

export function scheduleKind({ type, repeat }: ConferenceValues): ScheduleKind {
  if (type === "persistent") return "persistent";
  return repeat === "none" ? "once" : "recurring";
}

/** A permanent room keeps its repetition, which nobody sees, in case the user chooses again. */
export function withKind(values: ConferenceValues, kind: ScheduleKind): ConferenceValues {
  if (kind === "persistent") return { ...values, type: "persistent" };
  const scheduled: ConferenceValues = { ...values, type: "scheduled" };
  if (kind === "once") return { ...scheduled, repeat: "none" };
  return values.repeat === "none" ? withRepeat(scheduled, "weekly") : scheduled;
}

export function withRepeat(values: ConferenceValues, repeat: RepeatMode): ConferenceValues {
  return { ...values, repeat, days: values.days?.length ? values.days : null };
}

export function withDayToggled(values: ConferenceValues, day: Weekday): ConferenceValues {
  const days = shownDays(values);
  return {
    ...values,
    days: days.includes(day) ? days.filter((other) => other !== day) : [...days, day],
  };
}

/** The chosen ones, else the weekday of the start. */
export function shownDays({ days, start }: ConferenceValues) {
  if (days) return days;
  const date = parseConferenceTime(start);
  // The days of the form begin with Monday, those of a date with Sunday.
  const day = date && ConferenceWeekdays.at(date.getDay() - 1);
  return day ? [day.code] : [];
}

/** What is sent; also what the form doesn't show at the moment. */
export function conferenceFields(values: ConferenceValues) {
  return {
    title: values.title.trim(),
    description: values.description.trim() || null,
    conference_type: values.type,
    bbb_server_id: values.videoServerId,
    recording_mode: values.recordingMode,
    access_level: values.access,
    scheduled_at: parseConferenceTime(values.start)?.toISOString() ?? null,
    duration_minutes: wholeNumber(values.minutes),
    recurrence_rule: buildRecurrenceRule(values.repeat, shownDays(values), values.customRule),
    max_participants: wholeNumber(values.maxParticipants),
    welcome_message: values.welcome.trim() || null,
    guest_password: values.guestPassword.trim() || null,
    notify_on_start: values.notifiesOnStart,
  } satisfies ConferenceForm;
}

/** What the form would send of a conference that nobody has touched: it can't show a first Monday, or a second of the start. */
export const untouchedFields = (conference: ConferenceRow) => conferenceFields(conferenceValues(conference));

function wholeNumber(text: string) {
  const number = Number.parseInt(text, 10);
  return Number.isNaN(number) ? null : number;
}
