import { randomUUID } from "node:crypto";
import { stat } from "node:fs/promises";
import type { DocumentUploadRepository } from "../../repositories/DocumentUploadRepository.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { messageWithStatus, NetworkError } from "../../utils/serviceErrors.ts";
import type { SavrionClient } from "../client/SavrionClient.ts";
import type { PushSubscriptions } from "../push/PushSubscriptions.ts";
import { docsUploadLog } from "./docsUploadLog.ts";
import { fileToSend, type PickedFile, pickedName } from "./pickedFile.ts";

export type FileToUpload = PickedFile & {
  title?: string;
  /** It is a photo of which a part is missing, and its user hasn't heard of that. */
  isDamaged?: boolean;
};

export type UploadResult =
  | { name: string; ok: true; serverId: number | null }
  | { name: string; ok: true; queued: true }
  | { name: string; ok: false; error: string };

type Needs = {
  client: SavrionClient;
  uploads: DocumentUploadRepository;
  push: Pick<PushSubscriptions, "watchDocument">;
};

type NotedFile = {
  path: string;
  name: string;
  title: string;
  uuid: string;
  isDamaged: boolean;
};

// Whoever doesn't know it throws the paper away.
const DAMAGED = "Фото повреждено — скопируйте его ещё раз или загрузите как есть";

/** Sends the files that the user has just chosen. */
export class DirectUploads {
  readonly #needs: Needs;
  readonly #uuidsBeingSent = new Set<string>();

  constructor(needs: Needs) {
    this.#needs = needs;
  }

  /** Of the rows that the queue must leave alone. */
  uuidsBeingSent() {
    return [...this.#uuidsBeingSent];
  }

  /**
   * One after another, with a result for each in its place. What finds no connection is left to the queue, and so is
   * everything behind it. A refused file stays there, too, when whoever chose it `isGone` and reads no answer.
   */
  async send(files: (FileToUpload | null)[], { isGone }: { isGone: () => boolean }) {
    // Noted before the first is sent: if the application ends on the way, the queue sends the others.
    const noted: (NotedFile | null)[] = [];
    for (const file of files) noted.push(file?.path ? await this.#note(file.path, file) : null);

    const results: UploadResult[] = [];
    const refused: { file: NotedFile; error: string }[] = [];
    let lost: NetworkError | null = null;
    for (const file of noted) {
      if (!file) {
        results.push({ name: "(без пути)", ok: false, error: "не указан путь файла" });
        continue;
      }
      const outcome: UploadResult | NetworkError = file.isDamaged
        ? { name: file.name, ok: false, error: DAMAGED }
        : (lost ?? (await this.#send(file)));
      if (outcome instanceof NetworkError) lost = outcome;
      const result = outcome instanceof NetworkError ? await this.#queue(file, outcome) : outcome;
      results.push(result);
      if (result.ok) this.#uuidsBeingSent.delete(file.uuid);
      else refused.push({ file, error: result.error });
    }
    // Only now, as the user may go while the last files are being sent.
    for (const { file, error } of refused) await this.#putAway(file, isGone() ? error : null);
    return results;
  }

  async #note(path: string, file: FileToUpload): Promise<NotedFile> {
    const name = pickedName(file);
    const title = file.title || name;
    const uuid = randomUUID();
    this.#uuidsBeingSent.add(uuid);
    try {
      const { size } = await stat(path);
      const upload = { uuid, title, pdfFilename: name, pdfCacheUri: path, filesize: size };
      const refusal = file.isDamaged ? DAMAGED : null;
      await this.#needs.uploads.enqueue(upload, { isBeingSent: true, refusal });
    } catch (error) {
      // A file that can't be read fails in its turn, and any other can still be sent.
      console.warn("[main-domain] docs.uploadFiles enqueue failed:", errorMessage(error));
    }
    return { path, name, title, uuid, isDamaged: file.isDamaged === true };
  }

  /** Answers the error when there is no connection. */
  async #send(noted: NotedFile): Promise<UploadResult | NetworkError> {
    const { path, name, title, uuid } = noted;
    try {
      const file = await fileToSend(path, name);
      docsUploadLog(`start ${name} (${file.buffer.size} Б)`);
      const document = await this.#needs.client.createDocument({ file, title });
      const serverId = document?.id ?? null;
      await this.#recordUploaded(uuid, serverId, document?.title);
      void this.#needs.push.watchDocument(serverId, document?.title || title);
      docsUploadLog(`ok ${name} → serverId=${serverId}`);
      return { name, ok: true, serverId };
    } catch (error) {
      if (error instanceof NetworkError) return error;
      docsUploadLog(`FAILED ${name}: ${messageWithStatus(error)}`);
      return { name, ok: false, error: errorMessage(error) };
    }
  }

  async #recordUploaded(uuid: string, serverId: number | null, title: string | undefined) {
    const { uploads } = this.#needs;
    try {
      await uploads.markUploaded(await uploads.idOf(uuid), serverId, title);
    } catch (error) {
      console.warn("[main-domain] docs.uploadFiles recordUploaded failed:", errorMessage(error));
    }
  }

  async #queue({ name, uuid }: NotedFile, lost: NetworkError): Promise<UploadResult> {
    const { uploads } = this.#needs;
    try {
      const uploadId = await uploads.idOf(uuid);
      if (!uploadId) throw new Error("the file is not noted");
      await uploads.backToPending(uploadId);
      docsUploadLog(`queued ${name} (нет сети — уйдёт из фоновой очереди)`);
      return { name, ok: true, queued: true };
    } catch (error) {
      docsUploadLog(`FAILED ${name}: enqueue ${errorMessage(error)}`);
      return { name, ok: false, error: errorMessage(lost) };
    }
  }

  /** Nothing of a refused file stays here, unless there is something that the user has still to hear. */
  async #putAway({ uuid }: NotedFile, unheard: string | null) {
    const { uploads } = this.#needs;
    try {
      const uploadId = await uploads.idOf(uuid);
      if (unheard === null) await uploads.deleteRow(uploadId);
      else await uploads.markFailed(uploadId, unheard);
    } catch (error) {
      console.warn("[main-domain] docs.uploadFiles cleanup failed:", errorMessage(error));
    } finally {
      this.#uuidsBeingSent.delete(uuid);
    }
  }
}
