import type { SyncLogEntry, SyncLogRepository } from "../../repositories/SyncLogRepository.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { isUnexplained } from "../../utils/humanizeError.ts";
import { REJECTED, type RefusedRows } from "../../utils/syncNotes.ts";
import { diagFileLog } from "../diagFileLog.ts";

type Run = Pick<SyncLogEntry, "entity" | "direction"> & {
  /** Begins its lines in the console. */
  logName: string;
};

/** What the log will say; the run fills it in as it goes, so that a failure leaves the true count. */
export type RunReport = { count: number; status: "ok" | "partial"; error: string | null };

/** What the server refused to take, and the message of the failure. It is sent again with every push. */
export type Rejection = { name: string; reason: string };

/** Writes one row to the sync log however the run ends. */
export async function logRun<Result>(
  syncLog: SyncLogRepository,
  { logName, ...run }: Run,
  task: (report: RunReport) => Promise<Result>,
): Promise<Result> {
  const report: RunReport = { count: 0, status: "ok", error: null };
  let result: Result;
  try {
    result = await task(report);
  } catch (error) {
    console.error(`[${logName}] ${run.direction} error:`, errorMessage(error));
    if (isUnexplained(error))
      diagFileLog("sync", `${logName} ${run.direction} error: ${errorMessage(error)}`);
    // Without its group the run has no log either, and fails with that.
    await syncLog.log({ ...run, count: report.count, status: "error", error: errorMessage(error) });
    throw error;
  }
  await syncLog.log({ ...run, ...report });
  return result;
}

/** Has the log name the rows that were refused while the others went through. */
export function reportRejections(report: RunReport, rejected: Rejection[]) {
  if (rejected.length === 0) return;
  const byReason = Map.groupBy(rejected, ({ reason }) => reason);
  const refused = Array.from(
    byReason,
    ([reason, rows]): RefusedRows => ({ names: rows.map(({ name }) => name), reason }),
  );
  report.status = "partial";
  report.error = REJECTED + JSON.stringify(refused);
}
