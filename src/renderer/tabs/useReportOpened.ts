import { useEffect } from "react";
import { useReportOpenEntity, useReportTabTitle } from "./TabReport.tsx";

type Kind = Parameters<ReturnType<typeof useReportOpenEntity>>[0];

/** Names the tab after the thing that it shows, and lets others know that this one is open. */
export function useReportOpened(
  kind: NonNullable<Kind>,
  serverId: number | null | undefined,
  title: string | null | undefined,
) {
  const reportTitle = useReportTabTitle();
  useEffect(() => {
    // A tab in the background reads its thing later. Until then it keeps the name that it was opened with.
    if (!title) return;
    reportTitle(title);
    return () => reportTitle(null);
  }, [reportTitle, title]);

  const reportEntity = useReportOpenEntity();
  useEffect(() => {
    if (serverId == null) return;
    reportEntity(kind, serverId);
    return () => reportEntity(null, null);
  }, [reportEntity, kind, serverId]);
}
