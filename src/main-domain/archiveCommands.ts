import { openAsBlob } from "node:fs";
import { readFile } from "node:fs/promises";
import { basename } from "node:path";
import type { ExportMode } from "../domain/services/client/archives.ts";
import { readList } from "../domain/services/sync/readList.ts";
import { readZipEntries } from "../domain/services/zip/zipEntries.ts";
import { sanitizeFilenameWithExt } from "../domain/utils/documentFilename.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { isDocumentEntry, MANIFEST } from "../domain/utils/exportArchive.ts";
import { refreshList } from "./documentListCommands.ts";
import { downloadLog, stopwatch } from "./downloadLog.ts";
import { orEmpty } from "./orEmpty.ts";
import { saveToDownloads } from "./saveToDownloads.ts";
import { serverIdsOf } from "./serverDocuments.ts";
import { documents, savrionClient, zipArchives } from "./services.ts";

/** Documents leaving and entering a group as one archive. */
export const ARCHIVE_COMMANDS = {
  "docs.exportStart": orEmpty(docsExportStart),
  "docs.exportSelected": docsExportSelected,
  "docs.exportStatus": orEmpty(docsExportStatus),
  "docs.exportDownload": orEmpty(docsExportDownload),
  "docs.importPreview": orEmpty(docsImportPreview),
  "docs.importArchive": orEmpty(docsImportArchive),
};

type ExportJob = { jobId?: string };
type ArchiveFile = { path?: string };

/** The server makes the archive on its own; without `ids` it holds all documents of the group. */
export async function docsExportStart({ ids, mode = "all" }: { ids?: number[]; mode?: ExportMode }) {
  const chosen = (ids ?? []).filter((id) => id != null);
  const exported = chosen.length ? chosen : await listAllIds();
  if (exported.length === 0) throw new Error("Нет документов для экспорта");
  const { job_id, status } = await savrionClient.exportDocuments(exported, { mode });
  return { jobId: job_id, count: exported.length, status };
}

/** By local ids; null when the server has none of these documents. */
export async function docsExportSelected({ ids }: { ids: number[] }) {
  const serverIds = await serverIdsOf(ids);
  return serverIds.length ? docsExportStart({ ids: serverIds, mode: "docs" }) : null;
}

async function listAllIds() {
  const { ids, hasGaps } = await readList(savrionClient.listDocuments, async () => {});
  if (hasGaps) {
    throw new Error(
      "Не удалось получить список всех документов — попробуйте ещё раз или отметьте нужные и сохраните их",
    );
  }
  return [...ids];
}

export async function docsExportStatus({ jobId }: ExportJob) {
  return savrionClient.getExportStatus(requireJob(jobId));
}

export async function docsExportDownload({ jobId }: ExportJob) {
  const elapsed = stopwatch();
  downloadLog(`export start jobId=${jobId}`);
  try {
    const { buffer, filename } = await savrionClient.downloadExportBuffer(requireJob(jobId));
    const { archive, renamedCount } = await nameFiles(buffer);
    const name = sanitizeFilenameWithExt(filename.replace(/[\\/]/g, "_"));
    const saved = await saveToDownloads(name, archive);
    downloadLog(`export ok in ${elapsed()}: ${saved.savedTo}`);
    const note = renamedCount
      ? `Файлы в архиве названы по названиям документов (${renamedCount} шт.)`
      : "Не удалось переименовать файлы в архиве — имена остались как на сервере";
    return { ...saved, renamedCount, note };
  } catch (error) {
    downloadLog(`export FAILED in ${elapsed()}: ${errorMessage(error)}`);
    throw error;
  }
}

/** The server knows its files by the names that they were uploaded with; people know the titles. */
async function nameFiles(archive: Uint8Array) {
  try {
    const known = await documents.getAll().catch(() => []);
    const titles = known.map(({ server_id, title, filename, filepath }) => ({
      server_id,
      title,
      filename,
      filepath,
    }));
    return await zipArchives.nameExportedFiles(archive, titles);
  } catch (error) {
    downloadLog(`export rename fallback: ${errorMessage(error)}`);
    return { archive, renamedCount: 0 };
  }
}

/** How many documents a chosen archive holds; fails for any other file. */
export async function docsImportPreview({ path }: ArchiveFile) {
  const archive = requirePath(path);
  const names = [...readZipEntries(await readFile(archive)).keys()];
  const count = names.filter(isDocumentEntry).length;
  if (!names.includes(MANIFEST) || count === 0) {
    // What is exported of chosen documents is for people, and has nothing but their files.
    throw new Error(
      "В этом архиве нет документов Korvan — распакуйте его и выберите файлы кнопкой «Загрузить файлы»",
    );
  }
  return { count, filename: basename(archive) };
}

export async function docsImportArchive({ path }: ArchiveFile) {
  const archive = requirePath(path);
  const report = await savrionClient.importArchiveBuffer(await openAsBlob(archive), basename(archive));
  // The documents are in the group; when the list can't be read now, the next refresh brings them.
  void refreshList({}, { userRefresh: true });
  return report;
}

function requireJob(jobId: string | undefined) {
  if (!jobId) throw new Error("jobId required");
  return jobId;
}

function requirePath(path: string | undefined) {
  if (!path) throw new Error("path required");
  return path;
}
