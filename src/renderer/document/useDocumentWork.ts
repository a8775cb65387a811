/*
 * Runs the actions on one document's file and processing, and keeps the state that shows how they
 * go. Downloading, processing and cancelling pass through one runner, which sets the busy kind and
 * turns the outcome into a note. Deleting goes past it with a flag of its own, so it can start
 * while another action is still pending.
 */
import { useState } from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { documentCancelSummary } from "../documents/documentCancelSummary.ts";
import { beginReadingAnew, endReadingAnew } from "../documents/readAnew.ts";
import { documentNote } from "../documents/useDocumentActions.ts";
import { useIsHere } from "../kit/hooks/useIsHere.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import type { Note } from "../lib/Note.ts";

export type ProcessingAction = "reprocess" | "fastReprocess" | "autoTag";
export type DocumentAction = "open" | "save" | "share" | "cancelProcessing" | ProcessingAction;

/**
 * Taken from the second parameter of beginReadingAnew, so a field that it comes to need is asked
 * of the callers here too.
 */
type WorkedOn = Parameters<typeof beginReadingAnew>[1] & { server_id: number | null; title: string };

type Needs = { group: string | null; reload: () => Promise<void> };

/** What is done with the file and its processing: one thing at a time, with a word about how it went. */
export function useDocumentWork(doc: WorkedOn | null | undefined, { group, reload }: Needs) {
  const [busyKind, setBusyKind] = useState<DocumentAction | null>(null);
  const [actionNote, setActionNote] = useState<Note | null>(null);
  // Set when a cancel has really stopped something; a new reprocessing or forgetStop clears it.
  const [processingStopped, setProcessingStopped] = useState(false);
  const [isDeleting, setIsDeleting] = useState(false);
  const isHere = useIsHere();

  async function run(action: DocumentAction, begun: string | null, work: () => Promise<string>) {
    setBusyKind(action);
    // A null clears the note of the action before, so that an old result doesn't stand beside a
    // new spinner.
    setActionNote(begun === null ? null : { text: begun });
    try {
      setActionNote({ text: await work() });
    } catch (error) {
      // The error ends here as a note, so the busy kind is cleared after a failure as well and
      // callers get no rejection.
      setActionNote({ text: errorMessage(error), isError: true });
    }
    setBusyKind(null);
  }

  async function download(mode: "open" | "save" | "share") {
    const serverId = doc?.server_id;
    if (!serverId) return;
    await run(mode, mode === "open" ? "Открытие…" : "Скачивание…", async () => {
      const file = await callDomain("docs.downloadFile", { serverId, mode });
      // The presence of the key decides, not its value.
      if ("opened" in file) return "Файл открыт во внешнем просмотрщике";
      return `Скачано в Загрузки: ${file.filename || file.savedTo}`;
    });
  }

  async function process(action: ProcessingAction) {
    if (!doc) return;
    // Cleared before the request, so it stays cleared even if that fails. Tagging leaves it as it
    // was.
    if (action !== "autoTag") setProcessingStopped(false);
    await run(action, null, async () => {
      await callDomain(`docs.${action}`, { id: doc.id });
      // Only after the server has accepted the request: a refusal throws above and leaves no mark.
      if (action !== "autoTag") beginReadingAnew(group, doc);
      // Not awaited, so the note and the free buttons don't wait for the fresh row.
      reload();
      return "Запущено — статус в разделе «Обработка ИИ»";
    });
  }

  async function cancelProcessing() {
    if (!doc) return;
    await run("cancelProcessing", "Останавливаем обработку…", async () => {
      const report = await callDomain("docs.cancelProcessing", { id: doc.id });
      reload();
      endReadingAnew(group, [doc.id]);
      // When both counts are zero nothing was stopped, and the flag keeps its value.
      if (report.jobs_cancelled || report.queue_items_cancelled) setProcessingStopped(true);
      return documentCancelSummary(report);
    });
  }

  /** Does not wait for its turn: a download may take long. The document is gone from here before the server knows. */
  async function remove() {
    if (!doc) return;
    setIsDeleting(true);
    try {
      await callDomain("docs.delete", { id: doc.id });
    } catch (error) {
      const reason = errorMessage(error);
      setActionNote({ text: reason, isError: true });
      // Reset only on failure; after a successful delete the flag stays true.
      setIsDeleting(false);
      // The list, to which the card has led back by then, has the document again.
      if (!isHere()) documentNote.set(group, `«${doc.title}» не удалён: ${reason}`);
    }
  }

  return {
    busyKind,
    actionNote,
    setActionNote,
    processingStopped,
    /** The server has something new to do. */
    forgetStop: () => setProcessingStopped(false),
    isDeleting,
    download,
    process,
    cancelProcessing,
    remove,
  };
}
