/*
 * Keeps the conferences of a group and answers the requests to list, create, join, end and share
 * them, with their members and recordings. Handlers written here fetch a conference by id through
 * `conferenceOf`, which also refuses users who may not read it; the link routes find it by hash
 * without that check. Both get the stored object itself, so writing to it changes the group. The
 * status decides whether `join` gives out a room address. Replies go through `listed`, `detail` or
 * `linkInfo`, which choose the fields that are sent.
 */
import { randomUUID } from "node:crypto";
import type { ServiceConference, ServiceRecording } from "../../src/domain/services/client/conferences.ts";
import { type Group, timeOfChange } from "./Group.ts";
import {
  find,
  type GroupCall,
  type MemberCall,
  member,
  nextId,
  open,
  pageOf,
  Refusal,
  Reply,
  type Routes,
  text,
} from "./Route.ts";
import { roomUrl } from "./rooms.ts";
import { tagLinkRoutes } from "./tags.ts";

/**
 * The stored form. Moderators and watchers are kept as user ids and become people in `detail`, at
 * the time of each reply.
 */
export type Conference = Omit<ServiceConference, "created_at" | "moderators" | "watchers" | "recordings"> & {
  created: string;
  owner_id: number;
  guest_link_hash: string;
  moderator_link_hash: string;
  moderator_ids: number[];
  watcher_ids: number[];
  recordings: ServiceRecording[];
};

/**
 * Used twice: for a new conference, and by PUT to reset what its body leaves out. A field added
 * here is therefore also reset by each PUT that does not name it.
 */
const DEFAULTS = {
  description: null,
  conference_type: "scheduled",
  bbb_server_id: 1,
  recording_mode: "possible",
  access_level: "group_members",
  scheduled_at: null,
  duration_minutes: 60,
  recurrence_rule: null,
  max_participants: null,
  welcome_message: null,
  guest_password: null,
  notify_on_start: true,
} as const;

/**
 * The given fields are spread last and win over the defaults, so an import can start as ended. The
 * create route puts title and owner after the body for the same reason: a body with its own
 * `owner_id` does not change the owner.
 */
export function addConference(
  group: Group,
  fields: Partial<Conference> & { title: string; owner_id: number },
) {
  const now = timeOfChange(group);
  const conference: Conference = {
    id: nextId(group.conferences),
    uuid: randomUUID(),
    status: "upcoming",
    ...DEFAULTS,
    guest_link_hash: newHash(),
    moderator_link_hash: newHash(),
    moderator_ids: [],
    watcher_ids: [],
    recordings: [],
    created: now,
    updated_at: now,
    ...fields,
  };
  group.conferences.push(conference);
  return conference;
}

