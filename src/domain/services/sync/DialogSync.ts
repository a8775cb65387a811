import type { DialogRepository } from "../../repositories/DialogRepository.ts";
import type { MessageRepository } from "../../repositories/MessageRepository.ts";
import type { SyncLogRepository } from "../../repositories/SyncLogRepository.ts";
import type { DialogRow } from "../../utils/chat.ts";
import { changedAtMs, compareByUpdatedAt } from "../../utils/compareByUpdatedAt.ts";
import { DEFAULT_DIALOG_TITLE, isDefaultDialogTitle } from "../../utils/dialogTitle.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { AuthError, isRefusal } from "../../utils/serviceErrors.ts";
import type { ServiceDialog, ServiceMessage } from "../client/dialogs.ts";
import type { SavrionClient } from "../client/SavrionClient.ts";
import { requireWindowGroup } from "../groups/WindowGroupContext.ts";
import { isGone, isRefusedAlone, isWithdrawn, throwIfGeneral } from "./failedRequests.ts";
import { groupRuns, type PushOptions } from "./groupRuns.ts";
import { logRun, type Rejection, reportRejections } from "./logRun.ts";
import { type Outcome, pullList, type Transaction } from "./pullList.ts";
import type { PageRequest } from "./readList.ts";

type Needs = {
  dialogs: DialogRepository;
  messages: MessageRepository;
  syncLog: SyncLogRepository;
  transaction: Transaction;
  client: SavrionClient;
};

/** A dialog of the list, with its messages where they were fetched. */
type FetchedDialog = ServiceDialog & {
  found: "unchanged" | "deleted" | "listed" | "whole";
  /** What the dialog had here when it was asked for. */
  version: string;
};

/** How a dialog must be refused to go, and whether a list that can be trusted lacks it as well. */
type Evidence = { statuses?: number[]; isUnlisted?: boolean };

export type DialogSync = ReturnType<typeof createDialogSync>;

const PAGE_SIZE = 100;
const DETAIL_CHUNK = 5;
const BATCH_SIZE = 5;
const AUTH_PROBE_INTERVAL_MS = 5 * 60 * 1000;
const FULL_DETAIL_INTERVAL_MS = 15 * 60 * 1000;
const MERGE_ATTEMPTS = 5;

/**
 * Keeps the dialogs of a group as its server has them. Messages are only read from there: whoever writes one sends it,
 * and the server stores the answers itself.
 */
