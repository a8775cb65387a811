/*
 * Turns the stored columns of a conference into Russian texts and icon names. Both schedule
 * functions take the same path: a permanent room first, then a start that can't be parsed, then
 * wording that depends on the status. Days and hours come from conferenceTimes and the repetition
 * from recurrenceRule, while the caller passes in `now`. Maps typed as StateLabels may lack a key,
 * so a lookup needs a fallback; the maps keyed by a column's own type are complete.
 */
import type { ConferenceRow } from "../../domain/repositories/ConferenceRepository.ts";
import { pluralRu } from "../../domain/utils/pluralRu.ts";
import type { IconName } from "../kit/Icon.tsx";
import {
  comingDayLabel,
  conferenceEndTime,
  formatTimeOfDay,
  isSameDay,
  parseConferenceTime,
  pastDayLabel,
} from "./conferenceTimes.ts";
import { describeRecurrenceRule, recurrenceAdverb } from "./recurrenceRule.ts";

type Access = ConferenceRow["access_level"];

/** A newer service may have further states. */
type StateLabels = Readonly<Partial<Record<string, string>>>;

export const ConferenceStatusLabels: StateLabels = {
  upcoming: "Скоро начнётся",
  live: "Идёт сейчас",
  ended: "Завершена",
};

export const RecordingStateLabels: StateLabels = {
  published: "Готова",
  processing: "Обработка",
  unpublished: "Не опубликована",
  deleted: "Удалена",
};

/**
 * The words are feminine because they follow «запись» in a badge. A new mode without a label fails
 * type checking.
 */
export const RecordingModeLabels: Record<ConferenceRow["recording_mode"], string> = {
  possible: "возможна",
  always_on: "идёт всегда",
  off: "выключена",
};

export const ConferenceAccessLabels: Record<Access, string> = {
  link: "по ссылке",
  public: "публичная",
  group_members: "для группы",
  invitation_only: "по приглашению",
};

/**
 * The spread comes first so that its `link` is replaced; the other three stay as above.
 */
export const ConferenceAccessBadgeLabels: Record<Access, string> = {
  ...ConferenceAccessLabels,
  link: "для гостей по ссылке",
};

export const ConferenceAccessIcons: Record<Access, IconName> = {
  link: "link2",
  public: "globe",
  group_members: "users",
  invitation_only: "lock",
};

type Schedule = Pick<
  ConferenceRow,
  "conference_type" | "status" | "scheduled_at" | "duration_minutes" | "recurrence_rule"
>;

/** Two short lines for a row of the list. */
export function conferenceWhenLabels(conference: Schedule, now: Date) {
  const { conference_type, status, recurrence_rule } = conference;
  // Checked before the start is parsed, since a permanent room needs no scheduled time.
  if (conference_type === "persistent") return { t1: "Постоянная", t2: "круглосуточно" };
  const start = parseConferenceTime(conference.scheduled_at);
  if (!start) return { t1: "По расписанию", t2: "" };
  // An ended conference shows neither its end time nor its repetition, and yesterday gets a word
  // of its own.
  if (status === "ended") {
    return { t1: `${pastDayLabel(start, now)}, ${formatTimeOfDay(start)}`, t2: "завершена" };
  }
  const t1 =
    status === "live" ? "Идёт сейчас" : `${comingDayLabel(start, now)}, ${timesOf(start, conference)}`;
  // The description is empty without a rule, which is what makes the conference a single one.
  return { t1, t2: describeRecurrenceRule(recurrence_rule) || "разовая" };
}

/** One line for the page of a conference; null when nobody knows when it is. */
export function conferenceWhenLine(conference: Schedule, now: Date) {
  if (conference.conference_type === "persistent") return "Постоянная · вход круглосуточно";
  const start = parseConferenceTime(conference.scheduled_at);
  if (!start) return null;
  // Unlike the list label, a live conference keeps its day here: one begun on the 8th reads «08.03
  // · 08:00».
  const day = conference.status === "ended" ? pastDayLabel(start, now) : comingDayLabel(start, now);
  // The adverb is empty for a single conference or for named weekdays; filtering drops it, so no
  // comma is left hanging.
  const days = [day, recurrenceAdverb(conference.recurrence_rule)].filter(Boolean).join(", ");
  return `${days} · ${timesOf(start, conference)}`;
}

/** The end would be misread where it is on another day. */
function timesOf(start: Date, { duration_minutes }: Schedule) {
  // Null without a positive duration. 10:00 plus 90 minutes gives «10:00–11:30», while 23:00 plus
  // 90 ends at 00:30 the next day, so just «23:00» remains.
  const end = conferenceEndTime(start, duration_minutes);
  const times = end && isSameDay(start, end) ? [start, end] : [start];
  return times.map(formatTimeOfDay).join("–");
}

export function conferenceStatusLabel({ status }: Pick<ConferenceRow, "status">) {
  // A state without a label is shown as the server named it.
  return { text: ConferenceStatusLabels[status] ?? status, live: status === "live" };
}

/** Who may enter, and whether it is recorded. */
export function conferenceBadges({
  access_level,
  recording_mode,
}: Pick<ConferenceRow, "access_level" | "recording_mode">) {
  const badges: { icon: IconName; text: string }[] = [
    { icon: ConferenceAccessIcons[access_level], text: ConferenceAccessBadgeLabels[access_level] },
  ];
  // Null adds no badge, so a conference that isn't recorded has the access badge alone.
  const phrase = recordingModePhrase(recording_mode);
  if (phrase) badges.push({ icon: "video", text: phrase });
  return badges;
}

/** Null where nothing is recorded. */
function recordingModePhrase(mode: ConferenceRow["recording_mode"]) {
  return mode === "off" ? null : `запись ${RecordingModeLabels[mode]}`;
}

/**
 * The forms are those for 1, 2 and 5.
 */
export function participantsCountText(count: number) {
  return `${count} ${pluralRu(count, "участник", "участника", "участников")}`;
}
