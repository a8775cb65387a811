/*
 * Starts an export job on the server, asks how far it is, downloads the finished archive, and
 * uploads an archive for import. The `job_id` from the first call is what the status and download
 * calls take, and a download before the job is done is answered with 409. Starting and polling use
 * `request`, which gives parsed answers; the two file transfers use `send`, so they check the
 * status of the raw response themselves.
 */
import { AuthError, ClientError } from "../../utils/serviceErrors.ts";
import { dropBody, readAnswer, safeDetail } from "./answers.ts";
import { type DownloadedFile, readFile, sendForFile } from "./downloads.ts";
import type { GroupRequests } from "./groupRequests.ts";
import { cutText, multipart } from "./multipart.ts";
import { path } from "./paths.ts";
import { requireArgument } from "./requireArgument.ts";

/** The whole group with its graph, or the files of the documents only. */
export type ExportMode = "all" | "docs";

export type ExportStatus = {
  /** Other values while it runs. */
  status: "done" | "failed" | string;
  phase: string | null;
  progress: { done: number; total: number } | null;
  error: string | null;
  download_url: string | null;
};

export type ImportReport = { imported: number; failed: number; imported_ids: number[]; errors: unknown[] };

/** The server unpacks the whole archive before it answers. */
const IMPORT_TIMEOUT_MS = 300_000;

/** Archives of documents: a job of the server makes one, and one can be read back. */
export function archiveCalls({ request, send }: GroupRequests) {
  return {
    async exportDocuments(documentIds: number[], { mode = "all" }: { mode?: ExportMode } = {}) {
      // Checks the length and not the list, because an empty array is truthy while its length of 0
      // is not.
      requireArgument(documentIds?.length, "document_ids[]");
      const body = { document_ids: documentIds, mode };
      return await request<{ job_id: string; status: string }>("POST", "/api/documents/export", { body });
    },

    async getExportStatus(jobId: string) {
      requireArgument(jobId, "jobId");
      return await request<ExportStatus>("GET", path`/api/documents/export/${jobId}/status`);
    },

    async downloadExportBuffer(jobId: string): Promise<DownloadedFile> {
      requireArgument(jobId, "jobId");
      const response = await sendForFile(send, path`/api/documents/export/${jobId}/download`);
      const { status } = response;
      // The errors below are made from the status alone, so the body is dropped here once for all
      // of them.
      if (status >= 400) dropBody(response);
      if (status === 401) throw new AuthError("Export download failed after re-login");
      // Has to stand before the general check for 400 and above, which would otherwise take the
      // 409 and lose the hint to try again.
      if (status === 409) {
        throw new ClientError("Архив ещё не готов — попробуйте через минуту", { status });
      }
      if (status >= 400) throw new ClientError(`Export download ${status}`, { status });
      return await readFile(response, { name: `export-${jobId}.zip`, type: "application/zip" });
    },

    async importArchiveBuffer(zip: Uint8Array | Blob, filename: string) {
      requireArgument(zip && filename, "zipBuffer/filename");
      const form = () =>
        multipart("----korvan", [], { name: cutText(filename), type: "application/zip", content: zip });
      // `send` gets this function and not a finished request, so each call of it builds the
      // multipart body anew.
      const compose = () => ({ method: "POST", timeoutMs: IMPORT_TIMEOUT_MS, ...form() });
      const options = { name: "importArchive", keepsCookie: false };
      const response = await send("/api/documents/import-archive", compose, options);
      const { status } = response;
      if (status === 401) {
        dropBody(response);
        throw new AuthError("Import failed after re-login");
      }
      if (status >= 400) {
        const detail = await safeDetail(response);
        // A 400 with the detail "Not a ZIP file" gets the fixed message; a 413 that mentions zip
        // still shows its status and detail. Either way the error's `body` keeps what the server
        // said.
        const isNoArchive = status === 400 && /zip/i.test(detail);
        const message = isNoArchive
          ? "Нужен ZIP-архив, экспортированный из Korvan"
          : `Импорт не удался (${status}): ${detail}`;
        throw new ClientError(message, { status, body: detail });
      }
      return (await readAnswer(response)) as ImportReport;
    },
  };
}
