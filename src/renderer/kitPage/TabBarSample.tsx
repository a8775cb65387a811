/*
 * Shows a working tab bar over invented tabs. `firstTabs` builds the starting state from the
 * address, and from then on the handlers pass the current state to a function of the tab model and
 * store what it returns.
 */
import { useState } from "react";
import type { TabView } from "../../domain/utils/tabView.ts";
import { GroupChip } from "../tabs/GroupChip.tsx";
import {
  activateTab,
  closeAllTabs,
  closeOtherTabs,
  closeTab,
  closeTabsToTheRight,
  moveTab,
  newHubTab,
  newTab,
  showHome,
  type TabsState,
} from "../tabs/model.ts";
import { TabBar } from "../tabs/TabBar.tsx";

/**
 * The conference number 8 is also the one in `liveConfIds` below; change both together, or no tab
 * here belongs to a live conference.
 */
const OPENED: [string, TabView][] = [
  ["Договор поставки № 15", { name: "document", documentId: 15 }],
  ["Сроки по договору", { name: "dialogs", dialogId: 3 }],
  ["Планёрка отдела", { name: "conference", conferenceId: 8 }],
  ["", { name: "documents" }],
];

const GROUPS = [
  { short_name: "sales", display_name: "Отдел продаж" },
  { short_name: "logistika", display_name: "Логистика" },
];

/** `/kit.html?tabs=50` shows a full bar. */
function firstTabs(): TabsState {
  // Counts the hub as well: without the parameter it is 4 + 1 = 5. Zero or text that is no number
  // leaves the hub alone, as `Array.from` treats a negative or NaN length as 0.
  const count = Number(new URLSearchParams(location.search).get("tabs") ?? OPENED.length + 1);
  const hub = newHubTab();
  const others = Array.from({ length: count - 1 }, (_, index) => {
    // The titles repeat in turn, so the fifth tab after the hub is like the first. The remainder
    // stays within `OPENED`, and the fallback is not reached while that list has entries.
    const [title, view] = OPENED[index % OPENED.length] ?? ["", { name: "feed" }];
    return newTab({ kind: view.name, title, view });
  });
  return { tabs: [hub, ...others], activeTabId: hub.id };
}

export function TabBarSample() {
  // The function is passed, not called, so React runs it for the first state and not on each later
  // render.
  const [state, setState] = useState(firstTabs);
  const [group, setGroup] = useState("sales");
  // Keyed by the id of the third tab at the start, so the 100 belongs to that tab wherever it is
  // moved.
  const [badges] = useState(() => new Map([[state.tabs[2]?.id ?? "", 100]]));
  const entry = GROUPS.find(({ short_name }) => short_name === group) ?? null;
  return (
    <TabBar
      tabs={state.tabs}
      activeTabId={state.activeTabId}
      groupLabel={entry?.display_name ?? null}
      badges={badges}
      liveConfIds={new Set([8])}
      leading={<GroupChip group={entry} groups={GROUPS} active={group} onSwitch={setGroup} />}
      onSelect={(id) => setState(activateTab(state, id))}
      onClose={(id) => setState(closeTab(state, id))}
      onCloseOthers={(id) => setState(closeOtherTabs(state, id))}
      onCloseRight={(id) => setState(closeTabsToTheRight(state, id))}
      onCloseAll={() => setState(closeAllTabs(state))}
      onPopOut={(id) => setState(closeTab(state, id))}
      onReorder={(id, index) => setState(moveTab(state, id, index))}
      onHome={() => setState(showHome(state))}
      onReload={() => {}}
    />
  );
}
