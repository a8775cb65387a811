/*
 * Shows the time and the result of the last sync from the snapshot, and beneath them its error in
 * plain words, if there is one.
 */
import type { SyncSnapshot } from "../../main-domain/syncCommands.ts";
import { Fact, Facts } from "../kit/Facts.tsx";
import { formatUtc3Short } from "../lib/format.ts";
import { humanizeSyncError } from "../lib/humanizeSyncError.ts";
import "./SyncStatus.css";

/**
 * The keys are the values that `lastSyncStatus` can have. Without a status the lookup is skipped:
 * the class becomes "none" and the text says that no sync has run.
 */
const SYNC_STATUS_LABELS = { ok: "Успешно", partial: "Частично", error: "Ошибка" };

/** How the last sync on this computer went. */
export function SyncStatus({ snapshot }: { snapshot: SyncSnapshot }) {
  const { lastSyncAt, lastSyncStatus, lastError } = snapshot;
  return (
    <>
      <Facts>
        <Fact name="Время:">{formatUtc3Short(lastSyncAt)}</Fact>
        <Fact name="Результат:">
          <span className={`sync-status ${lastSyncStatus ?? "none"}`}>
            {lastSyncStatus ? SYNC_STATUS_LABELS[lastSyncStatus] : "Ещё не запускалась"}
          </span>
        </Fact>
      </Facts>
      {lastError && <p className="sync-error">{humanizeSyncError(lastError)}</p>}
    </>
  );
}
