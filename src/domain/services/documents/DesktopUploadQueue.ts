import { existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import type {
  DocumentUploadRepository,
  NewUpload,
  UploadRow,
} from "../../repositories/DocumentUploadRepository.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { isTimeout, NetworkError } from "../../utils/serviceErrors.ts";
import type { ServiceDocument } from "../client/documents.ts";
import type { SavrionClient } from "../client/SavrionClient.ts";
import { isTitleTaken } from "../client/uploads.ts";
import type { GroupCredentialsStore } from "../groups/GroupCredentialsStore.ts";
import { withWindowGroup } from "../groups/WindowGroupContext.ts";
import type { DocumentSync } from "../sync/DocumentSync.ts";
import type { DirectUploads } from "./DirectUploads.ts";
import { isMergedPdf, isOwnTempFile } from "./documentFolders.ts";
import { findArrivedFile, findDocument } from "./findArrivedFile.ts";
import { fileToSend } from "./pickedFile.ts";

/** What happens to a row of the group in whose context the listeners are called. */
export type UploadQueueEvent =
  | { type: "uploading"; uploadId: number; title: string }
  | { type: "uploaded"; uploadId: number; serverDocumentId: number | null; title: string }
  | { type: "requeued"; uploadId: number }
  | { type: "failed"; uploadId: number; error: string };

type Listener = (event: UploadQueueEvent) => void;

type Needs = {
  client: SavrionClient;
  uploads: DocumentUploadRepository;
  directUploads: DirectUploads;
  documentSync: Pick<DocumentSync, "applyServerRow">;
  groupCredentials: Pick<GroupCredentialsStore, "list">;
  ownUploadsDir: string;
  onEvent?: Listener;
};

const TICK_MS = 60_000;
const MAX_UNANSWERED = 3;
const CUT_OFF = "Соединение обрывается на этом файле — возможно, он слишком большой";

/** Sends the files that wait for a connection. A pass sends those of one group, one after another. */
export class DesktopUploadQueue {
  readonly #needs: Needs;
  readonly #listeners = new Set<Listener>();
  /** By the uuid of the row: how often no answer has come, though the server could be reached. */
  readonly #unanswered = new Map<string, number>();
  #running: Promise<void> | null = null;
  #timer: NodeJS.Timeout | null = null;

  constructor({ onEvent, ...needs }: Needs) {
    this.#needs = needs;
    if (onEvent) this.subscribe(onEvent);
  }

  /** Answers the function that ends it. */
  subscribe(listener: Listener) {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  async enqueue(upload: NewUpload) {
    const id = await this.#needs.uploads.enqueue(upload);
    void this.processQuietly();
    return id;
  }

  /** Sends what waits in the group of the call. What comes meanwhile waits for the next pass. */
  async processAll(): Promise<{ skipped: "busy" } | { done: true }> {
    if (this.#running) return { skipped: "busy" };
    this.#running = this.#processPending().finally(() => {
      this.#running = null;
    });
    await this.#running;
    return { done: true };
  }

  /** The same in the background, after a pass that is running, of whichever group. */
  async processNext() {
    while (this.#running) await this.#running.catch(() => {});
    await this.processQuietly();
  }

  async #processPending() {
    const { uploads, directUploads } = this.#needs;
    for (const { id: uploadId, error } of await uploads.resetStaleUploading(directUploads.uuidsBeingSent())) {
      if (error) this.#emit({ type: "failed", uploadId, error });
    }
    for (const { id } of await uploads.pending()) {
      const row = await uploads.byId(id);
      // The user may have deleted it meanwhile.
      if (row?.state !== "pending") continue;
      const outcome = await this.#process(row);
      if (outcome === "server-lost") break;
    }
  }

  /** For passes in the background: whatever stops one, its rows wait for the next. */
  async processQuietly() {
    try {
      await this.processAll();
    } catch (error) {
      console.warn("[DesktopUploadQueue] pass failed:", errorMessage(error));
    }
  }

  async retryFailed() {
    await this.#needs.uploads.retryFailed();
    return this.processAll();
  }

  /** From now on every connected group gets its passes. The timer doesn't keep the process alive. */
  start() {
    if (this.#timer) return;
    this.#timer = setInterval(() => void this.#processGroups(), TICK_MS).unref();
    void this.#processGroups();
  }

  stop() {
    if (this.#timer) clearInterval(this.#timer);
    this.#timer = null;
  }

  async #processGroups() {
    try {
      for (const { short_name } of await this.#needs.groupCredentials.list()) {
        await withWindowGroup(short_name, () => this.processQuietly());
      }
    } catch (error) {
      console.warn("[DesktopUploadQueue] groups unavailable:", errorMessage(error));
    }
  }

  async #process(row: UploadRow): Promise<"settled" | "server-lost"> {
    const { uploads } = this.#needs;
    const { id: uploadId, uuid, title } = row;
    await uploads.markUploading(uploadId);
    this.#emit({ type: "uploading", uploadId, title });
    try {
      const document = await this.#send(row);
      const serverDocumentId = document?.id ?? null;
      await uploads.markUploaded(await uploads.idOf(uuid), serverDocumentId);
      this.#unanswered.delete(uuid);
      await this.#removeOwnFile(row);
      if (document?.id) await this.#show(document);
      this.#emit({ type: "uploaded", uploadId, serverDocumentId, title });
      return "settled";
    } catch (error) {
      const hasNoAnswer = error instanceof NetworkError;
      const isCutOff = hasNoAnswer && !isTimeout(error);
      const isServerLost = isCutOff && !(await this.#reachesServer());
      if (isServerLost || (hasNoAnswer && this.#countUnanswered(uuid) < MAX_UNANSWERED)) {
        await uploads.backToPending(await uploads.idOf(uuid));
        this.#emit({ type: "requeued", uploadId });
        // One file that can't get through must not hold up all others.
        return isServerLost ? "server-lost" : "settled";
      }
      this.#unanswered.delete(uuid);
      const reason = isCutOff ? CUT_OFF : errorMessage(error);
      await uploads.markFailed(await uploads.idOf(uuid), reason);
      this.#emit({ type: "failed", uploadId, error: reason });
      return "settled";
    }
  }

  async #send({ pdf_cache_uri: path, pdf_filename: name, title, ocr_text, filesize }: UploadRow) {
    const { client } = this.#needs;
    const sentTitle = title || name;
    if (isMergedPdf(path) && !existsSync(path)) {
      // It was sent and cleared away after the backup was made from which its row has come back.
      const sent = await findDocument(client, sentTitle, filesize);
      if (sent) return sent;
    }
    const file = await fileToSend(path, name || "document.pdf").catch((cause) => {
      // Without a code it is a reason that was written for the user.
      throw cause.code ? new Error(`файл больше не читается: ${name || path}`, { cause }) : cause;
    });
    try {
      return await client.createDocument({ file, title: sentTitle, ...(ocr_text && { content: ocr_text }) });
    } catch (error) {
      if (!isTitleTaken(error)) throw error;
      // It may have arrived already: the application was ended, or the line cut, before the answer came.
      const arrived = await findArrivedFile(client, path, sentTitle).catch(() => null);
      if (!arrived) throw error;
      return arrived;
    }
  }

  /** It leaves the queue, and would be nowhere to be seen until the next sync. */
  async #show(document: ServiceDocument) {
    try {
      await this.#needs.documentSync.applyServerRow(document);
    } catch (error) {
      console.warn("[DesktopUploadQueue] document comes with the next sync:", errorMessage(error));
    }
  }

  async #removeOwnFile({ pdf_cache_uri: path }: UploadRow) {
    if (!isOwnTempFile(path, this.#needs.ownUploadsDir)) return;
    // A file that stays costs only its room on the disk.
    await rm(path, { force: true }).catch(() => {});
  }

  /** A proxy may let everything pass but this one file. */
  #reachesServer() {
    return this.#needs.client.listDocuments({ limit: 1 }).then(
      () => true,
      () => false,
    );
  }

  #countUnanswered(uuid: string) {
    const count = (this.#unanswered.get(uuid) ?? 0) + 1;
    this.#unanswered.set(uuid, count);
    return count;
  }

  #emit(event: UploadQueueEvent) {
    for (const listener of this.#listeners) {
      try {
        listener(event);
      } catch (error) {
        console.warn("[DesktopUploadQueue] listener failed:", errorMessage(error));
      }
    }
  }
}
