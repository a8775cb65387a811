import { insertRow } from "../db/insertRow.ts";
import type { OpenDb } from "../db/OpenDb.ts";
import { updateRow } from "../db/updateRow.ts";

export type ConferenceRecordingRow = {
  /** The server's id. */
  id: number;
  server_conference_id: null;
  local_conference_id: number;
  bbb_record_id: string | null;
  state: string | null;
  started_at: string | null;
  ended_at: string | null;
  duration_seconds: number | null;
  playback_url: string | null;
  participants_count: number | null;
  updated_at: string | null;
  /** The server's id of the document that holds the text. */
  transcript_document_id: number | null;
  transcript_status: string | null;
  transcript_progress_completed: number | null;
  transcript_progress_total: number | null;
  media_url: string | null;
  media_duration_seconds: number | null;
};

/** What is stored as the server tells it. */
const TOLD_COLUMNS = [
  "bbb_record_id",
  "state",
  "started_at",
  "ended_at",
  "duration_seconds",
  "playback_url",
  "participants_count",
  "media_url",
  "media_duration_seconds",
] as const;

export type ServerRecording = Partial<Pick<ConferenceRecordingRow, (typeof TOLD_COLUMNS)[number]>> & {
  id: number;
  updated_at?: string | null;
  transcript?: {
    document_id?: number | null;
    status?: string | null;
    progress?: { completed?: number | null; total?: number | null } | null;
  } | null;
};

/** Where the text of a recording comes from. */
export type TranscriptSource = {
  recording_server_id: number;
  recording_started_at: string | null;
  conference_local_id: number;
  conference_server_id: number | null;
  conference_title: string;
  conference_status: string;
};

const TABLE = "conference_recordings";

/** The recordings of the conferences of a group. They are the server's; here they are only shown. */
export function conferenceRecordings(openDb: OpenDb) {
  async function change(id: number, columns: Partial<ConferenceRecordingRow>) {
    await updateRow(await openDb(), TABLE, id, { ...columns, updated_at: new Date().toISOString() });
  }

  return {
    /** Makes the recordings of a conference those of the server. */
    async replaceRecordings(localConferenceId: number, serverRecordings: ServerRecording[]) {
      const db = await openDb();
      await db.withTransactionAsync(async () => {
        await db.runAsync(
          `DELETE FROM ${TABLE} WHERE local_conference_id = ? AND id NOT IN (SELECT value FROM json_each(?))`,
          [localConferenceId, JSON.stringify(serverRecordings.map(({ id }) => id))],
        );
        for (const recording of serverRecordings) {
          const { id } = recording;
          const columns = { local_conference_id: localConferenceId, ...columnsOf(recording) };
          // The server may have moved it here from a conference that still has it on this computer.
          const isKnown = await db.getFirstAsync(`SELECT 1 FROM ${TABLE} WHERE id = ?`, [id]);
          if (isKnown) await updateRow(db, TABLE, id, columns);
          else await insertRow(db, TABLE, { id, updated_at: new Date().toISOString(), ...columns });
        }
      });
    },

    /** The newest first. */
    async getRecordings(localConferenceId: number) {
      const db = await openDb();
      return db.getAllAsync<ConferenceRecordingRow>(
        `SELECT * FROM ${TABLE} WHERE local_conference_id = ? ORDER BY started_at DESC`,
        [localConferenceId],
      );
    },

    /** Keeps the document where none is given. */
    async setRecordingTranscript(
      recordingId: number,
      { status = null, documentId }: { status?: string | null; documentId?: number | null },
    ) {
      const document = documentId != null && { transcript_document_id: documentId };
      await change(recordingId, { transcript_status: status, ...document });
    },

    setRecordingState: (recordingId: number, state: string) => change(recordingId, { state }),

    async deleteRecordingLocal(recordingId: number) {
      const db = await openDb();
      await db.runAsync(`DELETE FROM ${TABLE} WHERE id = ?`, [recordingId]);
    },

    /** The newest recording whose text the document holds, and its conference; null when there is none. */
    async findByTranscriptDocumentId(serverDocumentId: number | string | null | undefined) {
      if (!serverDocumentId) return null;
      const db = await openDb();
      return db.getFirstAsync<TranscriptSource>(
        `SELECT recording.id AS recording_server_id, recording.started_at AS recording_started_at,
           conferences.id AS conference_local_id, conferences.server_id AS conference_server_id,
           conferences.title AS conference_title, conferences.status AS conference_status
         FROM ${TABLE} AS recording JOIN conferences ON conferences.id = recording.local_conference_id
         WHERE recording.transcript_document_id = ? AND conferences.deleted_at IS NULL
         ORDER BY COALESCE(recording.updated_at, recording.started_at) DESC LIMIT 1`,
        [Number(serverDocumentId)],
      );
    },
  };
}

function columnsOf(recording: ServerRecording) {
  const { updated_at, transcript } = recording;
  return {
    ...Object.fromEntries(TOLD_COLUMNS.map((column) => [column, recording[column]])),
    ...(updated_at && { updated_at }),
    // The list of conferences has no transcripts, and must not wipe what is known of one.
    ...(transcript && {
      transcript_document_id: transcript.document_id,
      transcript_status: transcript.status,
      transcript_progress_completed: transcript.progress?.completed,
      transcript_progress_total: transcript.progress?.total,
    }),
  };
}
