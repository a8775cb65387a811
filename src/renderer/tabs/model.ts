import type { TabRef, TabView, ViewName } from "../../domain/utils/tabView.ts";

export type TabRecord = {
  id: string;
  /** "hub" for a home tab, else what the tab was opened as. */
  kind: ViewName | "content";
  /** Empty while nobody gave one. */
  title: string;
  view: TabView;
  /** The view that "back" returns to. */
  sectionFrom: ViewName;
  /** How often the tab was reloaded. */
  reloadSeq?: number;
};

/** The tabs of a window, never none; `activeTabId` always names one of them. */
export type TabsState = { tabs: TabRecord[]; activeTabId: string };

let lastTabNumber = 0;

const newTabId = () => `tab-${++lastTabNumber}`;

const HOME: Omit<TabRecord, "id"> = { kind: "hub", title: "", view: { name: "hub" }, sectionFrom: "hub" };

export function newHubTab(): TabRecord {
  return { id: newTabId(), ...HOME };
}

export function newTab({
  kind = "content",
  title = "",
  view = { name: "hub" },
  sectionFrom = "hub",
}: Partial<Omit<TabRecord, "id" | "reloadSeq">>): TabRecord {
  return { id: newTabId(), kind, title, view, sectionFrom };
}

// The functions below are the only way to change the tabs. Each gives back the very same state when there is nothing
// to change, so that nothing is drawn again.

export function addTab(state: TabsState, tab: TabRecord, { activate = true } = {}): TabsState {
  return { tabs: [...state.tabs, tab], activeTabId: activate ? tab.id : state.activeTabId };
}

/** Closing the active tab brings forward its right neighbour, at the right end the left one. */
export function closeTab(state: TabsState, id: string): TabsState {
  const index = indexOf(state, id);
  if (index < 0 || state.tabs.length === 1) return state;
  const tabs = state.tabs.toSpliced(index, 1);
  const neighbour = tabs[index] ?? tabs.at(-1);
  return { tabs, activeTabId: id === state.activeTabId && neighbour ? neighbour.id : state.activeTabId };
}

export function closeOtherTabs(state: TabsState, id: string): TabsState {
  const tabs = state.tabs.filter((tab) => tab.id === id);
  return tabs.length === 0 || state.tabs.length === 1 ? state : { tabs, activeTabId: id };
}

export function closeTabsToTheRight(state: TabsState, id: string): TabsState {
  const index = indexOf(state, id);
  if (index < 0 || index === state.tabs.length - 1) return state;
  const tabs = state.tabs.slice(0, index + 1);
  const activeStays = tabs.some((tab) => tab.id === state.activeTabId);
  return { tabs, activeTabId: activeStays ? state.activeTabId : id };
}

/** One home tab remains, under the id of the active tab. */
export function closeAllTabs(state: TabsState): TabsState {
  return { tabs: [{ id: state.activeTabId, ...HOME }], activeTabId: state.activeTabId };
}

export function activateTab(state: TabsState, id: string): TabsState {
  return id === state.activeTabId || indexOf(state, id) < 0 ? state : { ...state, activeTabId: id };
}

export function patchTab(state: TabsState, id: string, fields: Partial<Omit<TabRecord, "id">>): TabsState {
  const index = indexOf(state, id);
  const tab = state.tabs[index];
  return tab ? { ...state, tabs: state.tabs.with(index, { ...tab, ...fields }) } : state;
}

/** Leaves the active tab for the hub: closes it when another tab shows the hub, else turns it into the hub. */
export function goHome(state: TabsState): TabsState {
  const hubIsElsewhere = state.tabs.some((tab) => tab.id !== state.activeTabId && tab.view.name === "hub");
  return hubIsElsewhere
    ? closeTab(state, state.activeTabId)
    : patchTab(state, state.activeTabId, { view: { name: "hub" }, sectionFrom: "hub" });
}

/** Brings the hub forward, wherever it is. */
export function showHome(state: TabsState): TabsState {
  const hub = state.tabs.find((tab) => tab.view.name === "hub");
  return hub ? activateTab(state, hub.id) : goHome(state);
}

export function reloadTab(state: TabsState, id = state.activeTabId): TabsState {
  const tab = state.tabs[indexOf(state, id)];
  return tab ? patchTab(state, id, { reloadSeq: (tab.reloadSeq ?? 0) + 1 }) : state;
}

/** `target` is the tab's place among the others, brought into their range. */
export function moveTab(state: TabsState, id: string, target: number): TabsState {
  const from = indexOf(state, id);
  const tab = state.tabs[from];
  const to = Math.max(0, Math.min(target || 0, state.tabs.length - 1));
  if (!tab || to === from) return state;
  return { ...state, tabs: state.tabs.toSpliced(from, 1).toSpliced(to, 0, tab) };
}

/** A set of tabs that was put aside, or null when it can no longer be shown. */
export function validTabs(state: TabsState | undefined): TabsState | null {
  return state && indexOf(state, state.activeTabId) >= 0 ? state : null;
}

export function tabRefs({ tabs }: TabsState): TabRef[] {
  return tabs.map(({ view, title }) => ({ view, title }));
}

/** When this text changes, the tab's screen is thrown away and starts afresh. */
export function paneKey(tab: TabRecord, groupSwitches: number) {
  return `${tab.id}:${tab.reloadSeq ?? 0}:g${groupSwitches}`;
}

export function isTabBarShown({ isPopout = false, tabsCount = 0 }) {
  return tabsCount > (isPopout ? 1 : 0);
}

const ENTITY_KEYS = ["dialogId", "documentId", "articleId", "conferenceId"] as const;

/** Whether two views show one and the same thing. Two lists never do. */
export function isSameEntity(a: TabView | null | undefined, b: TabView | null | undefined) {
  if (!a || !b || a.name !== b.name) return false;
  const keys = ENTITY_KEYS.filter((key) => (a[key] ?? b[key] ?? null) !== null);
  return keys.length > 0 && keys.every((key) => String(a[key] ?? "") === String(b[key] ?? ""));
}

/** Whether a view is a section as such, and nothing single in it. */
export const isWholeSection = ({ name: _, ...details }: TabView) =>
  Object.values(details).every((detail) => detail === undefined || detail === null);

/** The tab that shows this page already; of several lists rather the one that the user sees. */
export function findTabOf({ tabs, activeTabId }: TabsState, view: TabView) {
  const isSamePage = (other: TabView) =>
    isSameEntity(other, view) || (other.name === view.name && isWholeSection(other) && isWholeSection(view));
  const found = tabs.filter((tab) => isSamePage(tab.view));
  return found.find(({ id }) => id === activeTabId) ?? found[0];
}

/** Reads tabs that another window hands over: one `{ view, title }`, or several as `{ items }`. */
export function readHandedTabs(payload: unknown): TabRef[] {
  const { items } = asRecord(payload);
  return (Array.isArray(items) && items.length > 0 ? items : [payload]).flatMap(readTabRef);
}

function readTabRef(item: unknown): TabRef[] {
  const { view, title } = asRecord(item);
  if (typeof asRecord(view).name !== "string") return [];
  return [{ view: view as TabView, title: typeof title === "string" ? title : "" }];
}

function asRecord(value: unknown): Record<string, unknown> {
  return typeof value === "object" && value !== null ? (value as Record<string, unknown>) : {};
}

function indexOf(state: TabsState, id: string) {
  return state.tabs.findIndex((tab) => tab.id === id);
}
