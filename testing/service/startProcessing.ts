/*
 * Plays the background work of the service: a loop wakes at a fixed interval, moves the first job
 * of each document one step on and then tells those who wait for a document that it is done. A job
 * goes from pending to running in one round and is read in a later one, so a client can see both
 * states. Reading extracts the text of the newest version and writes the outcome into the document
 * itself. The news goes out after the steps, so a document finished in a round is announced in
 * that same round.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { FileTitles } from "../../src/domain/services/documents/FileTitles.ts";
import { DesktopOcrService } from "../../src/domain/services/ocr/DesktopOcrService.ts";
import { TextLayers } from "../../src/domain/services/textLayer/TextLayers.ts";
import { decodeText } from "../../src/domain/utils/decodeText.ts";
import { documentFormatOf, PLAIN_TEXT_DOC_FORMATS } from "../../src/domain/utils/documentFormat.ts";
import { resourcesBase } from "../../src/platform/resourcesBase.ts";
import { chunksOf, type Document, type Version } from "./documents.ts";
import { type Group, timeOfChange } from "./Group.ts";
import type { WatchedDocument } from "./PushServer.ts";
import type { RootCall } from "./Route.ts";

/**
 * A new file needs two rounds, so it is ready after two to four seconds at best, plus the time
 * spent on reading.
 */
const STEP_MS = 2000;
const ALL = { maxGroups: 1000, physLimit: 1000, maxLinesPerPage: 1000 };

/**
 * One instance serves both the direct reading of pdf and docx and the reader of the other formats.
 */
const textLayers = new TextLayers();
const desktopOcr = new DesktopOcrService({ modelsFolder: join(resourcesBase(), "models", "ppocr") });
const fileTitles = new FileTitles({ textLayers, desktopOcr });

/**
 * Lets the service read new files, so that the assistant knows them some seconds later. Without it they wait for ever,
 * and a test can say itself when a document is ready. Returns what ends it.
 */
export function startProcessing({ groups, push }: Pick<RootCall, "groups" | "push">) {
  const stopped = new AbortController();
  const { signal } = stopped;

  async function work() {
    while (!signal.aborted) {
      // Rejects as soon as the signal is aborted, which leaves the loop without waiting for the
      // interval to end. With ref set to false, the timer alone doesn't keep the process alive.
      await delay(STEP_MS, undefined, { signal, ref: false });
      for (const group of groups.values()) {
        // Documents are taken one after another, so a file that is slow to read holds up the
        // others and the news of this round.
        for (const document of group.documents) await takeStep(group, document);
      }
      // The filter also does the telling: tellOf notifies and answers true, which takes the entry
      // off the list, so each entry is told once.
      push.watched = push.watched.filter((watched) => !tellOf(watched));
    }
  }

  /** Whether the document has come to an end, or is gone. */
  function tellOf({ group, documentId, title }: WatchedDocument) {
    const document = groups.get(group)?.documents.find(({ id }) => id === documentId);
    // Takes the entry off the list without a message, since there is nothing left to report on.
    if (!document) return true;
    const { jobs, graph_indexed, graph_error } = document;
    // A failed job stays in the list after an error and must not count as work, or the failure
    // would never be told.
    const isBusy = jobs.some(({ status }) => status !== "failed");
    if (isBusy || !(graph_indexed || graph_error)) return false;
    const message = graph_error
      ? "Документ не удалось обработать"
      : "Документ обработан: его содержание доступно AI-помощнику";
    push.notify({ group, category: "documents", documentId, message }, title);
    return true;
  }

  work().catch((error) => {
    // The abort itself makes the delay reject, so after a stop an error is expected and stays
    // quiet. Any other error is logged and ends the loop.
    if (!signal.aborted) console.error("[stand-in service]", error);
  });
  return () => stopped.abort();
}

async function takeStep(group: Group, document: Document) {
  const [job] = document.jobs;
  // The last version is the newest, and its text is the one that becomes the content.
  const version = document.versions.at(-1);
  if (job?.status === "pending") job.status = "running";
  else if (job?.status === "running" && version) {
    const graph_error = await read(version);
    // Meanwhile it was stopped, or there is a newer file.
    if (document.jobs[0] !== job) return;
    const isKnown = graph_error === null;
    const now = timeOfChange(group);
    // Success empties the jobs; failure leaves a single failed one, which no later round picks up,
    // because only pending and running jobs are moved on.
    Object.assign(document, {
      jobs: isKnown ? [] : [{ status: "failed" }],
      content: version.text,
      graph_error,
      graph_indexed: isKnown,
      graph_indexed_at: isKnown ? now : null,
      gav_indexed_at: isKnown ? now : null,
      graph_chunk_count: chunksOf(version.text).length,
      has_embedding: isKnown,
      updated_at: now,
    });
  }
}

/** Answers why the file can't be read, or null. */
async function read(version: Version) {
  try {
    // The text is kept on the version, so a version that has one isn't read again. An empty text
    // counts as read too, since ??= replaces only null and undefined.
    version.text ??= await readText(version);
    return null;
  } catch (error) {
    // The readers report a locked file by the wording of their error alone; whatever doesn't
    // mention a password counts as damaged.
    const isLocked = error instanceof Error && /password/i.test(error.message);
    return `Извлечение текста: ${isLocked ? "файл защищён паролем" : "файл повреждён"}`;
  }
}

async function readText({ filename, bytes }: Version) {
  const format = documentFormatOf({ filename });
  if (PLAIN_TEXT_DOC_FORMATS.includes(format)) return decodeText(bytes);
  if (format === "pdf") {
    // Lines are joined by a line break and pages by an empty line, as for the files read from disk
    // below.
    const pages = await textLayers.read("extractPdfTextPagesByPhysical", bytes, ALL);
    return pages.map(({ lines }) => lines.join("\n")).join("\n\n");
  }
  if (format === "docx") return (await textLayers.read("extractDocxTextAndMeta", bytes)).lines.join("\n");

  // The other readers, and the one of pictures, take a file from the disk.
  const folder = await mkdtemp(join(tmpdir(), "korvan-service-"));
  // The folder goes in the finally block, so it is removed even when the reader throws.
  try {
    const path = join(folder, `file.${format}`);
    await writeFile(path, bytes);
    // A file for which no pages come back gives an empty text, not an error.
    const { textPages = [] } = await fileTitles.suggestOneFile({ path });
    return textPages.map((lines) => lines.join("\n")).join("\n\n");
  } finally {
    await rm(folder, { recursive: true });
  }
}
