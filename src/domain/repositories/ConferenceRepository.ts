import type { OpenDb } from "../db/OpenDb.ts";
import { updateRow } from "../db/updateRow.ts";
import { unwrapInvite } from "../utils/conferenceAppLink.ts";
import { inRussian } from "../utils/inRussian.ts";
import { localSearch } from "../utils/localSearch.ts";
import { parseConferenceLinkHash } from "../utils/parseConferenceLinkHash.ts";
import {
  membersInfo,
  type ServerMembers,
  serverModeratorIds,
  serverWatcherIds,
} from "./conferenceMembers.ts";
import { conferenceRecordings } from "./conferenceRecordings.ts";
import { laterThan, type ServerRow, type SyncedRow, syncedRows } from "./syncedRows.ts";
import { tagLinks } from "./tagLinks.ts";

export type ConferenceRow = SyncedRow & {
  title: string;
  description: string | null;
  conference_type: "persistent" | "scheduled";
  /** Which video server holds the meeting. */
  bbb_server_id: number | null;
  recording_mode: "possible" | "always_on" | "off";
  /** "upcoming", "live", "ended", or what the server may add. */
  status: string;
  access_level: "link" | "public" | "group_members" | "invitation_only";
  scheduled_at: string | null;
  duration_minutes: number | null;
  guest_link_hash: string | null;
  moderator_link_hash: string | null;
  /** The server's ids of users as JSON, as in `watcher_ids`. */
  moderator_ids: string | null;
  recurrence_rule: string | null;
  max_participants: number | null;
  welcome_message: string | null;
  /** What guests have to give. */
  guest_password: string | null;
  watcher_ids: string | null;
  /** A list of `id`, `name` and `email` as JSON, as in `watchers_info`. */
  moderators_info: string | null;
  watchers_info: string | null;
  notify_on_start: 0 | 1 | null;
};

/** What can be changed later; the type of a conference can't. */
const WRITABLE = [
  "title",
  "description",
  "bbb_server_id",
  "recording_mode",
  "access_level",
  "scheduled_at",
  "duration_minutes",
  "recurrence_rule",
  "max_participants",
  "welcome_message",
  "guest_password",
  "notify_on_start",
] as const;

export type ConferenceForm = Partial<
  Pick<ConferenceRow, Exclude<(typeof WRITABLE)[number], "notify_on_start"> | "conference_type">
> & { notify_on_start?: boolean | 0 | 1 | null };

type ServerConference = ServerRow &
  ServerMembers &
  ConferenceForm & {
    status?: string | null;
    guest_link_hash?: string | null;
    moderator_link_hash?: string | null;
  };

type Links = Partial<Record<"guestLinkHash" | "moderatorLinkHash" | "moderatorIds", string | null>>;

type Members = Partial<
  Record<"moderatorIds" | "watcherIds" | "moderatorsInfo" | "watchersInfo", string | null>
>;

export type ConferenceFilter = { search?: string; status?: string; sortBy?: keyof typeof ORDERS | "" };

export type ConferenceRepository = ReturnType<typeof createConferenceRepository>;

