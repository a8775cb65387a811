import type { ServerRow, SyncedRow } from "../../repositories/syncedRows.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { isRefusal, ServerError } from "../../utils/serviceErrors.ts";
import { contentDigest } from "./contentDigest.ts";
import type { SyncedEntity, SyncNeeds } from "./entitySync.ts";
import { isForbidden, isGone, throwIfGeneral } from "./failedRequests.ts";
import { forbiddenWork } from "./forbiddenWork.ts";
import { logRun, type Rejection, type RunReport, reportRejections } from "./logRun.ts";
import { pushTagLinks } from "./pushTagLinks.ts";
import type { Refusals } from "./refusals.ts";
import type { SentRow } from "./storeServerRows.ts";

type Tools<FromServer> = {
  storeAnswer: (sent: SentRow, answer: FromServer) => Promise<void>;
  refusals: Refusals;
  /** The ids of rows that wait for a later push. */
  leftOut: Set<number>;
};

/**
 * Sends what the user has done: deletions, changes, new rows and their tags. One row that the server refuses, or fails at,
 * doesn't hold up the others; any other failure ends the push, and the rest waits for the next.
 */
export async function pushRows<Row extends SyncedRow, FromServer extends ServerRow>(
  needs: SyncNeeds,
  entity: SyncedEntity<Row, FromServer>,
  { storeAnswer, refusals, leftOut }: Tools<FromServer>,
) {
  const { syncLog, syncMap, transaction } = needs;
  const { type, logName, rows } = entity;
  const rejections = new Map<number, Rejection>();
  const counts = { deleted: 0, updated: 0, created: 0 };
  const forbidden = forbiddenWork(needs, type);
  let hasRestored = false;

  try {
    return await logRun(syncLog, { entity: type, direction: "push", logName }, push);
  } finally {
    await forbidden.tell();
  }

  async function push(report: RunReport) {
    await pushDeletes();
    await pushUpdates();
    await pushCreates();
    // What the user deleted while it was being sent.
    await pushDeletes();
    report.count = counts.deleted + counts.updated + counts.created;
    // An earlier push may have broken off before this, and other rows would ask for tags that are gone.
    await syncMap.cleanupOrphans(type);
    await pushTagLinks({ type, syncMap, calls: entity.tagLinks, reject });

    const rejected = [...rejections.values()];
    reportRejections(report, rejected);
    console.log(
      `[${logName}] push: del=${counts.deleted} upd=${counts.updated} new=${counts.created} rej=${rejected.length}`,
    );
    return { pushed: report.count, rejected, hasRestored };
  }

  async function pushDeletes() {
    for (const row of await rows.getPendingDelete()) {
      if (leftOut.has(row.id)) continue;
      try {
        if (row.server_id !== null) await entity.deleteOnServer(row.server_id, row);
      } catch (error) {
        if (!(await isGone(error, entity.getPage))) {
          await rejectRow(row, error);
          if (isRefusal(error)) {
            await rows.restore(row.id);
            hasRestored = true;
          } else {
            leftOut.add(row.id);
          }
          continue;
        }
      }
      entity.tombstones?.remember(row);
      await rows.hardDelete(row.id);
      counts.deleted += 1;
    }
  }

  async function pushUpdates() {
    for await (const row of unsentRows()) {
      const { server_id } = row;
      if (server_id === null) continue;
      try {
        const changes = await rows.getChanges(row);
        await send(row, () => entity.updateOnServer(server_id, changes, row));
        counts.updated += 1;
      } catch (error) {
        if (await isGone(error, entity.getPage)) {
          await transaction(async () => {
            await entity.keepText?.(row.id, { isGone: true });
            await rows.hardDelete(row.id);
          });
        } else if (await rejectRow(row, error)) {
          await takeBack(row.id);
        }
        if (mayHaveStored(error)) continue;
      }
      await syncMap.forgetSent(type, [row]);
    }
  }

  async function pushCreates() {
    const { createOnServer } = entity;
    if (!createOnServer) return;
    for await (const row of unsentRows()) {
      if (row.server_id !== null) continue;
      try {
        await send(row, () => createOnServer(row));
        counts.created += 1;
      } catch (error) {
        await rejectRow(row, error);
        if (mayHaveStored(error)) continue;
      }
      await syncMap.forgetSent(type, [row]);
    }
  }

  /** Until the caller knows how it went, the map remembers what was sent. */
  async function send(row: Row, request: () => Promise<FromServer>) {
    const { id, server_id, updated_at } = row;
    const digest = contentDigest(type, row);
    await syncMap.noteSent(type, { id, server_id: server_id ?? 0, updated_at, digest });
    const answer = confirmed(await request());
    await transaction(() => storeAnswer(row, answer));
  }

  /** Each row as it is when its turn comes: the user goes on working. */
  async function* unsentRows() {
    for (const { id } of await rows.getPendingPush()) {
      const row = leftOut.has(id) ? null : await rows.getById(id);
      if (row?.sync_state === "pending_push") yield row;
    }
  }

  /** The next pull brings the row as it stands on the server. */
  async function takeBack(id: number) {
    await transaction(async () => {
      // Deleted meanwhile, it is about to be refused once more.
      if ((await rows.getById(id))?.sync_state !== "pending_push") return;
      if (await entity.keepText?.(id, { isGone: false })) forbidden.addDraft();
      await rows.restore(id);
      hasRestored = true;
    });
  }

  /**
   * Takes note of what concerns this row alone, and throws any other failure. Answers whether the change has to be taken
   * back, because the user has no right to it.
   */
  async function reject(id: number, error: unknown) {
    await throwIfGeneral(error, entity.getPage);
    const isTakenBack = !entity.keepsForbidden && (await isForbidden(error, entity.getPage));
    const reason = errorMessage(error);
    const row = await rows.getById(id);
    if (row) {
      const name = entity.nameOf(row);
      rejections.set(id, { name, reason });
      if (isTakenBack) await forbidden.add(row, name);
    }
    console.warn(`[${logName}] refused:`, reason);
    return isTakenBack;
  }

  /** The same for the row itself. Until somebody changes it, it need not go out with every push. */
  async function rejectRow(row: Row, error: unknown) {
    const isTakenBack = await reject(row.id, error);
    refusals.add(row);
    return isTakenBack;
  }
}

/** A server that has failed need not have failed at once. */
const mayHaveStored = (error: unknown) => error instanceof ServerError;

/** A server that took the row names it. */
function confirmed<FromServer extends ServerRow>(answer: FromServer) {
  if (answer?.id && answer.uuid) return answer;
  throw new ServerError("Сервер не подтвердил изменение — попробуйте ещё раз через минуту");
}
