import type { DeepLinkRoute } from "../../domain/utils/buildDeeplink.ts";
import type { TabView } from "../../domain/utils/tabView.ts";
import type { Store } from "../lib/createStore.ts";
import type { Answer } from "../lib/desktopBridge.ts";
import { newHubTab, newTab, type TabsState, validTabs } from "../tabs/model.ts";

type AuthStatus = Answer<"authStatus">;
export type Group = AuthStatus["groups"][number];

export type User = {
  id: number;
  name: string | null;
  email: string | null;
  is_admin: boolean;
  role: { name: string } | null;
};

type StoredUser = Omit<User, "role"> & { role: User["role"] | string };

export type Phase = "loading" | "login" | "hub";

/**
 * Whose data the window shows. All of it changes in one step, so that no screen ever sees the rows of one group
 * under the name of another.
 */
export type Workspace = {
  /** A pop-out window starts with one tab and swaps no tab sets; most belong to one group for good. */
  readonly isPopout: boolean;
  readonly pinnedGroup: string | null;
  phase: Phase;
  /** Null until the first answer. */
  groups: Group[] | null;
  activeGroup: string | null;
  /** Counts the changes of the active group; the screens start afresh with each. */
  groupSwitches: number;
  isSwitching: boolean;
  user: User | null;
  /** Why the user is not signed in or, while no groups are known, why the start failed. */
  banner: string | null;
  /** What a link asked to connect. The same link opened once more is a new one. */
  connectLink: { group: string } | null;
  tabs: TabsState;
  /** What the main window showed last of the groups that are not active. */
  tabSets: Record<string, TabsState>;
  /** Where a link or a notification leads, kept until the hub phase and the end of a switch. */
  pendingRoute: DeepLinkRoute | null;
  /** The invitation that is being joined. */
  joinLink: string | null;
  /** A page that another window shows too; the user is asked where to go. */
  openElsewhere: { view: TabView; windowId: number; title: string } | null;
};

export type WorkspaceStore = Store<Workspace>;

export function newWorkspace(popoutView: TabView | null, pinnedGroup: string | null): Workspace {
  return {
    isPopout: popoutView !== null,
    pinnedGroup: popoutView && pinnedGroup,
    phase: "loading",
    groups: null,
    activeGroup: null,
    groupSwitches: 0,
    isSwitching: false,
    user: null,
    banner: null,
    connectLink: null,
    tabs: oneTab(popoutView),
    tabSets: {},
    pendingRoute: null,
    joinLink: null,
    openElsewhere: null,
  };
}

function oneTab(view: TabView | null): TabsState {
  const tab = view && view.name !== "hub" ? newTab({ kind: view.name, view }) : newHubTab();
  return { tabs: [tab], activeTabId: tab.id };
}

/** The group that the window's screens and title are about. */
export function windowGroup({ isPopout, pinnedGroup, activeGroup }: Workspace) {
  return isPopout ? pinnedGroup : activeGroup;
}

export function groupEntry(workspace: Workspace) {
  const name = windowGroup(workspace);
  return workspace.groups?.find(({ short_name }) => short_name === name) ?? null;
}

/** What the user calls the window's group. */
export function groupLabel(workspace: Workspace) {
  const group = groupEntry(workspace);
  return group && (group.display_name || group.short_name);
}

/** The role is a name in what is stored and a record in what the service answers. */
export function toUser(user: StoredUser): User {
  const { id, name, email, is_admin, role } = user;
  return { id, name, email, is_admin, role: typeof role === "string" ? { name: role } : role };
}

/** Who signed in to the group last; null when it never came to that. */
export function storedUser(group: Group) {
  const { user_id_on_server: id, user_name: name, email, user_is_admin, user_role: role } = group;
  return id === null ? null : toUser({ id, name, email, is_admin: Boolean(user_is_admin), role });
}

/** A pop-out window outlived its group. */
export function isGroupGone(workspace: Workspace) {
  return workspace.pinnedGroup !== null && workspace.groups !== null && groupEntry(workspace) === null;
}

/** Takes over what is connected now. When another group is active, its own tabs come with it. */
export function takeGroups(old: Workspace, connections: Group[]): Workspace {
  const activeGroup = connections.find(({ is_active }) => is_active)?.short_name ?? null;
  // The screens of a window with a group of its own must take that one for the active group.
  const groups = old.pinnedGroup
    ? connections.map((group) => ({ ...group, is_active: group.short_name === old.pinnedGroup }))
    : connections;
  // A group that was forgotten and connected again has new rows under the old numbers.
  const connected = new Set(groups.map(({ short_name }) => short_name));
  const tabSets = Object.fromEntries(Object.entries(old.tabSets).filter(([name]) => connected.has(name)));
  const isOver = old.phase === "hub" && !old.isPopout && groups.length === 0;
  const workspace: Workspace = {
    ...old,
    groups,
    activeGroup,
    tabSets,
    phase: isOver ? "login" : old.phase,
    banner: old.groups && old.banner,
  };
  if (old.activeGroup === null || old.activeGroup === activeGroup || old.pinnedGroup) return workspace;

  const changed = {
    ...workspace,
    groupSwitches: old.groupSwitches + 1,
    user: null,
    banner: null,
    openElsewhere: null,
  };
  if (old.isPopout) return changed;
  const stored = activeGroup === null ? null : validTabs(tabSets[activeGroup]);
  if (connected.has(old.activeGroup)) tabSets[old.activeGroup] = old.tabs;
  return { ...changed, tabs: stored ?? oneTab(null) };
}

/** Changes the tabs of a group, whether the window shows them now or keeps them for later. */
export function changeTabsOf(
  old: Workspace,
  group: string | null,
  update: (tabs: TabsState) => TabsState,
): Workspace {
  if (group === windowGroup(old)) {
    const tabs = update(old.tabs);
    return tabs === old.tabs ? old : { ...old, tabs };
  }
  if (old.isPopout || group === null || !old.groups?.some(({ short_name }) => short_name === group))
    return old;
  return { ...old, tabSets: { ...old.tabSets, [group]: update(old.tabSets[group] ?? oneTab(null)) } };
}
