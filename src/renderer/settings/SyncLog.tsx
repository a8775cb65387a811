/*
 * Lists the journal entries of a sync snapshot in the order in which they come, with
 * `describeSyncNote` wording the errors.
 */
import type { SyncSnapshot } from "../../main-domain/syncCommands.ts";
import { formatUtc3Short } from "../lib/format.ts";
import { describeSyncNote } from "./describeSyncNote.ts";
import "./SyncLog.css";

/**
 * A `count` of null is left out, while 0 still shows as ×0: the check is for null, not for a falsy
 * value.
 */
export function SyncLog({ log }: Pick<SyncSnapshot, "log">) {
  if (log.length === 0) return <p className="note">Записей пока нет</p>;
  return (
    <ul className="sync-log tabular">
      {log.map(({ id, created_at, entity, direction, status, count, error }) => (
        <li key={id}>
          <span className="note">{formatUtc3Short(created_at)}</span>
          <span>
            {entity} {direction}
          </span>
          <span className={`sync-status ${status}`}>
            {status}
            {count !== null && ` ×${count}`}
          </span>
          {error && <p className="sync-error">{describeSyncNote(error)}</p>}
        </li>
      ))}
    </ul>
  );
}
