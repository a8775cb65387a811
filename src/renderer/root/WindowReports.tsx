import { useEffect } from "react";
import { withoutMarksAndGaps } from "../../domain/utils/withoutMarksAndGaps.ts";
import { reportActiveGroup, reportTabsState, setWindowGroup } from "../lib/desktopBridge.ts";
import { tabLabel } from "../tabs/labels.ts";
import { tabRefs } from "../tabs/model.ts";
import { groupLabel, type Workspace, windowGroup } from "./workspace.ts";

/**
 * Tells the main process whose data the window shows. Stands before the screens: when the group changes, this comes
 * after the last words of the old screens and before the first ones of the new.
 */
export function WindowReports({ workspace }: { workspace: Workspace }) {
  const { isPopout, pinnedGroup, tabs } = workspace;
  const group = windowGroup(workspace);

  useEffect(() => reportActiveGroup(group), [group]);

  useEffect(() => {
    // The main process pinned the window when it opened it; a reloaded page says so again.
    if (pinnedGroup) setWindowGroup(pinnedGroup).catch(() => {});
  }, [pinnedGroup]);

  useEffect(() => {
    if (isPopout) reportTabsState(tabRefs(tabs));
  }, [isPopout, tabs]);

  const activeTab = tabs.tabs.find(({ id }) => id === tabs.activeTabId);
  const title = ["Korvan", groupLabel(workspace), activeTab && tabLabel(activeTab)]
    .filter(Boolean)
    .join(" — ");
  useEffect(() => {
    document.title = withoutMarksAndGaps(title);
  }, [title]);

  return null;
}
