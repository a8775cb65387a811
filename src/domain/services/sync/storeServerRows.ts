import type { Merge } from "../../repositories/changedFields.ts";
import type { RowVersion, ServerRow, SyncedRow } from "../../repositories/syncedRows.ts";
import { contentDigest } from "./contentDigest.ts";
import type { SyncedEntity, SyncNeeds } from "./entitySync.ts";
import type { Outcome } from "./pullList.ts";

/** Only a row that the server knew before has its id. */
export type SentRow = Pick<RowVersion, "id" | "updated_at"> & { server_id?: number | null };

/** Decides what a row of the server changes here. Both functions work as parts of a transaction. */
export function storeServerRows<Row extends SyncedRow, FromServer extends ServerRow>(
  { syncMap }: SyncNeeds,
  { type, rows, takeServerFields, keepLost, tombstones }: SyncedEntity<Row, FromServer>,
) {
  /** For a row that the server lists: of each field the later text stays. Null for one that was deleted meanwhile. */
  async function storeListed(serverRow: FromServer): Promise<Outcome | null> {
    if (tombstones?.has(serverRow)) return null;
    // Without a uuid, nothing would tell the next time that the row is here already.
    if (!serverRow.uuid) return "skipped";
    const version = await rows.findVersion(serverRow);
    if (!version) {
      await store(serverRow);
      return "new";
    }
    if (await rows.isOutdated(serverRow, version)) {
      await rows.removeOthers(version.id, serverRow);
      await syncMap.setMapping(type, version.id, serverRow.id, serverRow.uuid);
      await takeServerFields?.(version.id, serverRow);
      return "skipped";
    }
    const unanswered = version.sync_state === "synced" ? [] : await syncMap.getUnanswered(type);
    const sent = unanswered.find(({ id }) => id === version.id);
    if (version.sync_state === "pending_delete" && sent?.digest === contentDigest(type, serverRow)) {
      // The server dates what came from here by its own clock, which doesn't make it newer than the deletion.
      await storeAnswer(sent, serverRow);
      return "updated";
    }
    const wasPerhapsThere = Boolean(sent?.digest);
    await store(serverRow, await rows.planMerge(serverRow, version, { wasPerhapsThere }));
    return "updated";
  }

  /**
   * For what the server answers to a create or an update, as long as the map has the note of its sending. What the user did
   * meanwhile stays, and goes out next time.
   */
  async function storeAnswer(sent: SentRow, serverRow: FromServer) {
    // An older backup that was restored meanwhile doesn't know the row, and may have given its id to another one.
    const isNoted = (await syncMap.getUnanswered(type)).some(({ id }) => id === sent.id);
    const row = isNoted ? await rows.getById(sent.id) : null;
    if (isNoted && !row && !sent.server_id && !(await rows.findVersion(serverRow))) {
      // Deleted here while its create was under way.
      await rows.softDelete(await store(serverRow));
    } else if (!row || row.sync_state === "synced" || (row.uuid && row.uuid !== serverRow.uuid)) {
      // By now its id can be that of another row.
      await storeListed(serverRow);
    } else {
      const merge = await rows.planMerge(serverRow, row, { sent });
      await rows.markAnswered(row.id, serverRow);
      if (row.sync_state === "pending_push") await store(serverRow, merge);
      else await syncMap.setMapping(type, row.id, serverRow.id, serverRow.uuid);
    }
  }

  async function store(serverRow: FromServer, merge?: Merge) {
    const id = await rows.upsertFromServer(serverRow, merge?.staying);
    await syncMap.setMapping(type, id, serverRow.id, serverRow.uuid);
    if (merge?.lost.length) await keepLost?.(id, merge.lost);
    return id;
  }

  return { storeListed, storeAnswer };
}
