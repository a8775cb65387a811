/*
 * Adds the transcript and the media of a recording. Progress is kept as two counts, so 1 of 4 is
 * completed 1 and total 4. No check limits transcript_status, so a new word for it is stored too.
 */
import type { Migration } from "../MigrationService.ts";

export const conferenceRecordingTranscript: Migration = {
  version: 24,
  sql: `
    ALTER TABLE conference_recordings ADD COLUMN transcript_document_id INTEGER DEFAULT NULL;
    ALTER TABLE conference_recordings ADD COLUMN transcript_status TEXT DEFAULT NULL;
    ALTER TABLE conference_recordings ADD COLUMN transcript_progress_completed INTEGER DEFAULT NULL;
    ALTER TABLE conference_recordings ADD COLUMN transcript_progress_total INTEGER DEFAULT NULL;
    ALTER TABLE conference_recordings ADD COLUMN media_url TEXT DEFAULT NULL;
    ALTER TABLE conference_recordings ADD COLUMN media_duration_seconds INTEGER DEFAULT NULL;
  `,
};
