import { meetingIdOf } from "../../src/domain/utils/meetingIdOf.ts";
import { withoutMarksAndGaps } from "../../src/domain/utils/withoutMarksAndGaps.ts";
import { CHANNELS, type Id } from "../bridge/channels.ts";
import type { DesktopShell, DesktopWindow } from "../desktop/DesktopShell.ts";
import { raise, type WindowRegistry } from "../windows/WindowRegistry.ts";
import { type CloseReason, Room } from "./Room.ts";
import { type RoomIds, roomKeysOf } from "./roomRules.ts";

type OpenRoom = { room: Room; group: string | null; keys: string[] };
type Closed = { localId: Id; serverId: Id; reason: CloseReason; comesBack: boolean };

const CLOSING_SOON = "Окно закроется автоматически";
const NOTICES = {
  ended: { title: "Видеоконференция завершена", subtitle: CLOSING_SOON },
  deleted: { title: "Видеоконференция удалена", subtitle: CLOSING_SOON },
};

/** Lets the pages of the application open, find and close rooms of conferences. `onEnter` is called as somebody goes into one. */
export function installRooms(shell: DesktopShell, windows: WindowRegistry, onEnter = () => {}) {
  const openRooms = new Set<OpenRoom>();
  /** Counts what was to come to the front, new rooms among it. Only the last one is insisted on. */
  let lastWish = 0;

  /** Rooms of the group that bear one of the keys, in the order of the keys. */
  function findRooms(keys: string[], group: string | null) {
    const live = [...openRooms].filter(({ room }) => room.isLive);
    const found = keys.flatMap((key) =>
      // Conferences of other groups have the same numbers, but no two meetings have one id.
      live.filter((open) => open.keys.includes(key) && (open.group === group || key.startsWith("m"))),
    );
    return [...new Set(found.map(({ room }) => room))];
  }

  shell.handle(CHANNELS.openConferenceRoom, async (wanted, pageId) => {
    const { url, title } = wanted;
    if (typeof url !== "string" || !/^https?:/i.test(url) || !URL.canParse(url)) {
      return { ok: false, error: "bad-url" };
    }
    onEnter();
    const { localId, serverId } = toIds(wanted);
    const group = typeof wanted.group === "string" ? wanted.group : windows.groupOf(pageId);
    const keys = roomKeysOf({ localId, serverId, meetingId: meetingIdOf(url) });
    if (findRooms(keys, group).length > 0) return { ok: true, alreadyOpen: true };

    const room = new Room({
      shell,
      url,
      title: typeof title === "string" ? withoutMarksAndGaps(title) : null,
      showOpener: () => {
        const opener = findOpenerWindow(pageId);
        if (opener) raise(opener);
      },
      isInOtherRoom: isInRoom,
      onClosed: ({ reason, comesBack, isQuitting }) => {
        const isNewest = [...openRooms].at(-1) === open;
        if (openRooms.delete(open)) {
          ifOpened(() => notifyOpener(pageId, group, { localId, serverId, reason, comesBack }));
        }
        // The quit asks in the next room, which must stay in front, and so must one that was opened meanwhile.
        if (isQuitting) shell.quit();
        else if (comesBack && isNewest) ifOpened(focusOpener);
      },
    });
    const focusOpener = () => {
      const opener = findOpenerWindow(pageId);
      if (opener) focusAppTo(opener);
    };
    // Without a browser for the room, the page that asked hands the address to that of the system.
    const ifOpened = (action: () => void) => void room.opened.then(action, () => {});
    const open = { room, group, keys };
    openRooms.add(open);
    lastWish += 1;
    await room.opened;
    return { ok: true };
  });

  shell.handle(CHANNELS.focusConferenceRoom, (ids, pageId) => {
    const [room] = findRooms(roomKeysOf(toIds(ids)), windows.groupOf(pageId));
    if (!room) return { ok: false, error: "not-open" };
    focusAppTo(room.window);
    return { ok: true };
  });

  shell.handle(CHANNELS.closeConferenceRooms, (wanted, pageId) => {
    const { localId, serverId } = toIds(wanted);
    const notice = wanted.notice === "ended" || wanted.notice === "deleted" ? NOTICES[wanted.notice] : null;
    const group = windows.groupOf(pageId);
    const rooms = findRooms(roomKeysOf({ localId, serverId }), group);
    for (const room of rooms) room.close(notice);
    if (rooms.length > 0) {
      const asking = notifyOpener(pageId, group, { localId, serverId, reason: "closed", comesBack: true });
      if (asking) focusAppTo(asking);
    }
    return { ok: true, closed: rooms.length };
  });

  /** Whether the user works in a meeting, and not only reads why one closes. */
  const isInRoom = () => [...openRooms].some(({ room }) => room.isLive && room.hasUser());

  /** Some desktops give the focus to another application when a window goes, and ignore the first wish to have it back. */
  function focusAppTo(window: DesktopWindow) {
    lastWish += 1;
    const wish = lastWish;
    raise(window);
    for (const delayMs of [150, 450]) {
      setTimeout(() => {
        if (wish === lastWish && !window.isDestroyed() && !window.isFocused() && !isInRoom()) raise(window);
      }, delayMs);
    }
  }

  /** The main window takes the place of one that has closed. */
  function findOpenerWindow(pageId: number) {
    return shell.windows().find(({ page }) => page.id === pageId) ?? windows.mainWindow;
  }

  function notifyOpener(pageId: number, group: string | null, closed: Closed) {
    const window = findOpenerWindow(pageId);
    if (!window) return null;
    const shown = windows.groupOf(window.page.id);
    // In another group the same numbers lead to another conference.
    if (!group || !shown || group === shown) window.page.send(CHANNELS.conferenceRoomClosed, closed);
    return window;
  }

  return {
    /** Rooms of all conferences and groups count when none is named. */
    isRoomOpen: (serverId: string | null, group: string | null) =>
      [...openRooms].some(
        (open) =>
          open.room.isLive &&
          (serverId === null || open.keys.includes(`s${serverId}`)) &&
          (group === null || open.group === group),
      ),

    /** Whoever uses the group next would speak there under the name of the user before. */
    closeRoomsOf(group: string) {
      for (const open of [...openRooms].filter((open) => open.group === group && open.room.isLive)) {
        // Nobody is told of its end: the next user's conferences have other numbers.
        openRooms.delete(open);
        open.room.close(null);
      }
    },
  };
}

/** What a page says is checked before it is worked with. */
function toIds({ localId, serverId, meetingId }: { [Name in keyof RoomIds]?: unknown }) {
  const toId = (value: unknown) => (typeof value === "number" || typeof value === "string" ? value : null);
  return { localId: toId(localId), serverId: toId(serverId), meetingId: toId(meetingId) };
}
