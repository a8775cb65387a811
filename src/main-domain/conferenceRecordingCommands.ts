import { errorMessage } from "../domain/utils/errorMessage.ts";
import { statusOf } from "../domain/utils/serviceErrors.ts";
import { pullConferencesQuietly } from "./conferenceCommands.ts";
import { docsBuildWebUrl } from "./documentCommands.ts";
import { requireServerConference } from "./requireServerConference.ts";
import { conferences, savrionClient } from "./services.ts";

/** What was recorded of a conference, and its transcripts. Each change answers all recordings, the newest first. */
export const CONFERENCE_RECORDING_COMMANDS = {
  "conf.syncRecordings": confSyncRecordings,
  "conf.refreshRecordings": confRefreshRecordings,
  "conf.recordingPublish": confRecordingPublish,
  "conf.recordingDelete": confRecordingDelete,
  "conf.transcribeRecording": confTranscribeRecording,
  "conf.transcribeAll": confTranscribeAll,
  "conf.documentWebUrl": confDocumentWebUrl,
};

/** The conference by its id on this computer, the recording by that of the server. */
type Conference = { id: number };
type Recording = Conference & { recordingId: number };

/** Lets the server look for new recordings. It takes its time, so they may come with a later call. */
export async function confSyncRecordings({ id }: Conference) {
  const { server_id } = await requireServerConference(id);
  await savrionClient.syncConferenceRecordings(server_id);
  await pullConferencesQuietly();
  await readRecordings(id, server_id).catch(logAs("[main-domain] recordings detail fetch:"));
  return recordingsOf(id);
}

export async function confRefreshRecordings({ id }: Conference) {
  const { server_id } = await requireServerConference(id);
  await readRecordings(id, server_id);
  return recordingsOf(id);
}

/** Shows the recording to others, or hides it again. `isPublished` is what the user saw. */
export async function confRecordingPublish({
  id,
  recordingId,
  isPublished,
}: Recording & { isPublished: boolean }) {
  const { server_id } = await requireServerConference(id);
  // The server only turns the state round, and somebody else may have done so since.
  await readRecordings(id, server_id);
  const { recordings } = await recordingsOf(id);
  const current = recordings.find((recording) => recording.id === recordingId);
  if ((current?.state === "published") !== isPublished) return { recordings };
  const { state } = (await savrionClient.toggleRecordingPublish(server_id, recordingId)) ?? {};
  if (state) await conferences.setRecordingState(recordingId, state);
  else await readRecordings(id, server_id).catch(logAs("[confRecordingPublish] refresh failed:"));
  return recordingsOf(id);
}

export async function confRecordingDelete({ id, recordingId }: Recording) {
  const { server_id } = await requireServerConference(id);
  await savrionClient.deleteRecording(server_id, recordingId);
  await conferences.deleteRecordingLocal(recordingId);
  return recordingsOf(id);
}

export async function confTranscribeRecording({ id, recordingId }: Recording) {
  const { server_id } = await requireServerConference(id);
  const started = await savrionClient
    .transcribeConferenceRecording(server_id, recordingId)
    .catch(unlessTranscribing);
  await noteTranscription(recordingId, started?.document_id);
  return recordingsOf(id);
}

/** Somebody else has started it: what was asked for is being done. */
function unlessTranscribing(error: unknown) {
  if (statusOf(error) !== 409) throw error;
  return null;
}

/** `skipped` counts the recordings that have a transcript, or will have one soon. */
export async function confTranscribeAll({ id }: Conference) {
  const { server_id } = await requireServerConference(id);
  const { queued = [], skipped = 0 } =
    (await savrionClient.transcribeAllConferenceRecordings(server_id)) ?? {};
  for (const { recording_id, document_id } of queued) await noteTranscription(recording_id, document_id);
  return { ...(await recordingsOf(id)), skipped };
}

async function noteTranscription(recordingId: number, documentId: number | undefined) {
  await conferences.setRecordingTranscript(recordingId, { status: "processing", documentId });
}

/** Where the document of a transcript stands on the group's site. */
export async function confDocumentWebUrl({ documentId }: { documentId?: number | null }) {
  return docsBuildWebUrl({ serverId: documentId });
}

async function readRecordings(id: number, serverId: number) {
  await conferences.replaceRecordings(id, await savrionClient.getConferenceRecordings(serverId));
}

/** For a list that only shows what has been done already. */
const logAs = (what: string) => (error: unknown) => console.warn(what, errorMessage(error));

async function recordingsOf(id: number) {
  return { recordings: await conferences.getRecordings(id) };
}
