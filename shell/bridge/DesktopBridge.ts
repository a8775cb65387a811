import type { TabRef, TabView } from "../../src/domain/utils/tabView.ts";
import type { EventChannel } from "../desktop/channelNames.ts";
import type { PageTransport } from "../desktop/page/messages.ts";
import type { CHANNELS, Id, ScreenPoint } from "./channels.ts";

export type PageFacts = { platform: string; versions: Record<string, string>; line: string | null };

/** The object `desktop` of every application window: the only road from its screens to the main process. */
export type DesktopBridge = ReturnType<typeof makeDesktopBridge>;

/** Runs in the page as text, so it uses nothing but its arguments and what a page offers. */
export function makeDesktopBridge(transport: PageTransport, facts: PageFacts, channels: typeof CHANNELS) {
  const { invoke, send } = transport;
  const emptyToNull = <Value>(value: Value) => value || null;
  const absentToNull = <Value>(value: Value) => value ?? null;
  const textOr = (value: unknown, otherwise: string) =>
    typeof value === "string" && value !== "" ? value : otherwise;

  /** Events that come while nobody listens wait for the next one who does. */
  function makeIpcBus<Event>(channel: EventChannel<Event>) {
    type Subscriber = (event: Event) => void;
    const subscribers = new Set<Subscriber>();
    const queue: Event[] = [];

    // A subscriber that throws must not cost the others their event.
    const hand = (event: Event, subscriber: Subscriber) => {
      try {
        subscriber(event);
      } catch {}
    };

    transport.on(channel, (event) => {
      if (subscribers.size === 0) queue.push(event);
      for (const subscriber of [...subscribers]) {
        if (subscribers.has(subscriber)) hand(event, subscriber);
      }
    });

    return (subscriber: Subscriber) => {
      const waiting = subscribers.size === 0 ? queue.splice(0) : [];
      subscribers.add(subscriber);
      for (const event of waiting) hand(event, subscriber);
      return () => {
        subscribers.delete(subscriber);
      };
    };
  }

  return Object.freeze({
    ...facts,
    async domain(command: string, payload?: unknown) {
      const reply = await invoke(channels.domainCall, { command, payload });
      if (reply?.ok !== false) return reply?.data;
      const error = new Error(textOr(reply.error?.message, "Ошибка"));
      error.name = textOr(reply.error?.name, "Error");
      throw error;
    },
    onDeepLink: makeIpcBus(channels.deepLink),
    onChatEvent: makeIpcBus(channels.chatEvent),
    onVoiceEvent: makeIpcBus(channels.voiceEvent),
    onPushEvent: makeIpcBus(channels.pushEvent),
    onUpdateEvent: makeIpcBus(channels.updateEvent),
    pickFiles: ({ archivesFirst = false } = {}) => invoke(channels.pickFiles, { archivesFirst }),
    setAppBadge: (count: number, overlayDataUrl: string | null) =>
      invoke(channels.setAppBadge, { count, overlayDataUrl }),
    copyToSystemClipboard: (text: string) => invoke(channels.copyToClipboard, text),
    openInBrowser: (url: string) => invoke(channels.openInBrowser, url),
    popOutTab: (view: TabView, title: string, group: string | null, link?: string) =>
      invoke(channels.popOutTab, { view, title, group: emptyToNull(group), link }),
    popOutTabAt: (view: TabView, title: string, group: string | null, at: ScreenPoint | null) =>
      invoke(channels.popOutTabAt, { view, title, group: emptyToNull(group), at: emptyToNull(at) }),
    onTabsReturn: makeIpcBus(channels.tabsReturn),
    onOpenConferenceLink: makeIpcBus(channels.openConferenceLink),
    /** Without `group` the room is one of the group that the window shows. */
    openConferenceRoom: (url: string, localId?: Id, serverId?: Id, title?: string, group?: string) =>
      invoke(channels.openConferenceRoom, {
        url: String(url ?? ""),
        localId: absentToNull(localId),
        serverId: absentToNull(serverId),
        title: emptyToNull(title),
        group,
      }),
    onConferenceRoomClosed: makeIpcBus(channels.conferenceRoomClosed),
    focusConferenceRoom: (localId?: Id, serverId?: Id, meetingId?: Id) =>
      invoke(channels.focusConferenceRoom, {
        localId: absentToNull(localId),
        serverId: absentToNull(serverId),
        meetingId: absentToNull(meetingId),
      }),
    livePopoutTabs: () => invoke(channels.livePopouts),
    focusAppWindow: (windowId: number) => invoke(channels.focusWindow, { windowId }),
    reportOpenEntity: (kind: string | null, id?: Id, title?: string) =>
      send(channels.reportOpenEntity, {
        kind: emptyToNull(kind),
        id: absentToNull(id),
        title: emptyToNull(title),
      }),
    findOpenEntity: (kind: string, id: Id) =>
      invoke(channels.findOpenEntity, { kind: emptyToNull(kind), id: absentToNull(id) }),
    closeConferenceRooms: (localId?: Id, serverId?: Id, notice?: "ended" | "deleted" | null) =>
      invoke(channels.closeConferenceRooms, {
        localId: absentToNull(localId),
        serverId: absentToNull(serverId),
        notice: absentToNull(notice),
      }),
    onTabsAdopt: makeIpcBus(channels.tabsAdopt),
    reportActiveGroup: (group: string | null) =>
      send(channels.reportActiveGroup, { group: emptyToNull(group) }),
    reportTabsState: (items: TabRef[]) =>
      send(channels.reportTabsState, { items: Array.isArray(items) ? items : [] }),
    setWindowGroup: (group: string | null) => invoke(channels.setWindowGroup, { group: emptyToNull(group) }),
  });
}
