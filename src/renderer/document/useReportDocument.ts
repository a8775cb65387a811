import { useEffect } from "react";
import { useReportOpenEntity, useReportTabTitle } from "../tabs/TabReport.tsx";

type ReportedDocument = { server_id: number | null; title: string; filename: string | null };

/** Names the tab after its document, and lets others know that it is open. */
export function useReportDocument(doc: ReportedDocument | null | undefined) {
  const reportTitle = useReportTabTitle();
  const title = doc?.title || doc?.filename || null;
  useEffect(() => {
    // A tab in the background reads its document later. Until then it keeps the name that it was opened with.
    if (title === null) return;
    reportTitle(title);
    return () => reportTitle(null);
  }, [reportTitle, title]);

  const reportEntity = useReportOpenEntity();
  const serverId = doc?.server_id ?? null;
  useEffect(() => {
    if (serverId === null) return;
    reportEntity("document", serverId);
    return () => reportEntity(null, null);
  }, [reportEntity, serverId]);
}
