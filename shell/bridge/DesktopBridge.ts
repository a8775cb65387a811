import type { TabRef, TabView } from "../../src/domain/utils/tabView.ts";

export type BridgeEvent = { kind: string; payload?: unknown };

/** First "message" for every delivered push, then "recorded" when it entered the notification history. */
export type PushEvent = {
  kind: "message" | "recorded";
  id?: string | number | null;
  body?: string;
  subject?: unknown;
};

export type DomainRequest = { command: string; payload?: unknown };

export type DomainReply =
  { ok: true; data?: unknown } | { ok: false; error: { message?: string; name?: string } };

export type ScreenPoint = { x: number; y: number };

type Id = number | string | null;
type Listen<Event> = (callback: (event: Event) => void) => () => void;
type Refusal = { ok: false; error: string };

/** The object `desktop` of every application window: the only road from its screens to the main process. */
export type DesktopBridge = {
  platform: string;
  versions: Record<string, string>;
  line: string | null;
  domain: (command: string, payload?: unknown) => Promise<unknown>;
  onDeepLink: Listen<string>;
  onChatEvent: Listen<BridgeEvent>;
  onVoiceEvent: Listen<BridgeEvent>;
  onPushEvent: Listen<PushEvent>;
  onUpdateEvent: Listen<BridgeEvent>;
  pickFiles: () => Promise<{ path: string }[]>;
  setAppBadge: (count: number, overlayDataUrl: string | null) => Promise<{ ok: boolean }>;
  copyToSystemClipboard: (text: string) => Promise<{ ok: boolean; verified: boolean; attempts: number }>;
  popOutTab: (view: TabView, title: string, group: string | null) => Promise<{ ok: true } | Refusal>;
  popOutTabAt: (
    view: TabView,
    title: string,
    group: string | null,
    at: ScreenPoint | null,
  ) => Promise<{ ok: true; adopted: boolean } | Refusal>;
  onTabsReturn: Listen<{ items: TabRef[]; group: string | null }>;
  onOpenConferenceLink: Listen<string>;
  openConferenceRoom: (
    url: string,
    localId?: Id,
    serverId?: Id,
    title?: string,
  ) => Promise<{ ok: true; alreadyOpen?: true } | Refusal>;
  onConferenceRoomClosed: Listen<{ localId: Id; serverId: Id; reason: string }>;
  focusConferenceRoom: (localId?: Id, serverId?: Id, meetingId?: Id) => Promise<{ ok: true } | Refusal>;
  livePopoutTabs: () => Promise<{ ok: true; items: { windowId: number; title: string; view: TabView }[] }>;
  focusAppWindow: (windowId: number) => Promise<{ ok: true } | Refusal>;
  reportOpenEntity: (kind: string | null, id?: Id, title?: string) => void;
  findOpenEntity: (
    kind: string,
    id: Id,
  ) => Promise<{ ok: true; items: { windowId: number; title: string }[] }>;
  closeConferenceRooms: (
    localId?: Id,
    serverId?: Id,
    notice?: "ended" | "deleted" | null,
  ) => Promise<{ ok: true; closed: number }>;
  onTabsAdopt: Listen<TabRef>;
  reportActiveGroup: (group: string | null) => void;
  reportTabsState: (items: TabRef[]) => void;
  setWindowGroup: (group: string | null) => Promise<{ ok: true; group: string | null }>;
};
