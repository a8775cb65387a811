import { createContext, type ReactNode, useCallback, useContext, useMemo } from "react";
import { setPushUiEntity } from "../push/pushUiContext.ts";

type EntityKind = "chat" | "document" | "conference";
type EntityId = string | number | null;

type TabReport = {
  tabId: string;
  report: (tabId: string, kind: EntityKind | null, id: EntityId) => void;
  reportTitle?: (tabId: string, title: string | null) => void;
};

const TabReportContext = createContext<TabReport | null>(null);

/** Lets the screen of a tab tell what it shows. */
export function TabReportProvider({
  tabId,
  report,
  reportTitle,
  children,
}: TabReport & { children: ReactNode }) {
  const value = useMemo(() => ({ tabId, report, reportTitle }), [tabId, report, reportTitle]);
  return <TabReportContext value={value}>{children}</TabReportContext>;
}

/** Gives a function for the server id of the open entity; null clears it. */
export function useReportOpenEntity() {
  const tab = useContext(TabReportContext);
  return useCallback(
    (kind: EntityKind | null, id: EntityId) =>
      tab ? tab.report(tab.tabId, kind, id) : setPushUiEntity(kind, id),
    [tab],
  );
}

/** Gives a function for the title of the screen's tab; null resets it. */
export function useReportTabTitle() {
  const tab = useContext(TabReportContext);
  return useCallback((title: string | null) => tab?.reportTitle?.(tab.tabId, title), [tab]);
}
