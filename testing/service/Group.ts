import type { ApiKey, Fact } from "./accounts.ts";
import type { Article } from "./articles.ts";
import type { Conference } from "./conferences.ts";
import type { Dialog } from "./dialogs.ts";
import type { Archive } from "./documentFiles.ts";
import type { Document } from "./documents.ts";
import type { ReadyAnswer } from "./findAnswer.ts";
import type { Job, Script } from "./Job.ts";
import type { Tag, TagLink } from "./tags.ts";
import type { LoginLink, Role, User } from "./users.ts";

/** Everything that the service knows of one group. Row ids count from 1 in every group. */
export type Group = ReturnType<typeof emptyGroup>;

export function emptyGroup(short_name: string, display_name: string) {
  return {
    short_name,
    display_name,
    registration: "open" as "open" | "invite" | "closed",
    inviteCode: "",
    /** Session cookie to user id. Empty it, and every client has to sign in again. */
    sessions: new Map<string, number>(),
    passwords: new Map<number, string>(),
    users: [] as User[],
    roles: [] as Role[],
    apiKeys: [] as ApiKey[],
    facts: [] as Fact[],
    loginLinks: [] as LoginLink[],
    tags: [] as Tag[],
    tagLinks: [] as TagLink[],
    articles: [] as Article[],
    documents: [] as Document[],
    archives: [] as Archive[],
    conferences: [] as Conference[],
    lastRecordingId: 0,
    dialogs: [] as Dialog[],
    lastMessageId: 0,
    jobs: [] as Job[],
    /** What becomes of the next questions and resumed runs, one after another; then the assistant answers itself. */
    scripts: [] as Script[],
    readyAnswers: [] as ReadyAnswer[],
    /** They know nothing of the documents after this one. */
    lastReadyDocument: 0,
    /** How far the clock of the service is ahead of that of this machine. */
    clockAheadMs: 0,
    lastChangeMs: 0,
  };
}

/** The time of a change, by the clock of the service. No two changes have the same. */
export function timeOfChange(group: Group) {
  group.lastChangeMs = Math.max(Date.now() + group.clockAheadMs, group.lastChangeMs + 1);
  return new Date(group.lastChangeMs).toISOString();
}
