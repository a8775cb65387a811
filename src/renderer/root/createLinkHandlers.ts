import type { DesktopBridge } from "../../../shell/bridge/DesktopBridge.ts";
import { buildDeeplink, type DeepLinkRoute } from "../../domain/utils/buildDeeplink.ts";
import { buildConferenceWebInviteUrl, parseConferenceAppLink } from "../../domain/utils/conferenceAppLink.ts";
import { isLinkIntoGroups } from "../../domain/utils/deeplinkFromPayload.ts";
import { parseDeepLink } from "../../domain/utils/parseDeepLink.ts";
import type { TabView, ViewName } from "../../domain/utils/tabView.ts";
import { callDomain, findOpenEntity, focusAppWindow, popOutTab } from "../lib/desktopBridge.ts";
import { isFormInAnyTab, isFormOpen } from "../lib/isFormOpen.ts";
import { isSameId } from "../lib/isSameId.ts";
import { parseConnectLink } from "../lib/parseConnectLink.ts";
import { addTab, isWholeSection, newTab, readHandedTabs, type TabsState } from "../tabs/model.ts";
import type { Navigation } from "./createNavigation.ts";
import type { Session } from "./createSession.ts";
import { changeTabsOf, type WorkspaceStore, windowGroup } from "./workspace.ts";

/** What a subscription of the bridge hands over. */
type Event<Member extends "onConferenceRoomClosed" | "onTabsReturn" | "onTabsAdopt"> = Parameters<
  Parameters<DesktopBridge[Member]>[0]
>[0];

const SECTIONS = {
  chat: "dialogs",
  documents: "documents",
  conference: "conferences",
  notifications: "hub",
} as const satisfies Record<DeepLinkRoute["screen"], ViewName>;