export const conferenceRoutes: Routes = {
  "GET /api/conferences": member(({ group, user, query }) => {
    // A missing or empty status lists conferences of every status.
    const status = query.get("status");
    const readable = group.conferences.filter((conference) => mayRead(conference, user.id));
    return listed(
      readable.filter((conference) => !status || conference.status === status),
      query,
    );
  }),

  "GET /api/conferences/front": member(({ group, user, query }) =>
    listed(
      group.conferences.filter(
        (conference) =>
          conference.access_level === "public" ||
          conference.access_level === "link" ||
          (conference.access_level === "invitation_only" && mayRead(conference, user.id)),
      ),
      query,
    ),
  ),

  "POST /api/conferences": member(
    ({ group, user, body }) =>
      new Reply(
        201,
        detail(group, addConference(group, { ...body, title: text(body, "title"), owner_id: user.id })),
      ),
  ),

  /** A meeting that was recorded elsewhere. */
  "POST /api/conferences/import": member(({ group, user, body, origin }) => {
    const playbackUrl = text(body, "playback_url");
    // The record id is forty hex digits, a hyphen and a number, wherever they stand in the
    // address. Without one there is nothing to import, and no conference is created.
    const recordId = playbackUrl.match(/[0-9a-f]{40}-\d+/)?.[0];
    if (!recordId) throw new Refusal(404, "No BBB recording found for this URL");
    const title = typeof body.title === "string" && body.title ? body.title : "Импортированная встреча";
    // Imported as ended, so `join` refuses it until someone comes through the moderator link.
    const conference = addConference(group, { title, owner_id: user.id, status: "ended" });
    addRecording(group, conference, {
      bbb_record_id: recordId,
      playback_url: playbackUrl,
      media_url: `${origin}/media`,
    });
    return new Reply(201, detail(group, conference));
  }),

  "GET /api/bbb-servers": member(() => ({ servers: [{ id: 1, name: "Основной", is_active: true }] })),

  "GET /api/conferences/guest/:hash": open((call) => linkInfo(byLink(call, "guest_link_hash"))),
  "GET /api/conferences/moderator/:hash": open((call) => linkInfo(byLink(call, "moderator_link_hash"))),

  "POST /api/conferences/guest/:hash/join": open((call) => {
    const conference = byLink(call, "guest_link_hash");
    // A conference without a password lets in anyone with the link. The comparison is strict: a
    // password sent as a number does not match the same digits stored as text.
    if (conference.guest_password && conference.guest_password !== call.body.password) {
      throw new Refusal(403, "Wrong password");
    }
    return join(call, conference, text(call.body, "full_name"));
  }),

  "POST /api/conferences/moderator/:hash/join": open((call) => {
    const conference = byLink(call, "moderator_link_hash");
    // A moderator starts the meeting, also one that has ended.
    conference.status = "live";
    // This has to follow the change of status, since `join` answers 410 for an ended conference.
    return join(call, conference, text(call.body, "full_name"));
  }),

  "POST /api/conferences/guest/:hash/claim": member((call) => {
    const conference = byLink(call, "guest_link_hash");
    // Only an invitation-only conference gets a new watcher here. Once added, the user may read
    // it, so a second claim does not add the id again.
    if (!mayRead(conference, call.user.id)) conference.watcher_ids.push(call.user.id);
    return { ok: true };
  }),

  "GET /api/conferences/:id": member((call) => detail(call.group, conferenceOf(call))),

  /** Replaces all of it: what the body leaves out is gone. */
  "PUT /api/conferences/:id": member((call) => {
    const { logout_url, ...fields } = call.body;
    // Later sources win: first the defaults, then the body, then the new date. A body with just a
    // title sets the duration back to 60 and clears the schedule and the guest password, while
    // fields outside the defaults, such as the link hashes and the recordings, keep their values
    // unless the body names them.
    const conference = Object.assign(conferenceOf(call), DEFAULTS, fields, {
      updated_at: timeOfChange(call.group),
    });
    return detail(call.group, conference);
  }),

  "DELETE /api/conferences/:id": member((call) => {
    // `conferenceOf` returns the very element of the list, so `indexOf` finds it; a refusal is
    // thrown before anything is removed.
    call.group.conferences.splice(call.group.conferences.indexOf(conferenceOf(call)), 1);
    return new Reply(204);
  }),

  "POST /api/conferences/:id/join": member((call) => {
    const conference = conferenceOf(call);
    // The first moderator to come starts the meeting. Others may join an upcoming one without
    // changing its status, and an ended one stays ended here, unlike with the moderator link.
    if (isModerator(conference, call.user.id) && conference.status === "upcoming") conference.status = "live";
    return join(call, conference, call.user.name);
  }),

  "POST /api/conferences/:id/end": member((call) => {
    const conference = conferenceOf(call);
    if (conference.status !== "live") throw new Refusal(409, "Conference is not live");
    Object.assign(conference, { status: "ended", updated_at: timeOfChange(call.group) });
    return { ok: true };
  }),

  "POST /api/conferences/:id/guest-link": member((call) => {
    const conference = conferenceOf(call);
    // The old hash is overwritten, so the earlier link no longer finds the conference and gets a
    // 404.
    conference.guest_link_hash = newHash();
    return { guest_url: `/g/${call.group.short_name}/conferences/guest/${conference.guest_link_hash}` };
  }),

  "POST /api/conferences/:id/moderator-link": member((call) => {
    const conference = conferenceOf(call);
    conference.moderator_link_hash = newHash();
    return {
      moderator_url: `/g/${call.group.short_name}/conferences/moderator/${conference.moderator_link_hash}`,
    };
  }),

  // Before the members, whose path would fit as well.
  ...tagLinkRoutes("conferences"),

  "GET /api/conferences/:id/recordings": member((call) => conferenceOf(call).recordings),

  "POST /api/conferences/:id/recordings/sync": member((call) => {
    // Called for its refusals alone; the result is not needed.
    conferenceOf(call);
    return new Reply(202, { status: "started" });
  }),

  "POST /api/conferences/:id/recordings/transcribe-all": member((call) => {
    const { recordings } = conferenceOf(call);
    // A transcript still in progress counts as present. Of three recordings with one transcript,
    // two are queued and one is skipped. The list is made before `transcribe` fills in the others.
    const due = recordings.filter(({ transcript }) => !transcript);
    const queued = due.map((recording) => ({
      recording_id: recording.id,
      document_id: transcribe(recording),
    }));
    return new Reply(202, { queued, skipped: recordings.length - due.length });
  }),

  "POST /api/conferences/:id/recordings/:recordingId/transcribe": member((call) => {
    const recording = recordingOf(call);
    // Just a running transcription blocks a new one; a finished transcript is replaced and starts
    // again from zero.
    if (recording.transcript?.status === "processing") {
      throw new Refusal(409, "Transcription is already running");
    }
    const document_id = transcribe(recording);
    return new Reply(202, { document_id, recording_id: recording.id, status: "processing" });
  }),

  "PATCH /api/conferences/:id/recordings/:recordingId": member((call) => {
    const recording = recordingOf(call);
    // A switch that ignores the body: any state other than published becomes published.
    recording.state = recording.state === "published" ? "unpublished" : "published";
    return { state: recording.state };
  }),

  "DELETE /api/conferences/:id/recordings/:recordingId": member((call) => {
    const { recordings } = conferenceOf(call);
    recordings.splice(recordings.indexOf(recordingOf(call)), 1);
    return new Reply(204);
  }),

  "POST /api/conferences/:id/:role": member((call) => {
    const { id } = find(call.group.users, String(call.body.user_id), "User");
    const members = membersOf(call);
    // Keeps a user from standing twice in one list, so that a single removal is enough. The same
    // user may still be both moderator and watcher.
    if (members.includes(id)) throw new Refusal(409, "User is already a member");
    members.push(id);
    return new Reply(201, { id: members.length, conference_id: conferenceOf(call).id, user_id: id });
  }),

  "DELETE /api/conferences/:id/:role/:userId": member((call) => {
    const members = membersOf(call);
    // An id that is not a number becomes NaN, which `indexOf` does not find, so it ends in the
    // same 404 as an unknown member.
    const index = members.indexOf(Number(call.params.userId));
    if (index < 0) throw new Refusal(404, "Member not found");
    members.splice(index, 1);
    return new Reply(204);
  }),
};

