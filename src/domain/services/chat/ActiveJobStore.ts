import type { SecureStore } from "../../../platform/SecureStore.ts";
import type { ServerId } from "../../utils/bridgeEvents.ts";
import { createQueue } from "../../utils/createQueue.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { currentWindowGroup } from "../groups/WindowGroupContext.ts";

/** As it is stored, in this order. Entries of old versions end with `pausedAt`. */
type ActiveJobEnvelope = {
  jobId: ServerId;
  /** How the job began. */
  label: string | null;
  /** What the user has seen of the answer. */
  partialText: string | null;
  paused: boolean;
  pausedAt: string | null;
  /** By which a paused answer goes on. */
  runId: ServerId | null;
  /** When the server got the question, by its own clock. */
  askedAt: string | null;
  group: string | null;
  /** Its first words are not the answer yet. */
  isAnalysis: boolean;
};

/** An answer that the server is working at or holds paused. */
export type ActiveJob = Omit<ActiveJobEnvelope, "jobId" | "group"> & { job_id: ServerId };

type Job = Pick<ActiveJobEnvelope, "jobId" | "label" | "askedAt"> & {
  isAnalysis?: boolean;
  keepPartial?: boolean;
};

/**
 * Which dialogs of the calling group wait for an answer, by their server ids. It outlives the process, so an answer is
 * found again after a restart. Nothing here throws: an entry that cannot be kept costs no more than that.
 */
export class ActiveJobStore {
  readonly #secureStore: SecureStore;
  /** A piece of text that is stored late must not bring back the entry of an answer that has ended. */
  readonly #inTurn = createQueue();

  constructor(secureStore: SecureStore) {
    this.#secureStore = secureStore;
  }

  /** Takes the place of an earlier job, whose text it keeps on demand. */
  async setActiveJob(dialogServerId: ServerId | null, job: Job) {
    const { jobId, label, askedAt, isAnalysis = false, keepPartial } = job;
    await this.#change("set", dialogServerId, (entry) => ({
      jobId,
      label,
      partialText: (keepPartial && entry?.partialText) || null,
      paused: false,
      pausedAt: null,
      runId: null,
      askedAt,
      group: currentWindowGroup(),
      isAnalysis,
    }));
  }

  async getActiveJob(dialogServerId: ServerId | null): Promise<ActiveJob | null> {
    const entry = await this.#attempt("get", () => this.#read(dialogServerId));
    if (!entry) return null;
    const { jobId, group, ...job } = entry;
    return { job_id: jobId, ...job };
  }

  async setActiveJobPaused(dialogServerId: ServerId | null, partialText: string, runId: ServerId | null) {
    const pausedAt = new Date().toISOString();
    await this.#change(
      "setPaused",
      dialogServerId,
      (entry) =>
        entry && { ...entry, partialText: partialText || entry.partialText, paused: true, pausedAt, runId },
    );
  }

  async setActiveJobPartialText(dialogServerId: ServerId | null, partialText: string) {
    await this.#change("setPartialText", dialogServerId, (entry) => entry && { ...entry, partialText });
  }

  async clearActiveJob(dialogServerId: ServerId | null) {
    await this.#attempt("clear", async () => {
      if (await this.#read(dialogServerId)) await this.#secureStore.deleteItemAsync(keyOf(dialogServerId));
    });
  }

  async #change(
    what: string,
    dialogServerId: ServerId | null,
    change: (entry: ActiveJobEnvelope | null) => ActiveJobEnvelope | null,
  ) {
    if (!dialogServerId) return;
    await this.#attempt(what, async () => {
      const changed = change(await this.#read(dialogServerId));
      if (changed) await this.#secureStore.setItemAsync(keyOf(dialogServerId), JSON.stringify(changed));
    });
  }

  async #read(dialogServerId: ServerId | null) {
    const entry = dialogServerId
      ? parseEntry(await this.#secureStore.getItemAsync(keyOf(dialogServerId)))
      : null;
    // Dialogs of two groups can have the same id.
    const isOfOtherGroup = entry?.group && entry.group !== currentWindowGroup();
    return isOfOtherGroup ? null : entry;
  }

  async #attempt<Result>(what: string, run: () => Promise<Result>) {
    try {
      return await this.#inTurn(run);
    } catch (error) {
      console.warn(`[ActiveJobStore] ${what} failed:`, errorMessage(error));
      return null;
    }
  }
}

const keyOf = (dialogServerId: ServerId | null) => `qel_active_job_${dialogServerId}`;

function parseEntry(stored: unknown): ActiveJobEnvelope | null {
  if (typeof stored !== "string" || !stored) return null;
  const { jobId, label, partialText, paused, pausedAt, runId, askedAt, group, isAnalysis } =
    parseRecord(stored);
  const id = idOf(jobId);
  if (!id) return null;
  return {
    jobId: id,
    label: textOf(label),
    partialText: textOf(partialText),
    paused: paused === true,
    pausedAt: textOf(pausedAt),
    runId: idOf(runId),
    askedAt: textOf(askedAt),
    group: textOf(group),
    isAnalysis: isAnalysis === true,
  };
}

/** Old versions stored the job's id alone. */
function parseRecord(stored: string): Record<string, unknown> {
  if (!stored.startsWith("{")) return { jobId: stored };
  try {
    return JSON.parse(stored);
  } catch {
    console.warn(
      "[ActiveJobStore] JSON parse failed, treating as plain string:",
      stored.length,
      "characters",
    );
    return { jobId: stored };
  }
}

const textOf = (value: unknown) => (typeof value === "string" ? value : null);
const idOf = (value: unknown) =>
  typeof value === "number" || typeof value === "string" ? value || null : null;
