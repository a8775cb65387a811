import { setTimeout } from "node:timers/promises";
import type {
  ConferenceFilter,
  ConferenceForm,
  ConferenceRow,
} from "../domain/repositories/ConferenceRepository.ts";
import type { ConferenceRecordingRow } from "../domain/repositories/conferenceRecordings.ts";
import type { TagRow } from "../domain/repositories/TagRepository.ts";
import { type JoinAnswer, roomUrlOf } from "../domain/services/client/conferences.ts";
import { requireWindowGroup } from "../domain/services/groups/WindowGroupContext.ts";
import { isGone, isWithdrawn } from "../domain/services/sync/failedRequests.ts";
import { readList } from "../domain/services/sync/readList.ts";
import { CONFERENCE_DELETED, CONFERENCE_NOT_FOUND } from "../domain/utils/conferenceDeleted.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { isRefusal, statusOf } from "../domain/utils/serviceErrors.ts";
import { backgroundPull, type RefreshRequest } from "./backgroundPull.ts";
import { backgroundPush } from "./backgroundPush.ts";
import { type ConferenceInviteBlock, confInviteBlock } from "./confInviteBlock.ts";
import { isOfflineCooldown } from "./offlineCooldown.ts";
import { orEmpty } from "./orEmpty.ts";
import { requireServerConference } from "./requireServerConference.ts";
import { rowEditor, type SavedRow } from "./rowEditor.ts";
import { conferenceSync, conferences, savrionClient, syncMap } from "./services.ts";
import { setTags } from "./setTags.ts";
import { emitChatEvent } from "./sinks.ts";

/** The conferences of a group and the way into their meetings. */
export const CONFERENCE_COMMANDS = {
  "conf.list": orEmpty(confList),
  "conf.get": confGet,
  "conf.save": orEmpty(confSave),
  "conf.delete": confDelete,
  "conf.join": confJoin,
  "conf.end": confEnd,
  "conf.pullQuiet": confPullQuiet,
  "conf.import": orEmpty(confImport),
  "conf.bbbServers": confBbbServers,
  "conf.front": confFront,
  "conf.frontJoin": orEmpty(confFrontJoin),
};

/** By its id on this computer. */
type Conference = { id: number };

/** Answers from this computer. */
export async function confList({
  refresh,
  userRefresh,
  ifOld,
  ...filter
}: ConferenceFilter & RefreshRequest) {
  if (refresh === true) {
    const { pull, push } = conferenceSync;
    void backgroundPull("conferences-updated", pull, { userRefresh, ifOld, push });
  }
  return conferences.getFiltered(filter);
}

export type ConferenceGetResult = ConferenceInviteBlock & {
  conference: ConferenceRow;
  recordings: ConferenceRecordingRow[];
  tags: TagRow[];
};

type OpenRequest = Conference & {
  /** Asks the server first; what it doesn't answer at once comes with a "conferences-updated". */
  refresh?: boolean;
};

export async function confGet({ id, refresh = false }: OpenRequest): Promise<ConferenceGetResult> {
  const known = await conferences.getById(id);
  if (!known) throw new Error(CONFERENCE_NOT_FOUND);
  const wasMissed = missed.delete(missedKey(id));
  if (known.server_id && (refresh || wasMissed)) await refreshWithinPatience(known);

  const conference = await conferences.getById(id);
  if (!conference) throw new Error(CONFERENCE_DELETED);
  return {
    conference,
    recordings: await conferences.getRecordings(id),
    tags: await conferences.getTags(id),
    ...(await confInviteBlock(conference)),
  };
}

/** The conferences that the server should have been asked for and was not reached. The next reading tries it again. */
const missed = new Set<string>();
const missedKey = (id: number) => `${requireWindowGroup()} ${id}`;

const PATIENCE_MS = 1000;

async function refreshWithinPatience(conference: ConferenceRow) {
  const key = missedKey(conference.id);
  if (isOfflineCooldown()) return missed.add(key);
  const refreshed = refreshConference(conference).then(
    () => emitChatEvent("conferences-updated", {}),
    (error) => {
      missed.add(key);
      console.warn("[confGet] detail fetch failed:", errorMessage(error));
    },
  );
  await Promise.race([refreshed, setTimeout(PATIENCE_MS)]);
}

/** The server's list leaves out links and names. Nor is an empty one believed when the only conference is gone. */
async function refreshConference({ id, server_id }: ConferenceRow) {
  const serverId = server_id ?? 0;
  const ask = () => savrionClient.getConference(serverId);
  try {
    await conferenceSync.applyServerRow(await ask());
  } catch (error) {
    const isGoneBy = (refusal: unknown) => isConferenceGone(refusal, serverId);
    if (!isRefusal(error) || !(await isWithdrawn(savrionClient, ask, isGoneBy))) throw error;
    await removeDeleted(id);
  }
}

/** For news of a conference, which need not be here yet. */
export async function bringConference(serverId: number) {
  const known = await conferences.getByServerId(serverId);
  try {
    if (known) await refreshConference(known);
    else await conferenceSync.applyServerRow(await savrionClient.getConference(serverId));
  } catch (error) {
    if (!isRefusal(error)) throw error;
    // Whoever may only take part in it has it in his list.
    await conferenceSync.pull();
  }
  emitChatEvent("conferences-updated", {});
}

/** Whoever may not read all of a conference may still take part in it, and then has it in his list. */
async function isConferenceGone(error: unknown, serverId: number) {
  if (statusOf(error) !== 403) return isGone(error, savrionClient.getConferences);
  const { ids, hasGaps } = await readList(savrionClient.getConferences, async () => {});
  return !hasGaps && !ids.has(serverId);
}