export function addRecording(
  group: Group,
  conference: Conference,
  fields: Partial<ServiceRecording> & { bbb_record_id: string },
) {
  // The id comes from a counter of the group and not from the list, so deleting a recording does
  // not free its number. The start falls back to the scheduled time when the fields bring none.
  conference.recordings.push({
    id: ++group.lastRecordingId,
    state: "published",
    started_at: conference.scheduled_at,
    ended_at: null,
    duration_seconds: null,
    playback_url: null,
    participants_count: null,
    updated_at: conference.updated_at,
    transcript: null,
    media_url: null,
    media_duration_seconds: null,
    ...fields,
  });
}

/**
 * The gate for access by id: the lookup comes first, then the right to read. Handlers that change
 * something rely on it too and do not check for ownership themselves.
 */
function conferenceOf({ group, user, params }: MemberCall) {
  const conference = find(group.conferences, params.id, "Conference");
  if (!mayRead(conference, user.id)) throw new Refusal(403, "Access denied");
  return conference;
}

function recordingOf(call: MemberCall) {
  return find(conferenceOf(call).recordings, call.params.recordingId, "Recording");
}

function membersOf(call: MemberCall) {
  const { role } = call.params;
  // The role comes from the path and picks the list, so other words are refused here. The returned
  // array belongs to the conference, and callers add to it or cut from it directly.
  if (role !== "moderators" && role !== "watchers") throw new Refusal(404, "Not Found");
  return conferenceOf(call)[role === "moderators" ? "moderator_ids" : "watcher_ids"];
}

