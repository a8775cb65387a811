/*
 * Covers conferences from planning to recordings, along with their members, tags and invite links
 * in the current group. Calls that answer with conferences go through `requestConference` or
 * `requestPage`, and both apply `mapConferenceResponse`, so that `created_at` is always present,
 * if only as null. The remaining calls return what the server sent. The types describe the
 * server's own member names and are used by other modules for link answers as well.
 */
import type { Request } from "./groupRequests.ts";
import { requestList, type ServicePage } from "./lists.ts";
import { path, withQuery } from "./paths.ts";
import { requireArgument } from "./requireArgument.ts";

type Id = number | string;

/**
 * The values are also segments of the address in the member calls, so renaming one changes where
 * requests go.
 */
export type MemberRole = "moderators" | "watchers";

/** What can be written. An update replaces the whole conference, so it carries all of it. */
export type ConferenceFields = {
  title: string;
  description: string | null;
  conference_type: "persistent" | "scheduled";
  bbb_server_id: number | null;
  recording_mode: "possible" | "always_on" | "off";
  access_level: "link" | "public" | "group_members" | "invitation_only";
  scheduled_at: string | null;
  duration_minutes: number | null;
  recurrence_rule: string | null;
  max_participants: number | null;
  welcome_message: string | null;
  guest_password: string | null;
  notify_on_start: boolean;
  /** On creation only. */
  moderator_ids?: number[];
  watcher_ids?: number[];
  /** On update only. */
  logout_url?: string;
};

/**
 * `logout_url` is taken out because it is something to write only; the id, status, link hashes and
 * times are added by the server.
 */
export type ServiceConference = Omit<ConferenceFields, "logout_url"> & {
  id: number;
  uuid: string;
  status: "upcoming" | "live" | "ended";
  /** Lists may lack the links; they give members as ids, a single conference as records. */
  guest_link_hash?: string | null;
  moderator_link_hash?: string | null;
  moderators?: { id: number }[];
  watchers?: { id: number }[];
  recordings?: ServiceRecording[];
  /**
   * Answers may carry the creation time under this name instead; `mapConferenceResponse` copies it
   * to `created_at` when that is missing.
   */
  created?: string | null;
  created_at: string | null;
  updated_at: string;
};

export type ServiceRecording = {
  id: number;
  bbb_record_id: string;
  state: string;
  started_at: string | null;
  ended_at: string | null;
  duration_seconds: number | null;
  playback_url: string | null;
  participants_count: number | null;
  updated_at: string;
  /** Always null inside lists of conferences. */
  transcript: {
    document_id: number;
    status: string;
    progress: { completed: number; total: number } | null;
  } | null;
  media_url: string | null;
  media_duration_seconds: number | null;
};

/** The address of the room; either name occurs. */
export type JoinAnswer = { url?: string; join_url?: string };

/**
 * `||` also skips an empty text: `{ url: "", join_url: "x" }` gives "x". A null answer gives
 * undefined, so callers must expect to have no address.
 */
export const roomUrlOf = (answer: JoinAnswer | null) => answer?.url || answer?.join_url;

export type ConferenceGuestInfo = {
  id: number;
  title: string;
  status: ServiceConference["status"];
  scheduled_at: string | null;
  description?: string | null;
  conference_type: ServiceConference["conference_type"];
  requires_password: boolean;
};

/** Meetings take place on those that are active. */
export type VideoServer = { id: number; name: string; is_active: boolean };

type LinkGuest = { full_name: string; password?: string | null };

