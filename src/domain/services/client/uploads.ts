import { ClientError, OversizedAnswer, ServerError } from "../../utils/serviceErrors.ts";
import { readAnswer, safeDetail, safeJson } from "./answers.ts";
import type { ServiceDocument } from "./documents.ts";
import type { GroupRequests } from "./groupRequests.ts";
import { cutFileName, cutText, multipart } from "./multipart.ts";
import { path } from "./paths.ts";
import { requireArgument } from "./requireArgument.ts";

/** A `Blob` of a file on disk (`fs.openAsBlob`) is read while it is sent, so its size does not matter. */
export type UploadFile = { name: string; buffer: Uint8Array | Blob; mimeType?: string };

export type NewDocument = {
  file: UploadFile;
  title?: string;
  description?: string | null;
  /** The document's text, when it is known already. */
  content?: string | null;
  /** Whether the service puts the document into the knowledge graph. */
  enable_graph_rag?: boolean;
  tag_ids?: number[];
};

/** Without any progress; a slow line may take as long as it needs. */
const UPLOAD_TIMEOUT_MS = 120_000;
const SHOWN_TITLE_LENGTH = 60;

export function uploadCalls({ send }: GroupRequests) {
  async function upload(address: string, name: string, fields: [string, string][], file: UploadFile) {
    const form = () =>
      multipart("----KorvanDesktop", fields, {
        plainName: "upload.bin",
        name: cutFileName(file.name),
        type: file.mimeType || "application/octet-stream",
        content: file.buffer,
      });
    const compose = () => ({ method: "POST", timeoutMs: UPLOAD_TIMEOUT_MS, ...form() });
    const response = await send(address, compose, { name });
    const { status } = response;
    if (status >= 500) {
      const detail = (await safeDetail(response)) || "сервер недоступен, попробуйте позже";
      throw new ServerError(`Server ${status}: ${detail}`, { status });
    }
    if (status >= 400) {
      const body = await safeJson(response);
      const { detail } = (body ?? {}) as { detail?: unknown };
      const shown = typeof detail === "string" ? detail : JSON.stringify(body);
      throw new ClientError(`Client ${status}: ${shown}`, { status, body });
    }
    try {
      return await readAnswer(response);
    } catch (error) {
      // The file has arrived, and comes back with a text of any length.
      if (error instanceof OversizedAnswer) return null;
      throw error;
    }
  }

  return {
    async createDocument(document: NewDocument) {
      const { file, title, description, content, enable_graph_rag = true, tag_ids = [] } = document;
      requireArgument(file?.name && file.buffer, "file.{uri,name}");
      const shownTitle = title || file.name;
      const fields: [string, string][] = [["title", cutText(shownTitle)]];
      if (description != null) fields.push(["description", description]);
      if (content != null) fields.push(["content", content]);
      fields.push(["enable_graph_rag", String(Boolean(enable_graph_rag))]);
      for (const tagId of tag_ids) fields.push(["tag_ids", String(tagId)]);
      try {
        return (await upload("/api/documents", "createDocument(buffer)", fields, file)) as ServiceDocument;
      } catch (error) {
        if (!isTitleTaken(error)) throw error;
        const { status, body } = error;
        throw new ClientError(
          `На сервере уже есть документ с названием «${cutText(shownTitle, SHOWN_TITLE_LENGTH)}». Измените название и отправьте снова.`,
          { status, body },
        );
      }
    },

    /** Gives the document a new version of its file; the service keeps the earlier ones. */
    async uploadDocumentFile(id: number | string, { file }: { file: UploadFile }) {
      requireArgument(id, "serverId");
      requireArgument(file?.buffer && file.name, "file.{buffer,name}");
      return await upload(path`/api/documents/${id}/file`, "uploadDocumentFile", [], file);
    },
  };
}

/** Whether the service has refused a document because another has its title. */
export function isTitleTaken(error: unknown): error is ClientError {
  if (!(error instanceof ClientError)) return false;
  const { code } = (error.body ?? {}) as { code?: unknown };
  return code === "already_exists";
}
