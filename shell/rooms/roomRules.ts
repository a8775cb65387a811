import type { Id } from "../bridge/channels.ts";

export type RoomIds = { localId?: Id | undefined; serverId?: Id | undefined; meetingId?: Id | undefined };

/** The client's own internal pages, which do not lead out of a meeting. */
const INTERNAL_PAGE = /^(about|blob|data|devtools|file|chrome|chrome-error):/i;
const ROOM_PERMISSIONS = ["media", "fullscreen", "pointerLock"];

/** With the port unless it is the usual one; null for what is no address. */
export const hostOf = (url: string) => URL.parse(url)?.host ?? null;

/** Under these a room is known, whichever way somebody comes to it. */
export function roomKeysOf({ localId, serverId, meetingId }: RoomIds) {
  const key = (letter: string, id: Id | undefined) => (id === null || id === undefined ? [] : [letter + id]);
  return [...key("l", localId), ...key("s", serverId), ...key("m", meetingId || null)];
}

/** Whether an address lies outside the meeting, so that going there means leaving it. */
export function isRoomExitNavigation(roomHost: string | null, url: string) {
  if (!roomHost || INTERNAL_PAGE.test(url)) return false;
  const host = hostOf(url);
  return Boolean(host) && host !== roomHost;
}

export const isRoomPermissionAllowed = (name: string) => ROOM_PERMISSIONS.includes(name);

export const isRoomPopupUrl = (url: string) => /^https?:/i.test(url);
