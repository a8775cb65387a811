/*
 * Leads chosen files from the picker through reading and questions to the upload, and keeps all of
 * it in one store that the draft, the scan reader and the merging share. `start` fills the store,
 * then either `sendFiles` sends the files singly or the methods of `createMerging` send them as
 * one. Both ways report through `succeed` and end in `reset`. Reading can be given up at any time
 * by a reset, while `step` and `isSending` keep a second start or upload out.
 */
import type { UploadResult } from "../../domain/services/documents/DirectUploads.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { failureText } from "../../domain/utils/humanizeError.ts";
import { createPagePictures } from "../documentPages/createPagePictures.ts";
import { createStore } from "../lib/createStore.ts";
import { callDomain, pickFiles } from "../lib/desktopBridge.ts";
import { createMergeDraft } from "./createMergeDraft.ts";
import { createMerging } from "./createMerging.ts";
import { createScanReader, isUnreadScan, proposeTitle } from "./createScanReader.ts";
import { readChosenFiles } from "./readChosenFiles.ts";
import { uploadNotice } from "./uploadNotice.ts";
import { type NamedFile, NOTHING_CHOSEN, type UploadState } from "./uploadState.ts";

export type UploadFlow = ReturnType<typeof createUploadFlow>;

const NOTICE_MS = 6000;

/** The way of chosen files to the server of a group: each as a document of its own, or all put together into one. */
export function createUploadFlow(group: string | null) {
  const store = createStore<UploadState>({ ...NOTHING_CHOSEN, draft: null, notice: null, uploads: 0 });
  const set = (fields: Partial<UploadState>) => store.change((old) => ({ ...old, ...fields }));
  const pictures = createPagePictures();
  const draft = createMergeDraft(store, group);
  // Changes of the store wake the reader. A call during its run returns at once, and the run looks
  // at the state again after each page, so new pages are still found.
  store.subscribe(createScanReader(store, pictures));
  let noticeTimer: ReturnType<typeof setTimeout> | undefined;
  /** Rises when the user gives up what was chosen. */
  let run = 0;

  /** Back to where new files can be chosen. */
  function reset() {
    // The order matters: a reading in progress is made stale, the merge is written while the state
    // still holds it, and only then is the state emptied. The load waits in the draft's queue
    // behind that write and so finds what was just saved.
    run++;
    draft.save();
    pictures.forget();
    set(NOTHING_CHOSEN);
    draft.load();
  }

  /** Null when the user did not want to wait for it. */
  function read(paths: string[]) {
    // A reading that began in run 3 stops before its next file once a reset has made it 4, and its
    // answer is null.
    const turn = run;
    set({ step: "reading" });
    return readChosenFiles(paths, (count) => {
      if (turn !== run) return false;
      set({ reading: { count, of: paths.length } });
      return true;
    });
  }

  async function start() {
    const { step, isSending } = store.get();
    if (step !== "none" || isSending) return;
    // Set before the picker opens, so a second call finds another step than "none" and opens no
    // second one. A picker that fails counts as one that was closed.
    set({ step: "picking" });
    const chosen = await pickFiles().catch(() => []);
    if (chosen.length === 0) return set({ step: "none" });
    // Another window may have left one meanwhile, and a merge of these files would take its place.
    draft.load();

    const found = await read(chosen.map(({ path }) => path));
    if (!found) return;
    // Files of which no page could be laid out don't lend their title to a merge. Of the others,
    // the first with text that isn't doubtful does.
    const paths = new Set(found.pages.map(({ path }) => path));
    const title =
      found.files.find(({ path, textPages, isDoubtful }) => textPages && !isDoubtful && paths.has(path))
        ?.proposedTitle ?? "";
    set({ ...found, title, step: found.pages.some(isUnreadScan) ? "method" : "names" });
  }

  function succeed(notice: string) {
    // Otherwise the timer of an earlier notice would take the new one away: with notices at 0 and
    // 4 seconds, the second stays until 10.
    clearTimeout(noticeTimer);
    noticeTimer = setTimeout(() => set({ notice: null }), NOTICE_MS);
    store.change((old) => ({ ...old, notice, uploads: old.uploads + 1 }));
  }

  async function sendFiles() {
    const { files, isSending } = store.get();
    if (isSending || files.length === 0) return;
    set({ isSending: true, error: null });
    try {
      // A damaged file is sent as damaged until it carries an error; the next try sends it as
      // accepted by the user.
      const results = await callDomain("docs.uploadFiles", {
        files: files.map(({ path, name, title, isDamaged, error }) => ({
          path,
          name,
          title: title.trim(),
          isDamaged: isDamaged && !error,
        })),
      });
      const notice = uploadNotice(results);
      if (notice) succeed(notice);
      const left = notSent(files, results);
      if (left.length === 0) return reset();
      // Stays true once some files went through: with one of two refused, 1 < 2. If all are
      // refused at first, nothing was sent and it is no retry.
      const isRetry = store.get().isRetry || left.length < files.length;
      set({ step: "names", files: left, isRetry, isSending: false });
    } catch (error) {
      // The whole call failed, so no file is known to have arrived and all stay for another try.
      set({ step: "names", isSending: false, error: errorMessage(error) });
    }
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    pictures,
    start,
    reset,
    sendFiles,
    loadDraft: draft.load,
    ...createMerging({ store, draft, read, reset, succeed }),

    /** With the titles that were proposed, and no further question unless a file is refused. */
    sendFast() {
      // While this sends, the step is "none" already; only `isSending` then keeps `start` from
      // choosing new files.
      set({ step: "none" });
      return sendFiles();
    },

    nameScans: () => set({ step: "names", readsScans: true }),

    // The mark keeps later proposals, from recognised scans or from `tellApart`, off this title,
    // even if it is empty.
    setFileTitle(index: number, title: string) {
      const typed = { title, isTitleTyped: true };
      store.change((old) => ({
        ...old,
        files: old.files.map((file, at) => (at === index ? { ...file, ...typed } : file)),
      }));
    },

    // The pages were laid out when the files were read, so nothing is loaded here. A title is
    // proposed only where it is blank and the user hasn't typed one.
    mergeAll: () => store.change((old) => proposeTitle({ ...old, step: "merge", error: null })),
  };
}

/**
 * Matches by place, as two files may share a name; a file without a result counts as not sent.
 */
function notSent(files: NamedFile[], results: UploadResult[]) {
  return files.flatMap((file, index) => {
    const result = results[index];
    if (result?.ok) return [];
    return [{ ...file, error: result ? failureText(result.error) : "не загрузился" }];
  });
}