export function createDialogSync({ dialogs, messages, syncLog, transaction, client }: Needs) {
  /** By group, on the clock that nobody can set back. */
  const lastFullDetailAt = new Map<string, number>();
  /** Dialogs whose messages could not be read: the next pull tries them again. */
  const unread = new Set<string>();
  const lastAuthProbeAt = new Map<string, number>();
  /** A list that was asked for before the deletion would bring them back. */
  const deletedHere = new Set<string | null>();

  return { ...groupRuns({ pull, push }), pullMessages, removeWithdrawn, deleteOnServer };

  /** An expired session is not refused the list, but gets an empty one. */
  async function pull() {
    const first = await pullOnce();
    const session = first.suspiciousEmpty ? await probeSession() : null;
    // So does whoever may read nothing any more. A server that has lost all dialogs refuses none.
    if (session === "alive") {
      const all = await dialogs.findLocallySyncedMissingFromServer([]);
      await removeMissing(all, { statuses: [403] });
    }
    if (session !== "renewed") return first;
    console.log("[DialogSync] пустой мягкий список + дохлая сессия — перелогин, повторяем pull");
    const second = await pullOnce();
    return {
      pulled: first.pulled + second.pulled,
      messagesPulled: first.messagesPulled + second.messagesPulled,
      suspiciousEmpty: second.suspiciousEmpty,
    };
  }

  /** The profile does refuse it, and then the client signs in anew. Null when nobody can tell, or has just been told. */
  async function probeSession() {
    const group = requireWindowGroup();
    if (isRecent(lastAuthProbeAt.get(group), AUTH_PROBE_INTERVAL_MS)) return null;
    const signInCount = await client.signInCount();
    try {
      await client.getProfile();
    } catch (error) {
      console.warn("[DialogSync] auth probe failed:", errorMessage(error));
      return null;
    }
    if ((await client.signInCount()) !== signInCount) return "renewed";
    lastAuthProbeAt.set(group, performance.now());
    return "alive";
  }

  async function pullOnce() {
    const group = requireWindowGroup();
    const startedAt = performance.now();
    const askedAtMs = Date.now();
    // The list doesn't tell of new messages.
    const isFull = !isRecent(lastFullDetailAt.get(group), FULL_DETAIL_INTERVAL_MS);
    const disturbed = new Map<string, ServiceDialog>();
    let messagesPulled = 0;

    const { pulled, seen, missing } = await pullList<FetchedDialog>({
      syncLog,
      transaction,
      entity: "dialog",
      logName: "DialogSync",
      pageSize: PAGE_SIZE,
      batchSize: BATCH_SIZE,
      getPage,
      store,
      rows: dialogs,
      removeMissing,
    });
    for (const dialog of disturbed.values()) {
      const row = await dialogs.getByUuid(dialog.uuid);
      if (!row) continue;
      try {
        await pullMessages(row, async () => (await client.getDialog(dialog.id)).messages ?? []);
      } catch (error) {
        if (error instanceof AuthError) throw error;
        unread.add(dialog.uuid);
        console.warn(`[DialogSync] messages of ${dialog.id} wait for the next pull:`, errorMessage(error));
      }
    }
    // An ended session gets an empty list.
    if (isFull && seen > 0) lastFullDetailAt.set(group, startedAt);
    return { pulled, messagesPulled, suspiciousEmpty: seen === 0 && missing > 0 };

    async function getPage(request: PageRequest) {
      const page = await client.getDialogs(request);
      const items: FetchedDialog[] = [];
      for (let start = 0; start < page.items.length; start += DETAIL_CHUNK) {
        items.push(...(await Promise.all(page.items.slice(start, start + DETAIL_CHUNK).map(fetchDetail))));
      }
      return { ...page, items };
    }

    async function fetchDetail(listed: ServiceDialog): Promise<FetchedDialog> {
      const row = await dialogs.getByUuid(listed.uuid);
      const isKnown = row && isUpToDate(row, listed) && !unread.has(listed.uuid);
      if (!isFull && isKnown) return { ...listed, found: "unchanged", version: "" };
      const version = row ? await messages.getVersion(row.id) : "";
      try {
        const detail = await client.getDialog(listed.id);
        unread.delete(listed.uuid);
        messagesPulled += detail.messages?.length ?? 0;
        return { ...listed, ...detail, found: "whole", version };
      } catch (error) {
        if (await isGone(error, client.getDialogs)) return { ...listed, found: "deleted", version };
        const text = `[DialogSync] detail fetch failed for ${listed.id}, falling back to list-item:`;
        console.warn(text, errorMessage(error));
        unread.add(listed.uuid);
        return { ...listed, found: "listed", version };
      }
    }

    async function store({ found, version, messages: sent = [], ...dialog }: FetchedDialog) {
      if (deletedHere.has(dialog.uuid)) return null;
      if (found === "unchanged") return "skipped";
      const row = await dialogs.getByUuid(dialog.uuid);
      if (found === "deleted") {
        if (row) await dialogs.hardDelete(row.id);
        return "skipped";
      }
      const outcome = await storeDialog(row, dialog, askedAtMs);
      const id = row?.id ?? (await dialogs.getByUuid(dialog.uuid))?.id;
      if (found === "whole" && id) {
        const merged = await mergeMessages({ id, uuid: dialog.uuid }, sent, version);
        if (!merged) disturbed.set(dialog.uuid, dialog);
        else if (merged.refusedCount) return "partial";
      }
      return outcome;
    }
  }

  async function storeDialog(
    row: DialogRow | null,
    dialog: ServiceDialog,
    askedAtMs = Date.now(),
  ): Promise<Outcome> {
    // Until the server has found a name, the dialog bears its first question here.
    const title = isDefaultDialogTitle(dialog.title) ? (row?.title ?? dialog.title) : dialog.title;
    // Only deletions wait here. Any other change has reached the server first, and the answer lacks it if it came later.
    const isUnheard = row?.sync_state === "pending_delete" || changedAtMs(row) > askedAtMs;
    if (row && isUnheard && compareByUpdatedAt(row, dialog) === "local") {
      const { user_id, share_link_hash } = row;
      await dialogs.backfillMetadata(row.id, {
        user_id: user_id ?? dialog.user_id,
        share_link_hash: share_link_hash ?? dialog.share_link_hash,
      });
      return "skipped";
    }
    await dialogs.upsertFromServer({ ...dialog, title });
    return row ? "updated" : "new";
  }

  /** A dialog can be missing from the list for other reasons than its deletion, so the server is asked for each. */
  async function removeMissing(missing: { id: number }[], evidence: Evidence = { isUnlisted: true }) {
    for (let start = 0; start < missing.length; start += DETAIL_CHUNK) {
      await Promise.all(
        missing.slice(start, start + DETAIL_CHUNK).map(({ id }) => removeWithdrawn(id, evidence)),
      );
    }
  }

  /**
   * Takes a dialog away if the server has it no longer, or no longer for this user: somebody else's is refused then. Tells
   * whether it did. The user's own goes only with a list that lacks it: nobody else can have withdrawn it, and a server that
   * was set back to an earlier day may only have lost it.
   */
  async function removeWithdrawn(id: number, { statuses = [403, 404], isUnlisted = false }: Evidence = {}) {
    const { server_id: serverId, user_id: ownerId = null } = (await dialogs.getById(id)) ?? {};
    if (!serverId) return false;
    const isOthers = async () => ownerId !== null && ownerId !== (await client.getProfile()).id;
    const isGoneBy = async (error: unknown) =>
      (await isRefusedAlone(error, client.getDialogs, statuses)) && (isUnlisted || isOthers());
    const mustGo = await isWithdrawn(client, () => client.getDialog(serverId), isGoneBy).catch((error) => {
      console.warn(`[DialogSync] missing dialog ${id} stays:`, errorMessage(error));
      return false;
    });
    if (mustGo) await dialogs.hardDelete(id);
    return mustGo;
  }

  /**
   * Makes the messages of a dialog those that are fetched. When somebody writes here meanwhile, they are fetched again.
   */
  async function pullMessages(
    dialog: Pick<DialogRow, "id" | "uuid">,
    fetchMessages: () => Promise<ServiceMessage[]>,
  ) {
    const { id, uuid } = dialog;
    if (!uuid) return;
    for (let attempt = 0; attempt < MERGE_ATTEMPTS; attempt++) {
      const version = await messages.getVersion(id);
      if (await mergeMessages({ id, uuid }, await fetchMessages(), version)) return;
    }
    throw new Error(`Dialog ${id} changes all the time`);
  }

  async function mergeMessages(
    dialog: { id: number; uuid: string },
    sent: ServiceMessage[],
    version: string,
  ) {
    const merged = await messages.merge(dialog, sent, version);
    if (merged?.prunedCount) {
      console.log(`[DialogSync] pruned ${merged.prunedCount} zombie messages in dialog ${dialog.id}`);
    }
    return merged;
  }

  /** Sends deletions and new dialogs. Whoever changes one that the server knows sends the change himself. */
  async function push({ isListed = false }: PushOptions = {}) {
    // By now the id of a deleted one may be that of another dialog.
    if (!isListed && (await dialogs.getPendingDelete()).length > 0) await pull();
    return logRun(syncLog, { entity: "dialog", direction: "push", logName: "DialogSync" }, async (report) => {
      const rejected: Rejection[] = [];
      const deleted = await sendEach("delete", await dialogs.getPendingDelete(), deleteOnServer);
      const unsent = await dialogs.getPendingPush();
      const isNew = ({ server_id }: DialogRow) => server_id === null;
      const created = await sendEach("create", unsent.filter(isNew), createOnServer);
      report.count = deleted + created;
      reportRejections(report, rejected);
      console.log(`[DialogSync] push: del=${deleted} new=${created}`);
      return { pushed: report.count };

      /** Answers how many went through. One that the server refuses, or fails at, doesn't hold up the others. */
      async function sendEach(
        what: "delete" | "create",
        waiting: DialogRow[],
        send: (dialog: DialogRow) => Promise<void>,
      ) {
        let count = 0;
        for (const dialog of waiting) {
          try {
            await send(dialog);
            count += 1;
          } catch (error) {
            await throwIfGeneral(error, client.getDialogs);
            rejected.push({ name: dialog.title || DEFAULT_DIALOG_TITLE, reason: errorMessage(error) });
            console.warn(`[DialogSync] ${what} rejected for dialog ${dialog.id}:`, errorMessage(error));
          }
        }
        return count;
      }
    });
  }

  /** Takes a dialog that is marked for it away for good. One whose deletion the server refuses comes back. */
  async function deleteOnServer({ id, server_id, uuid }: DialogRow) {
    try {
      if (server_id !== null) await client.deleteDialog(server_id);
    } catch (error) {
      if (!(await isGone(error, client.getDialogs))) {
        if (isRefusal(error) && server_id !== null) await bringBack(id, server_id);
        throw error;
      }
    }
    deletedHere.add(uuid);
    await dialogs.hardDelete(id);
  }

  async function bringBack(id: number, serverId: number) {
    await dialogs.restore(id);
    try {
      // When it was changed last is known only there.
      await storeDialog(await dialogs.getById(id), await client.getDialog(serverId));
    } catch (error) {
      console.warn(`[DialogSync] dialog ${id} waits for the next pull:`, errorMessage(error));
    }
  }

  async function createOnServer({ id, mode, graph_mode, title, access_level }: DialogRow) {
    const created = await client.createDialog({ mode, graph_mode, title, access_level });
    await dialogs.markSynced(id, created.id, created.uuid);
  }
}

function isUpToDate(row: DialogRow, listed: ServiceDialog) {
  const isShared = listed.access_level === "link" || listed.access_level === "public";
  return (
    row.sync_state === "synced" &&
    compareByUpdatedAt(row, listed) !== "server" &&
    row.user_id !== null &&
    !(isShared && row.share_link_hash === null)
  );
}

const isRecent = (at: number | undefined, maxAgeMs: number) =>
  at !== undefined && performance.now() - at < maxAgeMs;