/** What reaches the window from outside: links, notifications, tabs of other windows, the end of a conference. */
export function createLinkHandlers(workspace: WorkspaceStore, session: Session, navigation: Navigation) {
  /**
   * For what the user did not ask for in the tab that he sees: it opens where it stands already, and else in place of a
   * list, but never of what he reads or writes.
   */
  function navigate(view: TabView, sectionFrom?: ViewName) {
    if (navigation.showTabOf(view)) return;
    if (isTabInUse()) navigation.openViewTab(view, { sectionFrom });
    else navigation.navigate(view, sectionFrom);
  }

  /** Whether the user has a form, a document or a dialog before him. */
  function isTabInUse() {
    const { documentId, dialogId } = activeView() ?? {};
    return isFormOpen() || Boolean(documentId ?? dialogId);
  }

  function activeView() {
    const { tabs, activeTabId } = workspace.get().tabs;
    return tabs.find(({ id }) => id === activeTabId)?.view;
  }

  async function openRoute(route: DeepLinkRoute) {
    const { phase, isSwitching } = workspace.get();
    if (phase !== "hub" || isSwitching) {
      workspace.change((old) => ({ ...old, pendingRoute: route }));
      return;
    }
    const { group } = route;
    const { pinnedGroup, groups } = workspace.get();
    const isShown = !group || group === windowGroup(workspace.get());
    const isConnected = groups?.some(({ short_name }) => short_name === group);
    if (!isShown && isConnected && (pinnedGroup || isFormInAnyTab())) {
      // This window keeps its group, so the other one gets a window of its own.
      await popOutTab({ name: SECTIONS[route.screen] }, "", group, buildDeeplink(route));
      return;
    }
    const isInItsGroup = !group || (await session.switchTo(group).catch(() => false));
    // Ids of a group that cannot be shown would lead to something else here.
    const { screen, dialogId = null, id = null } = isInItsGroup ? route : { screen: route.screen };
    if (screen === "documents") navigate({ name: "documents" }, "hub");
    if (screen === "conference") {
      const toView = (conferenceId: number) => ({ name: "conference", conferenceId }) as const;
      await openOnce(callDomain("conf.list"), id, toView, () => openConference(id));
    }
    if (screen === "chat") {
      const toView = (localId: number) => ({ name: "dialogs", dialogId: localId }) as const;
      await openOnce(callDomain("chat.getDialogs"), dialogId, toView, () => openDialog(dialogId));
    }
  }

  /** Leads to the tab or window that shows a row already; `open` is for one that stands in none. */
  function openOnce(
    search: Promise<{ id: number; server_id: number | null }[]>,
    serverId: string | number | null,
    toView: (localId: number) => TabView,
    open: () => Promise<void>,
  ) {
    return navigation.thenInSameGroup(search, async (rows) => {
      const row = rows?.find(({ server_id }) => isSameId(server_id, serverId));
      const view = row && toView(row.id);
      if (!view || !(navigation.showTabOf(view) || (await showWindowOf(view)))) await open();
    });
  }

  async function openDialog(serverId: string | number | null) {
    const startPage = { name: "dialogs" } as const;
    if (!navigation.showTabOf(startPage) && isTabInUse()) navigation.openViewTab(startPage);
    if (serverId === null) navigation.openDialogs();
    else await navigation.openDialogRef(serverId);
  }

  async function openConference(serverId: string | number | null) {
    navigate({ name: "conferences" }, "hub");
    if (!serverId) return;
    const found = await navigation.findInTime((request) =>
      findConference(serverId, { ...request, userRefresh: true }),
    );
    if (found) showConference(found.row.id, found.isAwaited);
  }

  /** Leads from the list to one conference, unless the user has gone elsewhere meanwhile. */
  function showConference(conferenceId: number, isAwaited: boolean) {
    if (activeView()?.name !== "conferences") return;
    if (isAwaited) navigate({ name: "conference", conferenceId });
    else navigation.openConferenceRef(conferenceId, { activate: false });
  }

  function openLink(link: string) {
    const invite = parseConferenceAppLink(link);
    const groupToConnect = parseConnectLink(link);
    const route = parseDeepLink(link);
    if (invite) {
      workspace.change((old) => ({ ...old, joinLink: buildConferenceWebInviteUrl(invite) }));
    } else if (groupToConnect) {
      navigate({ name: "hub" });
      workspace.change((old) => ({
        ...old,
        connectLink: { group: groupToConnect },
        phase: old.phase === "loading" ? old.phase : "login",
      }));
    } else if (route) {
      openRoute(route).catch(() => {});
    }
  }

  return {
    openLink,

    /** One from the history may be older than the last change of the groups. */
    openNotificationLink(link: string) {
      if (isLinkIntoGroups(link, workspace.get().groups ?? [])) openLink(link);
    },

    openPendingRoute() {
      const { pendingRoute } = workspace.get();
      if (!pendingRoute) return;
      workspace.change((old) => ({ ...old, pendingRoute: null }));
      openRoute(pendingRoute).catch(() => {});
    },

    joinConference(joinLink: string) {
      if (joinLink) workspace.change((old) => ({ ...old, joinLink }));
    },

    async showClosedConference({ localId, serverId, comesBack }: Event<"onConferenceRoomClosed">) {
      if (localId === null && serverId === null) return;
      callDomain("conf.pullQuiet").catch(() => {});
      if (!comesBack) return;
      await navigation.thenInSameGroup(callDomain("conf.list"), (rows) => {
        const row = rows?.find(({ id, server_id }) =>
          localId === null ? isSameId(server_id, serverId) : isSameId(id, localId),
        );
        // A room also closes because its conference was deleted, and then there is nothing to show of it.
        navigate(row ? { name: "conference", conferenceId: row.id } : { name: "conferences" }, "hub");
      });
    },

    /** The tabs of a closed pop-out window wait in the group that they belong to, whichever one the user works in. */
    takeBackTabs(payload: Event<"onTabsReturn">) {
      const isConnected = workspace.get().groups?.some(({ short_name }) => short_name === payload.group);
      const group = isConnected ? payload.group : windowGroup(workspace.get());
      const tabs = readHandedTabs(payload)
        // A section exists in every group, a document only in its own.
        .filter(({ view }) => isConnected || !payload.group || isWholeSection(view))
        .map(({ view, title }) => newTab({ kind: view.name, view, title }));
      const addAll = (state: TabsState) =>
        tabs.reduce((all, tab) => addTab(all, tab, { activate: false }), state);
      workspace.change((old) => changeTabsOf(old, group, addAll));
    },

    adoptTab(payload: Event<"onTabsAdopt">) {
      for (const { view, title } of readHandedTabs(payload)) navigation.openViewTab(view, { title });
    },
  };
}

async function findConference(serverId: string | number, request: { refresh?: true; userRefresh: true }) {
  const rows = await callDomain("conf.list", request);
  return rows.find(({ server_id }) => isSameId(server_id, serverId));
}

/** Brings forward another window that shows the dialog of this view; tells whether there is one. */
async function showWindowOf({ dialogId }: TabView) {
  const found = dialogId ? await findOpenEntity("dialog", String(dialogId)).catch(() => null) : null;
  const other = found?.items[0];
  if (other) await focusAppWindow(other.windowId);
  return other !== undefined;
}