/** The conferences of the current group, their tags and recordings. */
export function createConferenceRepository(openDb: OpenDb) {
  const rows = syncedRows<ConferenceRow, ServerConference>(openDb, {
    name: "conferences",
    rowName: "Conference",
    fields: WRITABLE,
    fromServer,
    dependents: [
      ["conference_tags", "conference_id"],
      ["conference_recordings", "local_conference_id"],
    ],
  });

  async function getAll() {
    const db = await openDb();
    return db.getAllAsync<ConferenceRow>(
      `SELECT * FROM conferences WHERE sync_state <> 'pending_delete'
       ORDER BY CASE status WHEN 'live' THEN 0 WHEN 'upcoming' THEN 1 ELSE 2 END,
         unixepoch(scheduled_at) IS NULL, unixepoch(scheduled_at) * iif(status = 'ended', -1, 1),
         updated_at DESC`,
    );
  }

  async function search(query: string) {
    const all = await getAll();
    const hash = parseConferenceLinkHash(unwrapInvite(query));
    if (!hash) return localSearch(all, query, ["title", "description"]);
    const isMeant = ({ guest_link_hash, moderator_link_hash }: ConferenceRow) =>
      guest_link_hash === hash || moderator_link_hash === hash;
    return all.filter(isMeant);
  }

  /** Writes what is given, null included. */
  async function write(id: number, columns: Partial<ConferenceRow>) {
    const given = Object.entries(columns).filter(([, value]) => value !== undefined);
    if (given.length) await updateRow(await openDb(), "conferences", id, Object.fromEntries(given));
  }

  return {
    ...rows,
    ...tagLinks(openDb, { name: "conference_tags", owner: "conference_id" }),
    ...conferenceRecordings(openDb),

    /** Live ones, then the next to come, and at the end those that are over, the last one first. */
    getAll,

    /** In titles and descriptions; an invite link finds only its conference. */
    search,

    async getFiltered({ search: text, status, sortBy }: ConferenceFilter = {}) {
      const found = text ? await search(text) : await getAll();
      const wanted = status ? found.filter((conference) => conference.status === status) : found;
      return sortBy ? wanted.sort(ORDERS[sortBy]) : wanted;
    },

    create: (form: ConferenceForm, { moderatorIds = null, watcherIds = null }: Members = {}) =>
      rows.insertPending({
        ...Object.fromEntries(WRITABLE.map((field) => [field, form[field] ?? null])),
        conference_type: form.conference_type ?? "persistent",
        recording_mode: form.recording_mode ?? "possible",
        access_level: form.access_level ?? "link",
        notify_on_start: form.notify_on_start ? 1 : 0,
        moderator_ids: moderatorIds,
        watcher_ids: watcherIds,
      }),

    update: (id: number, { notify_on_start, ...form }: ConferenceForm) =>
      rows.update(id, {
        ...form,
        notify_on_start: notify_on_start === undefined ? undefined : notify_on_start ? 1 : 0,
      }),

    /** Some rows of earlier versions have no uuid, so a row that is listed by its id is not missing either. */
    async findLocallySyncedMissingFromServer(serverUuids: string[], serverIds: number[] = []) {
      const db = await openDb();
      return db.getAllAsync<Pick<ConferenceRow, "id" | "uuid" | "server_id">>(
        `SELECT id, uuid, server_id FROM conferences
         WHERE sync_state IN ('synced', 'conflict') AND COALESCE(uuid, server_id) IS NOT NULL
         AND (uuid IS NULL OR uuid NOT IN (SELECT value FROM json_each(?)))
         AND (server_id IS NULL OR server_id NOT IN (SELECT value FROM json_each(?)))`,
        [JSON.stringify(serverUuids), JSON.stringify(serverIds)],
      );
    },

    /** For a conference that was changed later here. */
    async updateServerControlledFields(id: number, conference: ServerConference) {
      const row = await rows.getById(id);
      // A synced row is newer when it was marked as ended. The list may not know that yet.
      const status = row?.sync_state !== "synced" && conference.status;
      await write(id, { ...toldFacts(conference), ...(status && { status }) });
    },

    /** For a meeting that the server calls over while its list may still call it live. */
    async markEndedById(id: number) {
      const row = await rows.getById(id);
      // With a later date, one that the list calls over would not hear that it is on again.
      if (!row || row.status === "ended") return;
      // An unsent change keeps its own time: somebody else may have changed the conference since.
      const updated_at = row.sync_state === "synced" ? laterThan(row) : undefined;
      await write(id, { status: "ended", updated_at });
    },

    // Links and members are changed on the server only. Storing them here is no change of the conference.

    setLinkHash: (id: number, { guestLinkHash, moderatorLinkHash, moderatorIds }: Links) =>
      write(id, {
        guest_link_hash: guestLinkHash,
        moderator_link_hash: moderatorLinkHash,
        moderator_ids: moderatorIds,
      }),

    /** Takes the lists as JSON. */
    setMembers: (id: number, { moderatorIds, watcherIds, moderatorsInfo, watchersInfo }: Members) =>
      write(id, {
        moderator_ids: moderatorIds,
        watcher_ids: watcherIds,
        moderators_info: moderatorsInfo,
        watchers_info: watchersInfo,
      }),
  };
}

const ORDERS = {
  title: (a: ConferenceRow, b: ConferenceRow) => inRussian.compare(a.title, b.title),
  scheduled: (a: ConferenceRow, b: ConferenceRow) => startMs(a) - startMs(b),
  created: (a: ConferenceRow, b: ConferenceRow) =>
    Number(a.created_at < b.created_at) - Number(a.created_at > b.created_at),
};

/** Later than all others without a time. */
function startMs({ scheduled_at }: ConferenceRow) {
  return Date.parse(scheduled_at ?? "") || Number.MAX_SAFE_INTEGER;
}

/** What the server leaves out keeps its value here, so that the next change doesn't send it back empty. */
function fromServer(conference: ServerConference) {
  return {
    ...Object.fromEntries(WRITABLE.map((field) => [field, conference[field]])),
    conference_type: nullAs("persistent", conference.conference_type),
    recording_mode: nullAs("possible", conference.recording_mode),
    access_level: nullAs("link", conference.access_level),
    notify_on_start: conference.notify_on_start ?? undefined,
    status: conference.status ?? "upcoming",
    ...toldFacts(conference),
    moderator_ids: serverModeratorIds(conference),
    watcher_ids: serverWatcherIds(conference),
  };
}

function nullAs(standard: string, value: string | null | undefined) {
  return value === null ? standard : value;
}

/** What only the server changes, as far as it tells: its lists leave out links and names. */
function toldFacts(conference: ServerConference) {
  return {
    guest_link_hash: conference.guest_link_hash ?? undefined,
    moderator_link_hash: conference.moderator_link_hash ?? undefined,
    moderator_ids: serverModeratorIds(conference) ?? undefined,
    watcher_ids: serverWatcherIds(conference) ?? undefined,
    moderators_info: membersInfo(conference.moderators) ?? undefined,
    watchers_info: membersInfo(conference.watchers) ?? undefined,
  };
}