export function conferenceCalls(request: Request) {
  // The one way for a single conference, whether read, created, replaced or imported. For GET the
  // `body` stays undefined.
  async function requestConference(method: "GET" | "POST" | "PUT", address: string, body?: object) {
    return mapConferenceResponse(await request<AnsweredConference>(method, address, { body }));
  }

  // Keeps the page's other members and replaces only `items`, each mapped like a single
  // conference.
  async function requestPage(address: string) {
    const answer = await requestList<ServicePage<AnsweredConference>>(request, address);
    return { ...answer, items: answer.items.map(mapConferenceResponse) };
  }

  return {
    // `status` has no default, so without it the query is built from an undefined value next to
    // page 1 and limit 50.
    getConferences: ({
      page = 1,
      limit = 50,
      status,
    }: {
      page?: number;
      limit?: number;
      status?: string;
    } = {}) => requestPage(withQuery("/api/conferences", { page, limit, status })),

    /** What the group shows to everybody, and the member's own invitations. */
    getFrontConferences: ({ page = 1, limit = 100 }: { page?: number; limit?: number } = {}) =>
      requestPage(withQuery("/api/conferences/front", { page, limit })),

    createConference: (fields: Partial<ConferenceFields>) =>
      requestConference("POST", "/api/conferences", fields),

    getConference: (id: Id) => requestConference("GET", path`/api/conferences/${id}`),

    // The type lets fields be missing, but PUT writes the whole conference: load it first and send
    // everything that should remain.
    updateConference: (id: Id, fields: Partial<ConferenceFields>) =>
      requestConference("PUT", path`/api/conferences/${id}`, fields),

    /** From the recording of a meeting that was held elsewhere. */
    importConference: (meeting: { playback_url?: string; title?: string; description?: string }) => {
      // Passes on these three members only, even if the caller's object holds more.
      const { playback_url, title, description } = meeting;
      return requestConference("POST", "/api/conferences/import", { playback_url, title, description });
    },

    deleteConference: (id: Id) => request<unknown>("DELETE", path`/api/conferences/${id}`),

    addConferenceTag: (id: Id, tagId: Id) =>
      request<unknown>("POST", path`/api/conferences/${id}/tags`, { body: { tag_id: tagId } }),

    removeConferenceTag: (id: Id, tagId: Id) =>
      request<unknown>("DELETE", path`/api/conferences/${id}/tags/${tagId}`),

    // Answers with an address under either of two names; `roomUrlOf` picks the one that is filled.
    joinConference: (id: Id) => request<JoinAnswer>("POST", path`/api/conferences/${id}/join`),

    endConference: (id: Id) => request<unknown>("POST", path`/api/conferences/${id}/end`),

    /** The link before it stops working. */
    createConferenceGuestLink: (id: Id) =>
      request<{ guest_url: string }>("POST", path`/api/conferences/${id}/guest-link`),

    /** The link before it stops working. */
    createConferenceModeratorLink: (id: Id) =>
      request<{ moderator_url: string }>("POST", path`/api/conferences/${id}/moderator-link`),

    // The role picks the list through the address: `(7, 3, "watchers")` posts `{ user_id: 3 }` to
    // `/api/conferences/7/watchers`.
    addConferenceMember: (id: Id, userId: Id, role: MemberRole = "moderators") =>
      request<{ id: number; conference_id: number; user_id: number }>(
        "POST",
        path`/api/conferences/${id}/${role}`,
        { body: { user_id: userId } },
      ),

    // Here the user is part of the address and there is no body. The role has to be the one the
    // member was added under: left out, it means the moderators, and a watcher would be looked for
    // in the wrong list.
    removeConferenceMember: (id: Id, userId: Id, role: MemberRole = "moderators") =>
      request<null>("DELETE", path`/api/conferences/${id}/${role}/${userId}`),

    getBbbServers: () => request<{ servers?: VideoServer[] }>("GET", "/api/bbb-servers"),

    getConferenceRecordings: (id: Id) =>
      requestList<ServiceRecording[]>(request, path`/api/conferences/${id}/recordings`),

    /** Only starts it: the server fetches the recordings on its own. */
    syncConferenceRecordings: (id: Id) =>
      request<unknown>("POST", path`/api/conferences/${id}/recordings/sync`),

    async transcribeConferenceRecording(id: Id, recordingId: Id) {
      // One check for two ids: `&&` hands on the first empty one, so the message names both. As
      // the method is async, the failure reaches the caller as a rejected promise and not as an
      // immediate throw.
      requireArgument(id && recordingId, "serverId/recordingId");
      return await request<{ document_id: number; recording_id: number; status: "processing" }>(
        "POST",
        path`/api/conferences/${id}/recordings/${recordingId}/transcribe`,
      );
    },

    async transcribeAllConferenceRecordings(id: Id) {
      requireArgument(id, "serverId");
      // `queued` pairs each recording with the document that its transcript goes to; recordings
      // that were not queued appear only as a number in `skipped`.
      return await request<{ queued: { recording_id: number; document_id: number }[]; skipped: number }>(
        "POST",
        path`/api/conferences/${id}/recordings/transcribe-all`,
      );
    },

    // Sends no wanted state, so calling it twice is not the same as calling it once. The `state`
    // in the answer tells which way it went.
    toggleRecordingPublish: (id: Id, recordingId: Id) =>
      request<{ state?: string }>("PATCH", path`/api/conferences/${id}/recordings/${recordingId}`),

    deleteRecording: (id: Id, recordingId: Id) =>
      request<null>("DELETE", path`/api/conferences/${id}/recordings/${recordingId}`),

    getGuestLinkInfo: (hash: string) =>
      request<ConferenceGuestInfo>("GET", path`/api/conferences/guest/${hash}`),

    getModeratorLinkInfo: (hash: string) =>
      request<ConferenceGuestInfo>("GET", path`/api/conferences/moderator/${hash}`),

    // Null and the empty text both become undefined, so a form field left blank counts as no
    // password given.
    guestLinkJoin: (hash: string, { full_name, password }: LinkGuest) =>
      request<JoinAnswer>("POST", path`/api/conferences/guest/${hash}/join`, {
        body: { full_name, password: password || undefined },
      }),

    // Takes only the name from the guest, so a password in the same object is not passed on.
    moderatorLinkJoin: (hash: string, { full_name }: LinkGuest) =>
      request<JoinAnswer>("POST", path`/api/conferences/moderator/${hash}/join`, { body: { full_name } }),

    /** Makes the signed-in member a watcher, so that the conference is in the member's own list. */
    claimGuestLink: (hash: string) => request<unknown>("POST", path`/api/conferences/guest/${hash}/claim`),
  };
}

/**
 * What the server really sends: `created_at` may be missing altogether, which `ServiceConference`
 * rules out. Answers should be typed with this one until they are mapped.
 */
type AnsweredConference = Omit<ServiceConference, "created_at"> & { created_at?: string | null };

function mapConferenceResponse(conference: AnsweredConference): ServiceConference {
  // An answer with only `created` gets the same value as `created_at`; with neither it is null. An
  // empty answer is returned unchanged, since reading a member of null would throw.
  return conference && { ...conference, created_at: conference.created_at ?? conference.created ?? null };
}
