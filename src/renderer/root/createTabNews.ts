import type { PushEvent } from "../../../shell/bridge/channels.ts";
import { parsePushPayload } from "../../domain/utils/parsePushPayload.ts";
import { createStore } from "../lib/createStore.ts";
import { setPushUiEntity } from "../push/pushUiContext.ts";
import { type OpenEntityReport, tabsForPush } from "../push/tabsForPush.ts";
import { patchTab, type TabsState } from "../tabs/model.ts";
import { changeTabsOf, type WorkspaceStore, windowGroup } from "./workspace.ts";

type Id = string | number;

/** What the screens say they show, and how many notifications came for those in the background. */
export function createTabNews(workspace: WorkspaceStore) {
  const openEntities = new Map<string, OpenEntityReport>();
  const badges = createStore<ReadonlyMap<string, number>>(new Map());

  /** No notification is needed for what the active tab shows. */
  function tellEntityOf(activeTabId: string) {
    const { kind = null, id = null } = openEntities.get(activeTabId) ?? {};
    setPushUiEntity(kind, id);
  }

  return {
    badges,
    tellEntityOf,

    reportEntity(tabId: string, kind: OpenEntityReport["kind"] | null, id: Id | null) {
      if (kind === null || id === null) openEntities.delete(tabId);
      else openEntities.set(tabId, { kind, id: String(id) });
      if (tabId === workspace.get().tabs.activeTabId) tellEntityOf(tabId);
    },

    reportTitle(tabId: string, reported: string | null) {
      const title = reported ?? "";
      workspace.change((old) =>
        changeTabsOf(old, windowGroup(old), (state) =>
          state.tabs.some((tab) => tab.id === tabId && tab.title !== title)
            ? patchTab(state, tabId, { title })
            : state,
        ),
      );
    },

    /** The user sees the active tab, and closed ones are gone: neither has news. */
    settleBadges({ tabs, activeTabId }: TabsState) {
      const isInBackground = (id: string) => id !== activeTabId && tabs.some((tab) => tab.id === id);
      badges.change((old) => {
        const left = new Map([...old].filter(([id]) => isInBackground(id)));
        return left.size === old.size ? old : left;
      });
    },

    takePush({ kind, body }: PushEvent) {
      const payload = kind === "message" ? parsePushPayload(body) : null;
      const { tabs, isPopout } = workspace.get();
      const group = windowGroup(workspace.get());
      // The ids are those of the payload's group; another group has its own under the same numbers.
      if (!payload || isPopout || (payload.group && payload.group !== group)) return;
      const concerned = tabsForPush(payload, tabs, openEntities);
      if (concerned.length === 0) return;
      badges.change(
        (old) => new Map([...old, ...concerned.map((id) => [id, (old.get(id) ?? 0) + 1] as const)]),
      );
    },
  };
}
