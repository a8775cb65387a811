import type { ConferenceRow } from "../../domain/repositories/ConferenceRepository.ts";
import { ConferenceStatusTabs } from "./conferenceChoices.ts";
import { parseConferenceTime } from "./conferenceTimes.ts";

export type ConferenceTabValue = (typeof ConferenceStatusTabs)[number]["value"];

type Listed = Pick<ConferenceRow, "status" | "conference_type">;

const isLive = ({ status }: Listed) => status === "live";
const isPersistent = ({ conference_type }: Listed) => conference_type === "persistent";

/** A permanent room that is on right now stands under two tabs. */
export function isUnderTab(conference: Listed, tab: ConferenceTabValue) {
  if (tab === "") return true;
  if (tab === "live") return isLive(conference);
  if (tab === "persistent") return isPersistent(conference);
  return conference.status === tab && !isPersistent(conference);
}

/** The tabs with how many conferences each of them shows. */
export function countedTabs(conferences: readonly Listed[]) {
  return ConferenceStatusTabs.map(({ value, label, hint }) => ({
    value,
    label,
    hint,
    count: conferences.filter((conference) => isUnderTab(conference, value)).length,
  }));
}

const SECTIONS: { heading: string; has: (conference: Listed) => boolean }[] = [
  { heading: "Идут сейчас", has: isLive },
  { heading: "Постоянные — вход круглосуточно", has: isPersistent },
  { heading: "Предстоят", has: ({ status }) => status !== "ended" },
  { heading: "Завершённые — свежие сверху", has: () => true },
];

/** What one can enter now comes first; within a section the order stays. */
export function inSections<Row extends Listed>(conferences: readonly Row[]) {
  const bySection = Map.groupBy(conferences, (conference) => SECTIONS.find(({ has }) => has(conference)));
  const filled = SECTIONS.flatMap((section) => {
    const rows = bySection.get(section);
    return rows ? [{ heading: section.heading, rows }] : [];
  });
  return {
    rows: filled.flatMap(({ rows }) => rows),
    sections: filled.map(({ heading, rows }) => ({ heading, count: rows.length })),
  };
}

/** Whether its state on the server may change any moment. */
export function isLiveOrDue({ status, scheduled_at }: Pick<ConferenceRow, "status" | "scheduled_at">) {
  const start = parseConferenceTime(scheduled_at);
  return status === "live" || (status === "upcoming" && start !== null && start.getTime() <= Date.now());
}
