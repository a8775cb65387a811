import type { TabView, ViewName } from "../../domain/utils/tabView.ts";
import { formatDocumentRef, type ReferredDocument } from "../documents/documentRef.ts";
import { callDomain, findOpenEntity, livePopoutTabs } from "../lib/desktopBridge.ts";
import { isFormOpen, topModal } from "../lib/isFormOpen.ts";
import { isSameId } from "../lib/isSameId.ts";
import { onePerGroup } from "../lib/onePerGroup.ts";
import type { OpenViewTab } from "../nav/OpenViewTab.ts";
import {
  activateTab,
  addTab,
  findTabOf,
  goHome,
  isSameEntity,
  newTab,
  patchTab,
  reloadTab,
  showHome,
  type TabsState,
} from "../tabs/model.ts";
import { changeTabsOf, type WorkspaceStore, windowGroup } from "./workspace.ts";

type Id = number | string;
type TabOptions = { title?: string; activate?: boolean };

const FIND_RETRIES = 6;
const RETRY_MS = 1500;

export type Navigation = ReturnType<typeof createNavigation>;

/**
 * What screens can do to the tabs. All of it concerns the tab that is active when the step lands. Local ids mean
 * nothing in another group, so a step that had to wait is dropped when the window has changed its group meanwhile.
 */
