import { basename } from "node:path";
import type { Emit, VoiceEvents } from "../../utils/bridgeEvents.ts";
import { createQueue } from "../../utils/createQueue.ts";
import { failureText } from "../../utils/humanizeError.ts";
import type { VoiceEngineId } from "../../utils/voiceEngines.ts";
import { downloadBundle } from "./downloadBundle.ts";
import type { VoiceBundleStorage } from "./VoiceBundleStorage.ts";

type VoiceDownload = VoiceEvents["voice-download"];
type Job = { download: VoiceDownload; cancellation: AbortController };
type Needs = { storage: VoiceBundleStorage; emit: Emit<VoiceEvents> };

/** Fetches voice packages from the maker's server, and is the only one that changes them. */
export class VoiceDownloadManager {
  readonly #storage: VoiceBundleStorage;
  readonly #emit: Needs["emit"];
  readonly #jobs = new Map<VoiceEngineId, Job>();
  /** Whatever changes a package waits for the change before it. */
  readonly #inTurn = { kokoro: createQueue(), irina: createQueue() };

  constructor({ storage, emit }: Needs) {
    this.#storage = storage;
    this.#emit = emit;
  }

  /** How far the running download has come; null when there is none. */
  status(engineId: VoiceEngineId) {
    const job = this.#jobs.get(engineId);
    return job ? { ...job.download } : null;
  }

  isDownloading(engineId: VoiceEngineId) {
    return this.#jobs.has(engineId);
  }

  /** Lets a download that runs go on, else begins one from the given server. Its events tell how it ends. */
  start(engineId: VoiceEngineId, serverAddress: string) {
    if (this.isDownloading(engineId)) return;
    const nothing = { bytes: 0, totalBytes: 0, fileIndex: 0, fileCount: 0, progress: 0 };
    const job: Job = {
      download: { engineId, phase: "manifest", ...nothing },
      cancellation: new AbortController(),
    };
    this.#jobs.set(engineId, job);
    void this.#inTurn[engineId](() => this.#run(job, serverAddress));
  }

  /** Whether there was a download to cancel. */
  cancel(engineId: VoiceEngineId) {
    const job = this.#jobs.get(engineId);
    job?.cancellation.abort();
    return job !== undefined;
  }

  /** Waits until a running download has ended: what it still writes would be left over. */
  async remove(engineId: VoiceEngineId) {
    this.cancel(engineId);
    await this.#inTurn[engineId](() => this.#storage.deleteBundle(engineId));
  }

  /** Brings what is derived from the files of an installed package up to date. */
  async refresh(engineId: VoiceEngineId) {
    await this.#inTurn[engineId](async () => {
      if (this.#storage.bundleReady(engineId)) await this.#storage.prepareBundle(engineId);
    });
  }

  async #run({ download, cancellation: { signal } }: Job, serverAddress: string) {
    const { engineId } = download;
    const tell = (progress: Partial<VoiceDownload>) => {
      Object.assign(download, progress);
      this.#emit("voice-download", { ...download });
    };
    const end = (outcome: Partial<VoiceDownload>) => {
      this.#jobs.delete(engineId);
      tell(outcome);
    };

    try {
      const folder = this.#storage.bundleDir(engineId);
      const root = `${serverAddress}/static/uploads/tts/${basename(folder)}`;
      tell({ phase: "manifest" });
      await downloadBundle({ root, folder, signal, tell });
      signal.throwIfAborted();
      tell({ phase: "preparing" });
      await this.#storage.prepareBundle(engineId);
      end({ phase: "done" });
    } catch (error) {
      if (signal.aborted) return end({ phase: "cancelled" });
      console.warn(`[VoiceDownload] ${engineId}:`, error);
      end({ phase: "error", message: failureText(error) });
    }
  }
}
