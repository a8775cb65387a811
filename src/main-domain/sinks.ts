import {
  currentWindowGroup,
  isGroupWorkOver,
  withWindowGroup,
} from "../domain/services/groups/WindowGroupContext.ts";
import type { PushTransport } from "../domain/services/push/PushSubscriptions.ts";
import type { UpdateTransport } from "../domain/services/updates/UpdateTransport.ts";
import { type ChatEvents, type EventSink, emitInto, type VoiceEvents } from "../domain/utils/bridgeEvents.ts";

// The domain layer sends nothing to a window and touches no desktop service itself: whatever leaves it goes
// through these places, which the main process fills right after loading the layer. Until then they do nothing,
// so the layer also runs alone.

/**
 * Tells whether a room window of a conference (by its server id, or of any without one) is open; null when nobody can
 * tell. The ids repeat in every group: only rooms of the given one count, or those of all groups when there is none.
 */
export type ConferenceRoomProbe = {
  isRoomOpen: ((serverId: string | null, group: string | null) => boolean) | null;
};

export type ShortcutPlace = { place: string; action: string };

export type ShortcutsTransport = {
  status(): Promise<ShortcutsStatus>;
  set(change: ShortcutPlace): Promise<ShortcutsResult>;
  autostartSet(change: { enabled: boolean }): Promise<ShortcutsResult>;
};

export type ShortcutsStatus = {
  platform?: string;
  desktop?: { exists: boolean };
  /** With `isInstalled` the application's package has put an entry there for everybody. */
  menu?: { exists: boolean; isInstalled: boolean };
  /** Names of the two places for the user. */
  labels?: { desktop: string; menu: string };
  /** Where the desktop lets no program pin itself, the hint tells the user how he does it. */
  taskbar?: { supported: boolean; pinned: boolean | null; hint?: string };
  autostart?: { supported: boolean; enabled: boolean };
};
export type ShortcutsResult = { ok: boolean; error?: string };

/** Puts the window of a page into full screen or out of it, and tells its state right afterwards. */
export type FullScreenSwitch = (pageId: number | null, on: boolean) => boolean;

const refuse = async () => ({ ok: false as const });
const ignore = () => {};

const installed = {
  chatEventSink: ignore as EventSink<ChatEvents>,
  voiceEventSink: ignore as EventSink<VoiceEvents>,
  pushTransport: {
    startService: ignore,
    stopService: ignore,
    catchUp: async () => true,
    tell: ignore,
  } as PushTransport,
  conferenceRoomProbe: { isRoomOpen: null } as ConferenceRoomProbe,
  updateTransport: {
    checkNow: async () => ({ status: "no-data" }),
    getState: async () => ({}),
    downloadAndInstall: refuse,
    openInstaller: refuse,
    showInFolder: refuse,
    installCommand: refuse,
    installNow: refuse,
  } as UpdateTransport,
  shortcutsTransport: {
    status: async () => ({}),
    set: async () => ({ ok: false, error: "Недоступно" }),
    autostartSet: async () => ({ ok: false, error: "Недоступно" }),
  } as ShortcutsTransport,
  fullScreenSwitch: (() => false) as FullScreenSwitch,
  syncSoon: ignore as (group: string) => void,
};

export function setChatEventSink(sink: EventSink<ChatEvents> | null | undefined) {
  installed.chatEventSink = typeof sink === "function" ? sink : ignore;
}

export function setVoiceEventSink(sink: EventSink<VoiceEvents> | null | undefined) {
  installed.voiceEventSink = typeof sink === "function" ? sink : ignore;
}

export function setPushTransport(transport: PushTransport | null | undefined) {
  if (transport) installed.pushTransport = transport;
}

export function setConferenceRoomProbe(probe: ConferenceRoomProbe | null | undefined) {
  if (probe) installed.conferenceRoomProbe = probe;
}

export function setUpdateTransport(transport: UpdateTransport | null | undefined) {
  if (transport) installed.updateTransport = transport;
}

export function setShortcutsTransport(transport: ShortcutsTransport | null | undefined) {
  if (typeof transport?.status === "function") installed.shortcutsTransport = transport;
}

export function setFullScreenSwitch(fullScreenSwitch: FullScreenSwitch) {
  installed.fullScreenSwitch = fullScreenSwitch;
}

export function setSyncSoon(syncSoon: (group: string) => void) {
  installed.syncSoon = syncSoon;
}

/**
 * Tells the windows what happened. The main process sends the event to the windows of the group in whose
 * context it is emitted, or to all when there is none.
 */
export const emitChatEvent = emitInto<ChatEvents>((event) => {
  // The windows of the group are another user's by then.
  if (!isGroupWorkOver()) installed.chatEventSink(event);
});

/** Tells the main window how the voices fare. */
export const emitVoiceEvent = emitInto<VoiceEvents>((event) => installed.voiceEventSink(event));

/** Every window reads its groups again, whichever group the change came from. */
export function announceGroupsChanged() {
  withWindowGroup(null, () => emitChatEvent("groups-changed", {}));
}

/** Every window starts afresh: the rows that it shows may have been replaced under it. */
export function announceRestoredData(groups: string[]) {
  withWindowGroup(null, () => emitChatEvent("data-restored", { groups }));
  // What was not sent yet when the backup was made waits there again, perhaps in groups that no window shows.
  for (const group of groups) withWindowGroup(group, syncSoon);
}

/** Nothing of the user before may stay on view, nor in the memory of a page. */
export function announceReplacedUser(group: string) {
  withWindowGroup(null, () => emitChatEvent("user-replaced", { group }));
}

/** The main window asks what was found. */
export function announceDamage() {
  withWindowGroup(null, () => emitChatEvent("data-damaged", {}));
}

/** What happened in the group behind the user's back comes like the notifications from its server. */
export function tellUser(news: { title: string; message: string }) {
  if (!isGroupWorkOver()) installed.pushTransport.tell({ ...news, group: currentWindowGroup() });
}

export const pushTransport = () => installed.pushTransport;
export const isRoomOpen = (serverId: string | null, group: string | null) =>
  installed.conferenceRoomProbe.isRoomOpen?.(serverId, group) ?? false;
export const updateTransport = () => installed.updateTransport;
export const shortcutsTransport = () => installed.shortcutsTransport;
export const fullScreenSwitch = () => installed.fullScreenSwitch;

/** Has the group synced within a minute, and again and again until its server is reached. */
export function syncSoon() {
  const group = currentWindowGroup();
  if (group && !isGroupWorkOver()) installed.syncSoon(group);
}
