import type { EntitySyncMapRepository, MappedType } from "../../repositories/EntitySyncMapRepository.ts";
import type { RowVersion, ServerRow, SyncedRow, SyncedRows } from "../../repositories/syncedRows.ts";
import { compareByUpdatedAt } from "../../utils/compareByUpdatedAt.ts";
import { contentDigest } from "./contentDigest.ts";
import type { Outcome } from "./pullList.ts";

/** Only a row that the server knew before has its id. */
export type SentRow = Pick<RowVersion, "id" | "updated_at"> & { server_id?: number | null };

type Needs<Row extends SyncedRow, FromServer extends ServerRow> = {
  type: MappedType;
  syncMap: EntitySyncMapRepository;
  rows: Pick<
    SyncedRows<Row, FromServer>,
    | "getById"
    | "findVersion"
    | "upsertFromServer"
    | "removeOthers"
    | "markSynced"
    | "markSentBefore"
    | "getUndisputed"
    | "update"
    | "softDelete"
  >;
  takeServerFields?: (id: number, serverRow: FromServer) => Promise<void>;
  tombstones?: { has: (serverRow: FromServer) => boolean };
};

/** Decides what a row of the server changes here. Both functions work as parts of a transaction. */
export function storeServerRows<Row extends SyncedRow, FromServer extends ServerRow>(
  needs: Needs<Row, FromServer>,
) {
  const { type, syncMap, rows, takeServerFields, tombstones } = needs;

  /**
   * For a row that the server lists: the side that changed it last wins, but for what the other has changed alone. Null
   * for one that was deleted meanwhile.
   */
  async function storeListed(serverRow: FromServer): Promise<Outcome | null> {
    if (tombstones?.has(serverRow)) return null;
    // Without a uuid, nothing would tell the next time that the row is here already.
    if (!serverRow.uuid) return "skipped";
    const version = await rows.findVersion(serverRow);
    if (version && compareByUpdatedAt(version, serverRow) === "local") {
      await rows.removeOthers(version.id, serverRow);
      await syncMap.setMapping(type, version.id, serverRow.id, serverRow.uuid);
      await takeServerFields?.(version.id, serverRow);
      return "skipped";
    }
    const unanswered = version && version.sync_state !== "synced" ? await syncMap.getUnanswered(type) : [];
    const sent = unanswered.find(({ id }) => id === version?.id);
    if (sent && sent.digest === contentDigest(type, serverRow)) {
      // The server dates what came from here by its own clock, which doesn't make it newer than what followed here.
      await storeAnswer(sent, serverRow);
      return "updated";
    }
    const isUnsent = version?.sync_state === "pending_push";
    const undisputed = isUnsent ? await rows.getUndisputed(version.id, serverRow) : {};
    const id = await store(serverRow);
    if (Object.keys(undisputed).length > 0) await rows.update(id, undisputed);
    return version ? "updated" : "new";
  }

  /** For what the server answers to a create or an update. What the user did meanwhile stays, and goes out next time. */
  async function storeAnswer(sent: SentRow, serverRow: FromServer) {
    const row = await rows.getById(sent.id);
    if (!row && !sent.server_id && !(await rows.findVersion(serverRow))) {
      // Deleted here while its create was under way.
      await rows.softDelete(await store(serverRow));
    } else if (!row || row.sync_state === "synced" || (row.uuid && row.uuid !== serverRow.uuid)) {
      // By now its id can be that of another row.
      await storeListed(serverRow);
    } else if (row.sync_state === "pending_push" && row.updated_at === sent.updated_at) {
      await rows.markSynced(row.id, serverRow.id, serverRow.uuid);
      await store(serverRow);
    } else {
      await rows.markSentBefore(row.id, serverRow);
      await syncMap.setMapping(type, row.id, serverRow.id, serverRow.uuid);
    }
  }

  async function store(serverRow: FromServer) {
    const id = await rows.upsertFromServer(serverRow);
    await syncMap.setMapping(type, id, serverRow.id, serverRow.uuid);
    return id;
  }

  return { storeListed, storeAnswer };
}
