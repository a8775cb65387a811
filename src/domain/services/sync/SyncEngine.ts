import type { SyncLogRepository } from "../../repositories/SyncLogRepository.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { AuthError, isUnreached } from "../../utils/serviceErrors.ts";
import { diagFileLog } from "../diagFileLog.ts";
import type { GroupCredentialsStore } from "../groups/GroupCredentialsStore.ts";
import type { SavrionCredentials } from "../groups/SavrionCredentials.ts";
import { currentWindowGroup } from "../groups/WindowGroupContext.ts";
import type { PushOptions } from "./groupRuns.ts";
import type { Rejection } from "./logRun.ts";

export type SyncCycleResult =
  | { skipped: "busy" | "no-credentials" }
  /** `ran` names what was brought here, `error` what failed beside it. With `isLost` no server was reached at all. */
  | { ok: true; ran: string[]; error: string | null; isLost?: true }
  | { ok: false; error: string };

type EntitySync = {
  pull: () => Promise<unknown>;
  push: (options: PushOptions) => Promise<{ pushed: number; rejected?: Rejection[] }>;
};

type Needs = {
  tagSync: EntitySync;
  /** By the names that results give them, in the same order. */
  otherSyncs: Record<string, EntitySync>;
  syncLog: SyncLogRepository;
  groupCredentials: GroupCredentialsStore;
  savrionCredentials: SavrionCredentials;
  /** Gets the names of what was brought here. */
  onSynced?: (ran: string[]) => void;
};

/** Brings all rows of a group in step with its server, one group at a time. */
export class SyncEngine {
  readonly #needs: Needs;
  #running: Promise<SyncCycleResult> | null = null;

  constructor(needs: Needs) {
    this.#needs = needs;
  }

  get isSyncing() {
    return this.#running !== null;
  }

  /** A call during another one is skipped, whichever group that is for. */
  async runAll(): Promise<SyncCycleResult> {
    if (this.#running) {
      console.log("[SyncEngine] Already syncing, skipping");
      diagFileLog("sync", "skip: busy (цикл уже идёт)");
      return { skipped: "busy" };
    }
    this.#running = this.#runForGroup().finally(() => {
      this.#running = null;
    });
    return await this.#running;
  }

  /** For work in the background: a failure is a result like any other, and stands in the log. */
  async runAllQuiet(): Promise<SyncCycleResult> {
    try {
      const result = await this.runAll();
      const text = JSON.stringify(result);
      console.log("[SyncEngine] cycle result:", text);
      diagFileLog("sync", `cycle result: ${text}`);
      return result;
    } catch (error) {
      console.error("[SyncEngine] cycle crashed:", error);
      return { ok: false, error: errorMessage(error) };
    }
  }

  /** The same for a group that nobody has synced yet: it follows the run for whichever other one. */
  async runNextQuiet() {
    while (this.#running) await this.#running.catch(() => {});
    return await this.runAllQuiet();
  }

  async #runForGroup(): Promise<SyncCycleResult> {
    const group = currentWindowGroup();
    if (!group || !(await this.#needs.groupCredentials.has(group))) {
      console.log("[SyncEngine] No credentials, skipping");
      diagFileLog("sync", "skip: no-credentials (нет активной группы и v1-кредов)");
      return { skipped: "no-credentials" };
    }
    diagFileLog("sync", "cycle start");
    return await this.#runCycle();
  }

  async #runCycle(): Promise<SyncCycleResult> {
    try {
      const { ran, failures, isLost } = await this.#syncAll();
      const error = failures.join("; ") || null;
      this.#needs.onSynced?.(ran);
      await this.#saveOutcome(!error ? "ok" : ran.length ? "partial" : "error", error);
      return { ok: true, ran, error, ...(isLost && { isLost }) };
    } catch (cause) {
      const error = errorMessage(cause);
      console.error("[SyncEngine] Cycle failed:", error);
      diagFileLog("sync", `cycle error: ${error}`);
      // The log comes first: it fails for a group that was removed meanwhile, of which nothing shall stay.
      await this.#needs.syncLog.log({ entity: "cycle", direction: "pull", status: "error", error });
      await this.#saveOutcome("error", error);
      return { ok: false, error };
    }
  }

  /** For the settings, which show the last sync of whatever group. */
  async #saveOutcome(lastSyncStatus: "ok" | "partial" | "error", lastError: string | null) {
    const lastSyncAt = new Date().toISOString();
    await this.#needs.savrionCredentials.save({ lastSyncAt, lastSyncStatus, lastError });
  }

  /** Fails only when the server refuses the group's credentials: every further request would be refused, too. */
  async #syncAll() {
    const { tagSync, otherSyncs } = this.#needs;
    const ran: string[] = [];
    const failures: string[] = [];
    const refusals: string[] = [];
    let isLost = true;

    // The others send the server's ids of their tags.
    const tagFailure = await failureOf(async () => {
      await tagSync.pull();
      await send("tags", tagSync, { isListed: true });
    });
    if (tagFailure) takeNote("Tag sync", "tags", tagFailure);
    else ran.push("tags");

    const runs = Object.entries(otherSyncs).map(async ([name, sync]) => {
      const pullFailure = await failureOf(sync.pull);
      if (pullFailure?.error instanceof AuthError) return { name, pullFailure, pushFailure: null };
      // At once: until the longest of the lists is here, others may have changed what this one has told.
      return {
        name,
        pullFailure,
        pushFailure: await failureOf(() => send(name, sync, { isListed: !pullFailure })),
      };
    });
    for (const { name, pullFailure, pushFailure } of await Promise.all(runs)) {
      if (pullFailure) takeNote(`${name} sync pull`, name, pullFailure);
      else ran.push(name);
      if (pushFailure) takeNote(`${name} sync push`, `${name}-push`, pushFailure);
    }
    // A request can also time out because it takes long.
    return { ran, failures: [...failures, ...refusals], isLost: isLost && ran.length === 0 };

    async function send(name: string, { push }: EntitySync, options: PushOptions) {
      const { rejected = [] } = await push(options);
      const reasons = new Set(rejected.map(({ reason }) => reason));
      for (const reason of reasons) refusals.push(`${name}-push: ${reason}`);
    }

    function takeNote(run: string, area: string, { error }: Failure) {
      console.warn(`[SyncEngine] ${run} failed:`, errorMessage(error));
      if (error instanceof AuthError) throw error;
      isLost &&= isUnreached(error);
      failures.push(`${area}: ${errorMessage(error)}`);
    }
  }
}

type Failure = { error: unknown };

async function failureOf(run: () => Promise<unknown>): Promise<Failure | null> {
  try {
    await run();
    return null;
  } catch (error) {
    return { error };
  }
}
