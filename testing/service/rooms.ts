import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { Conference } from "./conferences.ts";
import type { Group } from "./Group.ts";
import { find, type GroupCall, open, Reply, type Routes } from "./Route.ts";

const HTML = "text/html; charset=utf-8";

/** The client of a conference, as strict with other pages as the real one or stricter. */
const ROOM_HEADERS = {
  "Content-Type": HTML,
  "X-Frame-Options": "DENY",
  "Content-Security-Policy":
    "default-src 'none'; connect-src 'self'; media-src 'self'; script-src 'unsafe-inline'; " +
    "style-src 'unsafe-inline'; require-trusted-types-for 'script'; trusted-types 'none'",
};

export const roomRoutes: Routes = {
  "GET /room/:id": open((call) => {
    conferenceOf(call);
    return new Reply(200, readFileSync(join(import.meta.dirname, "room.html")), ROOM_HEADERS);
  }),

  "GET /room/:id/state": open((call) => {
    const { title, status, moderator_ids, watcher_ids } = conferenceOf(call);
    const names = new Map(call.group.users.map(({ id, name }) => [id, name]));
    return { title, status, people: [...moderator_ids, ...watcher_ids].flatMap((id) => names.get(id) ?? []) };
  }),

  "POST /room/:id/end": open((call) => {
    conferenceOf(call).status = "ended";
    return { ok: true };
  }),

  /** People who leave are sent to the site of the group, which lies on another host. */
  "GET /room/:id/leave": open(
    ({ origin }) => new Reply(302, "", { Location: `${origin.replace("127.0.0.1", "localhost")}/elsewhere` }),
  ),
};

/** The address of the room for somebody who joins. */
export function roomUrl(origin: string, group: Group, { id, uuid }: Conference, fullName: string) {
  const query = new URLSearchParams({ fullName, meetingID: uuid });
  return `${origin}/g/${group.short_name}/room/${id}?${query}`;
}

const conferenceOf = ({ group, params }: GroupCall) => find(group.conferences, params.id, "Conference");
