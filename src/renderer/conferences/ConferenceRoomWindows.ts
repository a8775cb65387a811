import { closeConferenceRooms, focusConferenceRoom, openConferenceRoom } from "../lib/desktopBridge.ts";

type ConferenceIds = { localId?: number | null; serverId?: number | null };

/** A room is found by any of these. An invite link tells the id of the meeting, a row of the list the two others. */
export type RoomContext = ConferenceIds & {
  meetingId?: string | null;
  /** Another group than that of the window, as whose member the user enters. */
  viaGroup?: string | undefined;
};

// None of these fails: who asks for a room has nothing to put right.

/** A room that is already open stays where it is. Answers false when none was opened. */
export async function openConferenceRoomWindow(
  joinUrl: string,
  { localId, serverId, viaGroup }: RoomContext,
  title?: string | null,
) {
  try {
    const answer = await openConferenceRoom(joinUrl, localId, serverId, title ?? undefined, viaGroup);
    return answer.ok && { ok: true, alreadyOpen: answer.alreadyOpen === true };
  } catch {
    // One can take part in a browser as well: that is where the main process sends such a window.
    if (URL.canParse(joinUrl)) window.open(joinUrl, "_blank", "noopener");
    return false;
  }
}

/** Answers false when the room is not open any more. */
export async function focusConferenceRoomWindow({ localId, serverId, meetingId }: RoomContext) {
  const answer = await focusConferenceRoom(localId, serverId, meetingId).catch(() => null);
  return answer?.ok === true;
}

/** With a notice the room says what has happened before it closes. */
export function closeConferenceRoomWindows(
  { localId, serverId }: ConferenceIds,
  { notice = null }: { notice?: "ended" | "deleted" | null } = {},
) {
  closeConferenceRooms(localId, serverId, notice).catch(() => {});
}