type ConferenceSave = {
  /** Null makes a new conference. */
  id?: number | null;
  /** Of a conference that is there already, those that were changed. */
  fields?: ConferenceForm;
  /** What the user knows to stand there. Newer text is not replaced then, but answered as `unseen`. */
  seen?: object | null;
  /** Null leaves the tags as they are; without it the conference loses them all. */
  tagIds?: number[] | null;
  /** The server's ids of users, for a new conference only. */
  moderatorIds?: number[];
  watcherIds?: number[];
};

export async function confSave({
  id: knownId,
  fields = {},
  seen,
  tagIds = [],
  moderatorIds,
  watcherIds,
}: ConferenceSave) {
  const { id, unseen }: SavedRow = await (knownId == null
    ? conferences.create(fields, { moderatorIds: idList(moderatorIds), watcherIds: idList(watcherIds) })
    : editConference(knownId, { fields, seen }));
  if (unseen) return { id, unseen };
  if (Array.isArray(tagIds)) await setTags(conferences, id, tagIds);
  void backgroundPush("conferences-updated", conferenceSync.push);
  return { id };
}

const editConference = rowEditor<ConferenceRow, ConferenceForm>({
  ...conferences,
  refresh: refreshConference,
  sendAfterList: conferenceSync.sendAfterList,
  changeEvent: "conferences-updated",
  notFound: CONFERENCE_NOT_FOUND,
});

const idList = (ids: number[] | undefined) => (ids?.length ? JSON.stringify(ids) : null);

export async function confDelete({ id }: Conference) {
  await conferences.softDelete(id);
  void backgroundPush("conferences-updated", conferenceSync.push);
  return true;
}

/** Answers the address of the room. It lets in whoever has it, in the user's name. */
export async function confJoin({ id }: Conference) {
  const { server_id, moderator_link_hash } = await requireSentConference(id);
  try {
    return roomOf(await savrionClient.joinConference(server_id));
  } catch (error) {
    if (await isGone(error, savrionClient.getConferences)) return confReapDeleted(id);
    const hasEnded = statusOf(error) === 410 || /already ended/i.test(errorMessage(error));
    if (!hasEnded || !moderator_link_hash) throw error;
    const url = await startAgain(moderator_link_hash);
    if (!url) throw error;
    await pullConferencesQuietly();
    return { url };
  }
}

/** Whoever comes by the link of moderators starts the meeting, also one that was over. */
async function startAgain(moderatorLinkHash: string) {
  const profile = await savrionClient.getProfile().catch(() => null);
  const full_name = profile?.name?.trim() || profile?.email?.split("@")[0] || "Ведущий";
  return roomUrlOf(await savrionClient.moderatorLinkJoin(moderatorLinkHash, { full_name }));
}

export async function confEnd({ id }: Conference) {
  const conference = await requireSentConference(id);
  const { server_id } = conference;
  try {
    await savrionClient.endConference(server_id);
  } catch (error) {
    await pullConferencesQuietly();
    // After the list, which may still call the conference live.
    if (isOver(error)) await conferences.markEndedById(id);
    emitChatEvent("conferences-updated", {});
    throw error;
  }
  await pullConferencesQuietly();
  emitChatEvent("conferences-updated", {});
  return { conference: (await conferences.getById(id)) ?? conference };
}

/**
 * With what was changed here: a meeting begins as the server knows it then, recorded or not. Its end is a change as well,
 * and on the server it would be newer than those made here before.
 */
async function requireSentConference(id: number) {
  const conference = await requireServerConference(id);
  // What is not taken now waits for the next sync.
  if (conference.sync_state === "pending_push") await conferenceSync.push().catch(() => {});
  return conference;
}

function isOver(error: unknown) {
  const status = statusOf(error);
  return status === 409 || status === 410 || /already ended|not live/i.test(errorMessage(error));
}

export async function confPullQuiet() {
  await pullConferencesQuietly();
  emitChatEvent("conferences-updated", {});
  return true;
}

/** For what has succeeded without the list; the pull logs its own failures. */
export async function pullConferencesQuietly() {
  await conferenceSync.pull().catch(() => {});
}

type Import = { playbackUrl?: string; title?: string; description?: string };

/** Makes a conference of the recording of a meeting that was held elsewhere. */
export async function confImport({ playbackUrl, title, description }: Import) {
  const playback_url = playbackUrl?.trim();
  if (!playback_url) throw new Error("Укажите ссылку на запись");
  const imported = await savrionClient.importConference({
    playback_url,
    title: title || undefined,
    description: description || undefined,
  });
  const id = imported?.uuid ? await conferenceSync.applyServerRow(imported) : null;
  const conference = id && (await conferences.getById(id));
  if (!conference) throw new Error("Сервер не вернул импортированную видеоконференцию");
  return { id: conference.id, conference };
}

export async function confBbbServers() {
  return (await savrionClient.getBbbServers())?.servers ?? [];
}

/** What the group shows to everybody. */
export async function confFront() {
  const { items = [], total = 0 } = (await savrionClient.getFrontConferences()) ?? {};
  return { items, total };
}

export async function confFrontJoin({ serverId }: { serverId?: number | null }) {
  if (serverId == null) throw new Error("Не выбрана видеоконференция");
  return roomOf(await savrionClient.joinConference(serverId));
}

function roomOf(answer: JoinAnswer | null) {
  const url = roomUrlOf(answer);
  if (!url) throw new Error("Сервер не вернул URL входа");
  return { url };
}

async function confReapDeleted(id: number): Promise<never> {
  await removeDeleted(id);
  emitChatEvent("conferences-updated", {});
  throw new Error(CONFERENCE_DELETED);
}

async function removeDeleted(id: number) {
  await conferences.hardDelete(id);
  await syncMap.cleanupOrphans("conference");
}