export function createNavigation(workspace: WorkspaceStore) {
  const currentGroup = () => windowGroup(workspace.get());
  const soughtDocuments = onePerGroup(() => new Set<Id>());
  let newestDialogRef = 0;

  function changeTabs(update: (tabs: TabsState) => TabsState) {
    workspace.change((old) => changeTabsOf(old, windowGroup(old), update));
  }

  function navigate(view: TabView, sectionFrom?: ViewName) {
    const shownView = activeTab(workspace.get().tabs)?.view;
    // A dialogs screen reads which dialog to open only when it is created.
    const startsAfresh =
      shownView?.name === "dialogs" && view.name === "dialogs" && hasId(view.dialogId ?? shownView.dialogId);
    changeTabs((state) => {
      const shown = showInActiveTab(state, { view, ...(sectionFrom && { sectionFrom }) });
      return startsAfresh ? reloadTab(shown) : shown;
    });
  }

  const openViewTab: OpenViewTab = (view, { title = ownTitle(view), activate, sectionFrom } = {}) => {
    const tab = newTab({ kind: view.name, view, title, sectionFrom });
    changeTabs((state) => addTab(state, tab, { activate }));
  };

  /** Gives null for a failure, and does nothing more once the window shows another group. */
  async function thenInSameGroup<Found>(search: Promise<Found>, show: (found: Found | null) => unknown) {
    const group = currentGroup();
    const found = await search.catch(() => null);
    if (group === currentGroup()) await show(found);
  }

  /**
   * What was just announced may need some seconds until it is known here. Gives nothing in another group. Whoever has begun
   * to write meanwhile no longer awaits it.
   */
  async function findInTime<Row>(find: (request: { refresh?: true }) => Promise<Row | undefined>) {
    const group = currentGroup();
    const hasWritten = watchWriting();
    let row = await find({ refresh: true }).catch(() => undefined);
    for (let retry = 0; !row && retry < FIND_RETRIES; retry++) {
      await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
      if (group !== currentGroup()) return undefined;
      row = await find({});
    }
    return row && group === currentGroup() ? { row, isAwaited: !hasWritten() && !isFormOpen() } : undefined;
  }

  /** Gives a function that tells whether the user has neither gone elsewhere nor opened or written anything since. */
  function watchUser() {
    const shownView = () => activeTab(workspace.get().tabs)?.view;
    const [view, modal, hasWritten] = [shownView(), topModal(), watchWriting()];
    return () => shownView() === view && topModal() === modal && !hasWritten() && !isFormOpen();
  }

  /** Asks where to go when another window shows the same dialog or document. */
  async function navigateOnce(view: TabView) {
    const id = view.name === "dialogs" ? view.dialogId : view.name === "document" ? view.documentId : null;
    if (!hasId(id)) return navigate(view);
    const kind = view.name === "dialogs" ? "dialog" : "document";
    const search = Promise.all([livePopoutTabs(), findOpenEntity(kind, String(id))]);
    await thenInSameGroup(search, (found) => {
      const [tabs, entities] = found ?? [];
      const other = tabs?.items.find((tab) => isSameEntity(tab.view, view)) ?? entities?.items[0];
      if (!other) return navigate(view);
      const { windowId, title } = other;
      workspace.change((old) => ({ ...old, openElsewhere: { view, windowId, title } }));
    });
  }

  /** A reference opens in the active tab, or in a tab in the background. */
  function openRef(view: TabView, { title, activate = true }: TabOptions) {
    if (activate) navigateOnce(view);
    else openViewTab(view, { title, activate });
  }

  return {
    changeTabs,

    reload() {
      // It goes before what the new screens ask. Should it fail, they say for a while longer that the server is lost.
      callDomain("window.reloaded").catch(() => {});
      changeTabs((tabs) => reloadTab(tabs));
    },

    navigate,
    navigateOnce,
    openViewTab,

    /** Brings forward the tab that shows this page already; tells whether there is one. */
    showTabOf(view: TabView) {
      const open = findTabOf(workspace.get().tabs, view);
      if (open) changeTabs((state) => activateTab(state, open.id));
      return open !== undefined;
    },

    thenInSameGroup,
    findInTime,

    /** A tab that shows dialogs already is left as it is. */
    openDialogs() {
      if (activeTab(workspace.get().tabs)?.view.name !== "dialogs") navigate({ name: "dialogs" });
    },

    /** The screens start afresh with a reload of the tab or another group, and must find the dialog again. */
    keepDialog: (tabId: string, dialogId: Id | undefined) =>
      changeTabs((state) => {
        const view = state.tabs.find(({ id }) => id === tabId)?.view;
        const isKept = String(view?.dialogId ?? "") === String(dialogId ?? "");
        if (view?.name !== "dialogs" || isKept) return state;
        return patchTab(state, tabId, { view: { ...view, dialogId } });
      }),

    dropPrefill: (tabId: string) =>
      changeTabs((state) => {
        const tab = state.tabs.find(({ id }) => id === tabId);
        if (!tab) return state;
        const view = { ...tab.view, prefillQuery: undefined, prefillDraft: undefined };
        return patchTab(state, tabId, { view });
      }),

    home: () => changeTabs(leaveForHub),

    back: () =>
      changeTabs((state) => {
        const from = activeTab(state)?.sectionFrom ?? "hub";
        return from === "hub"
          ? leaveForHub(state)
          : showInActiveTab(state, { view: { name: from }, sectionFrom: "hub" });
      }),

    /** One that isn't here yet comes from the server; whoever has gone on meanwhile finds it in the background. */
    async openDocumentRef(
      serverId: Id,
      {
        title,
        activate = true,
        sectionFrom = "dialogs",
        expandText,
      }: TabOptions & { sectionFrom?: ViewName; expandText?: boolean } = {},
    ) {
      const sought = soughtDocuments(currentGroup());
      // Nothing shows yet that it is on its way, so people click once more.
      if (sought.has(serverId)) return;
      sought.add(serverId);
      const isAwaited = watchUser();
      await thenInSameGroup(callDomain("docs.findByServerId", { serverId }), (row) => {
        const [view, name]: [TabView, string] = row
          ? [
              { name: "document", documentId: row.id, ...(expandText && { expandText }) },
              row.title || row.filename || title || `Документ ${serverId}`,
            ]
          : [{ name: "documents" }, "Документы"];
        const tab = newTab({ kind: "document", view, title: name, sectionFrom });
        const inFront = activate && isAwaited();
        changeTabs((state) => addTab(state, tab, { activate: inFront }));
      });
      sought.delete(serverId);
    },

    /** Until the dialog is here, a new question can be asked in its place. */
    async openDialogRef(serverId: Id, { title, activate = true }: TabOptions = {}) {
      const turn = ++newestDialogRef;
      const find = async (request: { refresh?: true; userAction?: true }) => {
        const dialogs = await callDomain("chat.getDialogs", request);
        return dialogs.find(({ server_id }) => isSameId(server_id, serverId));
      };
      const startPage: TabView = { name: "dialogs" };
      const show = (row: { id: number } | null | undefined, inFront = activate) =>
        openRef(row ? { ...startPage, dialogId: row.id } : startPage, {
          title: title || "Чат",
          activate: inFront,
        });
      let isAwaited = false;
      await thenInSameGroup(find({}), (row) => {
        show(row);
        isAwaited = !row && activate;
      });
      if (!isAwaited) return;
      // A list that is being read now was perhaps asked for before the dialog was shared. The user waits for it, also when
      // the server was not reached a moment ago.
      const found = await findInTime(() => find({ refresh: true, userAction: true })).catch(() => undefined);
      const isStillThere = activeTab(workspace.get().tabs)?.view === startPage;
      if (found && isStillThere && turn === newestDialogRef) show(found.row, found.isAwaited);
    },

    /** The server may take its time; whoever has gone on to something else finds the dialog in a tab in the background. */
    askAboutDocument(document: ReferredDocument, isAwaited: () => boolean) {
      return thenInSameGroup(callDomain("chat.createDialog", {}), (dialogId) => {
        const prefillDraft = `${formatDocumentRef(document)}. `;
        const view: TabView = { name: "dialogs", ...(dialogId && { dialogId, prefillDraft }) };
        openRef(view, { title: "Чат", activate: isAwaited() });
      });
    },

    openConferenceRef(conferenceId: Id, { title, activate }: TabOptions = {}) {
      openRef({ name: "conference", conferenceId }, { title: title || "Видеоконференция", activate });
    },

    openTagDocuments({ id, name = "" }: { id: Id; name?: string }, { activate = true }: TabOptions = {}) {
      const view: TabView = { name: "documents", tagId: id, tagName: name };
      if (activate) navigate(view, "tags");
      else openViewTab(view, { title: name ? `Тег: ${name}` : "Документы", activate });
    },
  };
}

/** Gives a function that tells whether the user has written anything since. */
function watchWriting() {
  let hasWritten = false;
  const noteWriting = () => {
    hasWritten = true;
  };
  window.addEventListener("input", noteWriting, { once: true });
  return () => hasWritten;
}

const activeTab = ({ tabs, activeTabId }: TabsState) => tabs.find(({ id }) => id === activeTabId);

function showInActiveTab(state: TabsState, fields: { view: TabView; sectionFrom?: ViewName }) {
  const { view } = fields;
  // Another screen is not what the title tells of; it may report one of its own.
  const isSameScreen = activeTab(state)?.view.name === view.name;
  return patchTab(state, state.activeTabId, isSameScreen ? fields : { title: ownTitle(view), ...fields });
}

/** These views have no label, so without a title their tabs could not be told apart. */
function ownTitle({ name }: TabView) {
  return name === "mydocuments" ? "Мои документы" : name === "profile" ? "Профиль" : "";
}

/** Always ends at the hub, wherever it is. */
function leaveForHub(state: TabsState) {
  const home = showHome(goHome(state));
  return patchTab(home, home.activeTabId, { title: "" });
}

const hasId = (id: Id | null | undefined): id is Id => id !== undefined && id !== null;
