import { useEffect, useEffectEvent } from "react";
import {
  callDomain,
  onChatEvent,
  onConferenceRoomClosed,
  onDeepLink,
  onGroupSwitch,
  onOpenConferenceLink,
  onPushEvent,
  onTabsAdopt,
  onTabsReturn,
} from "../lib/desktopBridge.ts";
import { removeGroupValues, removeRowDrafts } from "../lib/groupValues.ts";
import { isFormOpen } from "../lib/isFormOpen.ts";
import { announcePush } from "../push/announcePush.ts";
import { startPushUiContext } from "../push/pushUiContext.ts";
import { isReloadKey } from "../tabs/isReloadKey.ts";
import { fragmentOfHub } from "../tabs/pageFragment.ts";
import type { Controllers } from "./createControllers.ts";
import { prepareFinding } from "./prepareFinding.ts";
import type { Workspace } from "./workspace.ts";

const RETRY_MS = 30_000;

/** Starts the window and follows what happens around it. */
export function useWindowEvents({ session, navigation, links, tabNews }: Controllers, workspace: Workspace) {
  const { phase, isSwitching, tabs, activeGroup, isPopout, pinnedGroup } = workspace;
  const { activeTabId } = tabs;

  useEffect(() => {
    startPushUiContext();
    const subscriptions = [
      onGroupSwitch(session.holdScreens),
      onChatEvent(({ kind, payload }) => {
        // The window goes on with the groups that it knows.
        if (kind === "groups-changed") session.followGroups().catch(() => {});
        if (kind === "data-restored") {
          // Time to read that the data was restored.
          startAfresh(() => removeRowDrafts(payload.groups), 1500);
        }
        if (kind === "user-replaced" && (!pinnedGroup || pinnedGroup === payload.group)) {
          // The tab of a pop-out window would show a row of the new user under the number of an old one.
          history.replaceState(null, "", fragmentOfHub(location.hash));
          startAfresh(() => removeGroupValues(payload.group), 0);
        }
      }),
      onDeepLink(links.openLink),
      onOpenConferenceLink(links.joinConference),
      onConferenceRoomClosed(links.showClosedConference),
      onTabsReturn(links.takeBackTabs),
      onTabsAdopt(links.adoptTab),
      onPushEvent((event) => {
        tabNews.takePush(event);
        if (event.kind === "message") announcePush(event);
      }),
    ];
    // By the menu the user reloads not only a tab, but the whole page.
    if (isPageReloaded()) callDomain("window.reloaded").catch(() => {});
    session.start();
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe();
    };
  }, [session, links, tabNews, pinnedGroup]);

  useEffect(() => {
    if (phase === "hub" && !isSwitching) links.openPendingRoute();
  }, [phase, isSwitching, links]);

  const enteredGroup = phase === "hub" && !isPopout ? activeGroup : null;
  useEffect(() => {
    // Since the last sign-in the user may have got other rights. Offline the stored ones count.
    if (enteredGroup) callDomain("profile.get").catch(() => {});
  }, [enteredGroup]);

  useEffect(() => tabNews.tellEntityOf(activeTabId), [tabNews, activeTabId]);
  useEffect(() => tabNews.settleBadges(tabs), [tabNews, tabs]);

  useEffect(() => {
    window.addEventListener("keydown", prepareFinding);
    return () => window.removeEventListener("keydown", prepareFinding);
  }, []);

  useEffect(() => {
    const reloadByKey = (event: KeyboardEvent) => {
      if (!isReloadKey(event)) return;
      event.preventDefault();
      // What stands in a form would go with the old screen.
      if (!isFormOpen()) navigation.reload();
    };
    window.addEventListener("keydown", reloadByKey);
    return () => window.removeEventListener("keydown", reloadByKey);
  }, [navigation]);
}

const isPageReloaded = () =>
  performance.getEntriesByType("navigation").some((load) => "type" in load && load.type === "reload");

/** The numbers on the screen may belong to other rows now, so nothing may be changed with them any more. */
function startAfresh(removeDrafts: () => void, delayMs: number) {
  document.body.inert = true;
  // The forms write what was typed when the page goes, just before.
  window.addEventListener("pagehide", removeDrafts);
  setTimeout(() => location.reload(), delayMs);
}

/** Tries again from time to time and whenever the user comes back to the window. */
export function useRetry(isNeeded: boolean, retry: () => void) {
  const tryAgain = useEffectEvent(retry);
  useEffect(() => {
    if (!isNeeded) return;
    const again = () => tryAgain();
    const timer = setInterval(again, RETRY_MS);
    window.addEventListener("focus", again);
    return () => {
      clearInterval(timer);
      window.removeEventListener("focus", again);
    };
  }, [isNeeded]);
}
