/*
 * Supplies the wording around recordings and their transcripts, along with the test for whether a
 * transcript is still to be had.
 */
import type { ConferenceRecordingRow } from "../../domain/repositories/conferenceRecordings.ts";
import { pluralRu } from "../../domain/utils/pluralRu.ts";
import { formatUtcTimestamp } from "./conferenceTimes.ts";

type Recording = ConferenceRecordingRow;

/** Neither a transcript nor one on its way. */
export const lacksTranscript = ({ transcript_status }: Recording) =>
  transcript_status !== "ready" && transcript_status !== "processing";

/** After «для 21». */
export const recordingsCountWord = (count: number) => pluralRu(count, "записи", "записей", "записей");

/**
 * The start is given in UTC, as in «Стенограмма · 2027-03-07 06:05:00»; without a start the word
 * stands alone.
 */
export function transcriptButtonLabel({ started_at }: Pick<Recording, "started_at">) {
  return ["Стенограмма", formatUtcTimestamp(started_at)].filter(Boolean).join(" · ");
}

export function transcriptProgress({
  transcript_progress_completed: completed,
  transcript_progress_total: total,
}: Recording) {
  // A total of null or 0 gives no fraction, but 0 completed is shown, as in «0/12»; hence the
  // explicit check for null.
  return total && completed !== null ? `Расшифровка… ${completed}/${total}` : "Расшифровка…";
}
