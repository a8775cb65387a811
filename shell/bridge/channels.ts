import type {
  BridgeEvent,
  ChatEvents,
  UpdateEvents,
  VoiceEvents,
} from "../../src/domain/utils/bridgeEvents.ts";
import type { TabRef } from "../../src/domain/utils/tabView.ts";
import { eventChannel, reportChannel, requestChannel } from "../desktop/channelNames.ts";

export type DomainRequest = { command: string; payload?: unknown };

export type DomainReply =
  { ok: true; data?: unknown } | { ok: false; error: { message?: string; name?: string } };

/** First "message" for every delivered push. "recorded" follows when the notification history has changed, also by a click. */
export type PushEvent = {
  kind: "message" | "recorded";
  id: string | null;
  body?: string;
  /** What it is about, where the sender names it. */
  subject?: string | null;
  /** Everybody there would hear what is read aloud. */
  isInConference?: boolean;
};

export type ScreenPoint = { x: number; y: number };

/** Ids are numbers in one window and text in another. */
export type Id = number | string | null;

type Done<Result = unknown> = { ok: true } & Result;
type Refusal = { ok: false; error: string };
type Group = { group: string | null };
type WindowId = { windowId: number };
type Conference = { localId: Id; serverId: Id };

/** Every channel between the pages and the main process: its name, and what goes over it. */
export const CHANNELS = {
  domainCall: requestChannel<DomainRequest, DomainReply>("domain:call"),
  pickFiles: requestChannel<{ archivesFirst: boolean }, { path: string }[]>("dialog:open-files"),
  setAppBadge: requestChannel<{ count: number; overlayDataUrl: string | null }, Done>("app:set-badge"),
  copyToClipboard: requestChannel<string, Done<{ verified: boolean; attempts: number }>>(
    "app:copy-to-clipboard",
  ),
  openInBrowser: requestChannel<string, Done>("app:open-in-browser"),

  /** The new window follows the link, which can name what only its own group knows by number. */
  popOutTab: requestChannel<TabRef & Group & { link?: string | undefined }, Done | Refusal>("tabs:pop-out"),
  popOutTabAt: requestChannel<
    TabRef & Group & { at: ScreenPoint | null },
    Done<{ adopted: boolean }> | Refusal
  >("tabs:pop-out-at"),
  livePopouts: requestChannel<undefined, Done<{ items: (TabRef & WindowId)[] }>>("tabs:live-popouts"),
  focusWindow: requestChannel<WindowId, Done | Refusal>("tabs:focus-window"),
  findOpenEntity: requestChannel<
    { kind: string | null; id: Id },
    Done<{ items: (WindowId & { title: string })[] }>
  >("tabs:find-open-entity"),
  setWindowGroup: requestChannel<Group, Done<Group>>("window:set-group"),
  reportActiveGroup: reportChannel<Group>("window:report-active-group"),
  reportTabsState: reportChannel<{ items: TabRef[] }>("tabs:report-state"),
  reportOpenEntity: reportChannel<{ kind: string | null; id: Id; title: string | null }>(
    "window:report-open-entity",
  ),

  openConferenceRoom: requestChannel<
    Conference & { url: string; title: string | null; group?: string | undefined },
    Done<{ alreadyOpen?: true }> | Refusal
  >("conf-room:open"),
  focusConferenceRoom: requestChannel<Conference & { meetingId: Id }, Done | Refusal>("conf-room:focus"),
  closeConferenceRooms: requestChannel<
    Conference & { notice: "ended" | "deleted" | null },
    Done<{ closed: number }>
  >("conf-room:close-for"),

  deepLink: eventChannel<string>("deep-link"),
  chatEvent: eventChannel<BridgeEvent<ChatEvents>>("chat:event"),
  voiceEvent: eventChannel<BridgeEvent<VoiceEvents>>("voice:event"),
  pushEvent: eventChannel<PushEvent>("push:event"),
  updateEvent: eventChannel<BridgeEvent<UpdateEvents>>("update:event"),
  tabsReturn: eventChannel<{ items: TabRef[] } & Group>("tabs:return"),
  tabsAdopt: eventChannel<TabRef>("tabs:adopt"),
  openConferenceLink: eventChannel<string>("open-conference-link"),
  /** Unless the user `comesBack` from the room, he works elsewhere and is to stay there. */
  conferenceRoomClosed: eventChannel<Conference & { reason: string; comesBack: boolean }>("conf-room:closed"),
};