/**
 * Knowing the hash is enough here, whatever the access level. The kind keeps the two links apart:
 * a guest hash does not open the moderator routes.
 */
function byLink({ group, params }: GroupCall, kind: "guest_link_hash" | "moderator_link_hash") {
  const conference = group.conferences.find((candidate) => candidate[kind] === params.hash);
  if (!conference) throw new Refusal(404, "Conference not found");
  return conference;
}

/**
 * Tells a visitor that a password is needed, without sending the password.
 */
function linkInfo(conference: Conference) {
  const { id, title, status, scheduled_at, description, conference_type, guest_password } = conference;
  return {
    id,
    title,
    status,
    scheduled_at,
    description,
    conference_type,
    requires_password: Boolean(guest_password),
  };
}

function join({ group, origin }: GroupCall, conference: Conference, fullName: string) {
  if (conference.status === "ended") throw new Refusal(410, "Conference has already ended");
  return { url: roomUrl(origin, group, conference, fullName) };
}

function listed(conferences: Conference[], query: URLSearchParams) {
  const page = pageOf(conferences, query);
  // Works on copies, so the transcripts vanish from the reply while the stored recordings keep
  // them. It runs after paging and touches the rows of one page.
  const items = page.items.map(({ guest_link_hash, moderator_link_hash, owner_id, ...conference }) => ({
    ...conference,
    recordings: conference.recordings.map((recording) => ({ ...recording, transcript: null })),
  }));
  return { ...page, items };
}

function detail({ users }: Group, { moderator_ids, watcher_ids, owner_id, ...conference }: Conference) {
  // The people come in the order of the group's users, not in the order they were added, and an id
  // without a user is left out.
  const members = (ids: number[]) =>
    users.filter(({ id }) => ids.includes(id)).map(({ id, name, email }) => ({ id, name, email }));
  return { ...conference, moderators: members(moderator_ids), watchers: members(watcher_ids) };
}

/**
 * Membership matters for invitation-only conferences alone; at the other access levels any user
 * passes.
 */
function mayRead(conference: Conference, userId: number) {
  if (conference.access_level !== "invitation_only" || isModerator(conference, userId)) return true;
  return conference.watcher_ids.includes(userId);
}

/**
 * The owner counts as a moderator without being in the list.
 */
function isModerator({ owner_id, moderator_ids }: Conference, userId: number) {
  return owner_id === userId || moderator_ids.includes(userId);
}

/** The text document comes when the transcript is done; its id is known before. */
function transcribe(recording: ServiceRecording) {
  // Derived from the recording, so it is known at once and stays the same on a second run:
  // recording 7 gives 1007.
  const document_id = 1000 + recording.id;
  recording.transcript = { document_id, status: "processing", progress: { completed: 0, total: 4 } };
  return document_id;
}

/**
 * A UUID without its hyphens: 32 hex digits that fit into a path.
 */
const newHash = () => randomUUID().replaceAll("-", "");
