/*
 * Joins the tab bar to the tabs of the workspace. Most actions hand a pure change from the tab
 * model to changeTabs, and the bar redraws when the store has the new tabs. Closing and popping
 * out also involve other windows, so they have handlers of their own. Badges and live conferences
 * come from two further stores and can redraw the bar without a change in the workspace.
 */
import { useSyncExternalStore } from "react";
import type { ScreenPoint } from "../../../shell/bridge/channels.ts";
import { LiveConferenceRegistry } from "../conferences/LiveConferenceRegistry.ts";
import { popOutTab, popOutTabAt } from "../lib/desktopBridge.ts";
import { GroupChip } from "../tabs/GroupChip.tsx";
import {
  activateTab,
  closeAllTabs,
  closeOtherTabs,
  closeTab,
  closeTabsToTheRight,
  isTabBarShown,
  moveTab,
  showHome,
} from "../tabs/model.ts";
import { TabBar } from "../tabs/TabBar.tsx";
import type { Controllers } from "./createControllers.ts";
import { groupEntry, groupLabel, type Workspace, windowGroup } from "./workspace.ts";

/** The tab bar of this window, with all that it does to the tabs. */
export function WindowTabBar({ controllers, workspace }: { controllers: Controllers; workspace: Workspace }) {
  const { session, navigation, tabNews } = controllers;
  const { changeTabs } = navigation;
  const { isPopout, pinnedGroup, groups, tabs: state } = workspace;
  const badges = useSyncExternalStore(tabNews.badges.subscribe, tabNews.badges.get);
  const liveConfIds = useSyncExternalStore(LiveConferenceRegistry.subscribe, LiveConferenceRegistry.liveIds);
  // Has to stay below the hooks: React needs the same hooks in every render, also in those that
  // show no bar.
  if (!isTabBarShown({ isPopout, tabsCount: state.tabs.length })) return null;

  // Works on the tabs as they are when it runs, not on those of this render, which matters after
  // the wait in onPopOut.
  const close = (id: string) => changeTabs((tabs) => closeTab(tabs, id));

  function onClose(id: string) {
    // The window's last tab goes back to the main window with it.
    if (isPopout && state.tabs.length === 1) window.close();
    else close(id);
  }

  // A tab dragged out is closed here only after the reply says ok. Without a drag there is no
  // place to drop it on, so the tab is sent off and closed here without waiting.
  async function onPopOut(id: string, { viaDrag, at }: { viaDrag: boolean; at: ScreenPoint | null }) {
    const tab = state.tabs.find((other) => other.id === id);
    // The id may belong to a tab that is no longer in the list of this render.
    if (!tab) return;
    const { view, title } = tab;
    const group = windowGroup(workspace);
    if (viaDrag) {
      // A call that fails counts as null, which is treated like a reply that is not ok.
      const reply = await popOutTabAt(view, title, group, at).catch(() => null);
      // A tab that found no other window stays here.
      if (reply?.ok) close(id);
      return;
    }
    popOutTab(view, title, group).catch(() => {});
    close(id);
  }

  return (
    <TabBar
      tabs={state.tabs}
      activeTabId={state.activeTabId}
      groupLabel={groupLabel(workspace)}
      badges={badges}
      liveConfIds={liveConfIds}
      leading={
        <GroupChip
          group={groupEntry(workspace)}
          groups={groups ?? []}
          active={windowGroup(workspace)}
          pinned={pinnedGroup !== null}
          // The chip still names the old group when the switch fails.
          onSwitch={isPopout ? undefined : (group) => session.switchTo(group).catch(() => {})}
        />
      }
      onSelect={(id) => changeTabs((tabs) => activateTab(tabs, id))}
      onClose={onClose}
      onCloseOthers={(id) => changeTabs((tabs) => closeOtherTabs(tabs, id))}
      onCloseRight={(id) => changeTabs((tabs) => closeTabsToTheRight(tabs, id))}
      onCloseAll={() => changeTabs(closeAllTabs)}
      onPopOut={onPopOut}
      onReorder={(id, index) => changeTabs((tabs) => moveTab(tabs, id, index))}
      onHome={isPopout ? undefined : () => changeTabs(showHome)}
      onReload={navigation.reload}
    />
  );
}
