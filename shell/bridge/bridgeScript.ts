import type { PageTransport } from "../desktop/page/messages.ts";
import { CHANNELS } from "./channels.ts";
import type { DesktopBridge, DomainReply } from "./DesktopBridge.ts";

export type PageFacts = Pick<DesktopBridge, "platform" | "versions" | "line">;

/** The type of an answer is the promise of the channel's handler, which this side can only pass on. */
type Untyped<Bridge> = {
  [Member in keyof Bridge]: Bridge[Member] extends (...args: infer Args) => Promise<unknown>
    ? (...args: Args) => Promise<unknown>
    : Bridge[Member];
};

/** A function expression for the page: given its `PageTransport`, it answers the object `desktop`. */
export function bridgeScript(facts: PageFacts) {
  const args = [facts, CHANNELS].map((value) => JSON.stringify(value)).join(", ");
  return `(transport) => (${makeDesktopBridge})(transport, ${args})`;
}

/** Runs in the page as text, so it uses nothing but its arguments and what a page offers. */
export function makeDesktopBridge(
  transport: PageTransport,
  facts: PageFacts,
  channels: typeof CHANNELS,
): DesktopBridge {
  const { invoke, send } = transport;
  const emptyToNull = (value: unknown) => value || null;
  const absentToNull = (value: unknown) => value ?? null;
  const textOr = (value: unknown, otherwise: string) =>
    typeof value === "string" && value !== "" ? value : otherwise;

  /** Events that come while nobody listens wait for the next one who does. */
  function makeIpcBus<Event>(channel: string) {
    type Subscriber = (event: Event) => void;
    const subscribers = new Set<Subscriber>();
    const queue: Event[] = [];

    // A subscriber that throws must not cost the others their event.
    const hand = (event: Event, subscriber: Subscriber) => {
      try {
        subscriber(event);
      } catch {}
    };

    transport.on(channel, (message) => {
      const event = message as Event;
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

  async function domain(command: string, payload?: unknown) {
    const reply = (await invoke(channels.domainCall, { command, payload })) as DomainReply | undefined;
    if (reply?.ok !== false) return reply?.data;
    const error = new Error(textOr(reply.error?.message, "Ошибка"));
    error.name = textOr(reply.error?.name, "Error");
    throw error;
  }

  const bridge: Untyped<DesktopBridge> = {
    ...facts,
    domain,
    onDeepLink: makeIpcBus(channels.deepLink),
    onChatEvent: makeIpcBus(channels.chatEvent),
    onVoiceEvent: makeIpcBus(channels.voiceEvent),
    onPushEvent: makeIpcBus(channels.pushEvent),
    onUpdateEvent: makeIpcBus(channels.updateEvent),
    pickFiles: () => invoke(channels.pickFiles),
    setAppBadge: (count, overlayDataUrl) => invoke(channels.setAppBadge, { count, overlayDataUrl }),
    copyToSystemClipboard: (text) => invoke(channels.copyToClipboard, text),
    popOutTab: (view, title, group) => invoke(channels.popOutTab, { view, title, group: emptyToNull(group) }),
    popOutTabAt: (view, title, group, at) =>
      invoke(channels.popOutTabAt, { view, title, group: emptyToNull(group), at: emptyToNull(at) }),
    onTabsReturn: makeIpcBus(channels.tabsReturn),
    onOpenConferenceLink: makeIpcBus(channels.openConferenceLink),
    openConferenceRoom: (url, localId, serverId, title) =>
      invoke(channels.openConferenceRoom, {
        url: String(url ?? ""),
        localId: absentToNull(localId),
        serverId: absentToNull(serverId),
        title: emptyToNull(title),
      }),
    onConferenceRoomClosed: makeIpcBus(channels.conferenceRoomClosed),
    focusConferenceRoom: (localId, serverId, meetingId) =>
      invoke(channels.focusConferenceRoom, {
        localId: absentToNull(localId),
        serverId: absentToNull(serverId),
        meetingId: absentToNull(meetingId),
      }),
    livePopoutTabs: () => invoke(channels.livePopouts),
    focusAppWindow: (windowId) => invoke(channels.focusWindow, { windowId }),
    reportOpenEntity: (kind, id, title) =>
      send(channels.reportOpenEntity, {
        kind: emptyToNull(kind),
        id: absentToNull(id),
        title: emptyToNull(title),
      }),
    findOpenEntity: (kind, id) =>
      invoke(channels.findOpenEntity, { kind: emptyToNull(kind), id: absentToNull(id) }),
    closeConferenceRooms: (localId, serverId, notice) =>
      invoke(channels.closeConferenceRooms, {
        localId: absentToNull(localId),
        serverId: absentToNull(serverId),
        notice: absentToNull(notice),
      }),
    onTabsAdopt: makeIpcBus(channels.tabsAdopt),
    reportActiveGroup: (group) => send(channels.reportActiveGroup, { group: emptyToNull(group) }),
    reportTabsState: (items) => send(channels.reportTabsState, { items: Array.isArray(items) ? items : [] }),
    setWindowGroup: (group) => invoke(channels.setWindowGroup, { group: emptyToNull(group) }),
  };
  return Object.freeze(bridge) as DesktopBridge;
}
