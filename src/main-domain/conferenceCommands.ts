import type {
  ConferenceFilter,
  ConferenceForm,
  ConferenceRow,
} from "../domain/repositories/ConferenceRepository.ts";
import type { ConferenceRecordingRow } from "../domain/repositories/conferenceRecordings.ts";
import type { TagRow } from "../domain/repositories/TagRepository.ts";
import type { LinkKind } from "../domain/services/client/conferenceLinks.ts";
import type { LinkInfo, ServiceConference, VideoServer } from "../domain/services/client/conferences.ts";
import { comesLater } from "./comesLater.ts";

/** Ids are those of this computer, `recordingId`, `userId` and `documentId` those of the server. */
type Conference = { id: number };
type Recording = Conference & { recordingId: number };
type Member = Conference & { userId: number; role?: "moderator" | "watcher" };

export type ConferenceInviteBlock = {
  /** Null until the link is known. */
  guestUrl: string | null;
  moderatorUrl: string | null;
  /** Whether the user may change links, members and recordings. */
  canManageLinks: boolean;
};

export type ConferenceGetResult = ConferenceInviteBlock & {
  conference: ConferenceRow;
  recordings: ConferenceRecordingRow[];
  tags: TagRow[];
};

type ConferenceSave = {
  /** Null makes a new conference. */
  id?: number | null;
  fields?: ConferenceForm;
  /** Null leaves the tags as they are; without it the conference loses them all. */
  tagIds?: number[] | null;
  /** Only for a new conference. */
  moderatorIds?: number[];
  watcherIds?: number[];
};

type Recordings = { recordings: ConferenceRecordingRow[] };
type Room = { url: string };

/** An invite link and where it was found: through another connected group, without a session, or in the call's group. */
export type ConferenceLinkInfo = {
  kind: LinkKind;
  hash: string;
  group: string | null;
  info: LinkInfo | null;
  /** For a link that can be opened in a browser as well. */
  browserUrl: string | null;
  viaGroup?: string;
  viaGroupName?: string;
  anon?: { origin: string; group: string };
};

type LinkJoin = {
  url: string;
  fullName: string;
  password?: string;
  /** Where `conf.linkInfo` has found the link. */
  viaGroup?: string | null;
  anon?: { origin: string; group: string } | null;
};

export const CONFERENCE_COMMANDS = {
  "conf.list": comesLater<ConferenceFilter & { refresh?: boolean }, ConferenceRow[]>(),
  "conf.get": comesLater<Conference, ConferenceGetResult>(),
  "conf.save": comesLater<ConferenceSave, Conference>(),
  "conf.delete": comesLater<Conference, true>(),
  "conf.join": comesLater<Conference, Room>(),
  "conf.end": comesLater<Conference, { conference: ConferenceRow }>(),
  "conf.pullQuiet": comesLater<unknown, true>(),
  "conf.syncRecordings": comesLater<Conference, Recordings>(),
  "conf.bbbServers": comesLater<unknown, VideoServer[]>(),
  "conf.regenLink": comesLater<
    Conference & { kind: LinkKind },
    ConferenceInviteBlock & { conference: ConferenceRow }
  >(),
  "conf.recordingPublish": comesLater<Recording, Recordings>(),
  "conf.recordingDelete": comesLater<Recording, Recordings>(),
  "conf.transcribeRecording": comesLater<Recording, Recordings>(),
  "conf.transcribeAll": comesLater<Conference, Recordings & { skipped: number }>(),
  "conf.refreshRecordings": comesLater<Conference, Recordings>(),
  "conf.documentWebUrl": comesLater<{ documentId?: number | null }, string | null>(),
  "conf.memberAdd": comesLater<Member, { conference: ConferenceRow }>(),
  "conf.memberRemove": comesLater<Member, { conference: ConferenceRow }>(),
  "conf.import": comesLater<
    { playbackUrl: string; title?: string; description?: string },
    Conference & { conference: ConferenceRow }
  >(),
  "conf.linkInfo": comesLater<{ url: string }, ConferenceLinkInfo>(),
  "conf.linkJoin": comesLater<LinkJoin, Room>(),
  "conf.linkClaim": comesLater<{ url: string }, { ok: true }>(),
  "conf.front": comesLater<unknown, { items: ServiceConference[]; total: number }>(),
  "conf.frontJoin": comesLater<{ serverId: number }, Room>(),
};
