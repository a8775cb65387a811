/*
 * Edits, extends, sends and takes up again the pages that are to become one document. What the
 * user changes goes through `edit`, which marks the merge as edited and drops the last error; the
 * draft hears of it from the store and is written after a rest. Steps that await something check
 * the state again before they use the answer, since the user may have gone on meanwhile.
 * `isAdding` and `isSending` keep adding and sending from overlapping. A finished or emptied merge
 * ends in `reset`, which leaves the flow ready for new files.
 */
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { failureText } from "../../domain/utils/humanizeError.ts";
import type { MergeDraft } from "../../main-domain/mergeDraftCommands.ts";
import { mergeTitleFromPages } from "../documentPages/mergeTitleFromPages.ts";
import {
  type DeskPage,
  joinLists,
  movePage,
  type PageList,
  turnPage,
  wantedPages,
} from "../documentPages/pageList.ts";
import type { Store } from "../lib/createStore.ts";
import { callDomain, pickFiles, watchGroup } from "../lib/desktopBridge.ts";
import type { createMergeDraft } from "./createMergeDraft.ts";
import { type ChosenFiles, readChosenFiles, unreadable } from "./readChosenFiles.ts";
import { tellApart } from "./tellApart.ts";
import type { UploadState } from "./uploadState.ts";

type Needs = {
  store: Store<UploadState>;
  draft: ReturnType<typeof createMergeDraft>;
  /**
   * Null when the reading was given up; whoever gave it up has already put the state right.
   */
  read: (paths: string[]) => Promise<ChosenFiles | null>;
  reset: () => void;
  succeed: (notice: string) => void;
};

/** What can be done with pages that are to become one document. */
export function createMerging({ store, draft, read, reset, succeed }: Needs) {
  // Leaves `isEdited` alone, so progress and errors don't pass for the user's changes.
  const set = (fields: Partial<UploadState>) => store.change((old) => ({ ...old, ...fields }));

  /** Why an upload failed may name a page, which may be another now. */
  const edit = (change: (old: UploadState) => Partial<UploadState>) =>
    store.change((old) => ({ ...old, ...change(old), isEdited: true, error: null }));

  /** The lines have other places on a turned photo, and on one that lay on its side they can be read only now. */
  async function readTurned({ key, kind, path, rotation = 0 }: DeskPage) {
    if (kind !== "image") return;
    const { textHead, ocrLines } = await callDomain("docs.rotatePageOcr", { path, rotation });
    const found = { ...(textHead && { textHead }), ...(ocrLines && { ocrLines }) };
    // The page is looked up anew, as it may have moved, gone or turned on during the call. Turned
    // twice quickly, it stands at 180 when the answer for 90 comes, and that answer is dropped.
    store.change((old) => ({
      ...old,
      pages: old.pages.map((page) =>
        page.key === key && page.rotation === rotation ? { ...page, ...found } : page,
      ),
    }));
  }

  return {
    setTitle: (title: string) => edit(() => ({ title, isTitleTyped: true })),

    movePage: (from: number, to: number) => edit(({ pages }) => ({ pages: movePage(pages, from, to) })),

    turnPage(index: number) {
      edit(({ pages }) => ({ pages: turnPage(pages, index) }));
      // Read after the edit, because the call needs the new rotation; an index beyond the end
      // gives no page.
      const page = store.get().pages[index];
      // It keeps the text that it has.
      if (page) readTurned(page).catch(() => {});
    },

    removePage(index: number) {
      edit(({ pages }) => ({ pages: pages.toSpliced(index, 1) }));
      if (store.get().pages.length > 0) return;
      // Must come before `reset`, which writes a draft that still waits for its timer: removing
      // the last page has just started one, and it would bring back an empty merge.
      draft.clear();
      reset();
    },

    async addFiles() {
      const { isAdding, isSending } = store.get();
      if (isAdding || isSending) return;
      set({ isAdding: true, error: null });
      const chosen = await pickFiles().catch(() => []);
      const paths = chosen.map(({ path }) => path);
      // Reading goes on only while `isAdding` stands. If it is lifted meanwhile, the answer is
      // null and nothing is added.
      const found = await readChosenFiles(paths, () => store.get().isAdding);
      if (!found) return;
      // A closed picker gives no paths and must not mark the merge as edited.
      if (paths.length > 0) edit((old) => withAdded(old, found));
      set({ isAdding: false });
    },

    splitAgain() {
      // Written while the merge is still open; the timer would take whatever the state holds when
      // it fires.
      draft.save();
      set({ step: "names" });
    },

    async sendMerged() {
      const { pages, title, isAdding, isSending } = store.get();
      if (isAdding || isSending) return;
      if (!title.trim()) return set({ error: "Введите название документа" });
      set({ isSending: true, error: null });
      try {
        // The main process removes the draft when its pages have arrived: this window may be gone by then.
        const isSameGroup = watchGroup();
        // Waits until earlier writes are through, so that none of them can land after the draft
        // was removed.
        await draft.settle();
        // The group is watched from before the wait, so a change during it is noticed here. The
        // error goes to the catch below, which lifts `isSending` and keeps the pages.
        if (!isSameGroup()) throw new Error("Открыта другая группа — документ не отправлен");
        const answer = await callDomain("docs.uploadMerged", {
          items: wantedPages(pages),
          title: title.trim(),
        });
        if (!answer.ok) return set({ isSending: false, error: failureText(answer.error) });
        succeed(
          "queued" in answer
            ? `Документ «${answer.title}» отправится при появлении сети.`
            : `Загружен документ «${answer.title}». ИИ обрабатывает его в фоне.`,
        );
        reset();
      } catch (error) {
        set({ isSending: false, error: errorMessage(error) });
      }
    },

    async resume() {
      const { draft: begun, step, isSending } = store.get();
      if (!begun || step !== "none" || isSending) return;
      // A draft lists pages, not files: three pages from two files give two paths to read.
      const paths = [...new Set(begun.items.map(({ path }) => path))];
      set({ draft: null });
      const found = await read(paths);
      // Given up by a reset, which loads the draft again; the one on the disk was not touched.
      if (!found) return;
      const list = pagesOfDraft(begun, found);
      const title = begun.title || mergeTitleFromPages(list.pages);
      // In one change, so that the draft sees the merge open as already edited and doesn't write
      // again what it was just read from.
      set({
        ...list,
        files: found.files,
        title,
        isTitleTyped: Boolean(begun.title),
        isEdited: true,
        step: "merge",
      });
      // Files are read upright, so turned photos need their lines anew. One that fails doesn't
      // stop the rest.
      for (const page of list.pages) if (page.rotation) await readTurned(page).catch(() => {});
    },

    dropDraft: draft.clear,
  };
}

/**
 * A title that is there stays; a blank one is proposed from the old and new pages together.
 */
function withAdded(old: UploadState, found: ChosenFiles) {
  const { pages, leftOut } = joinLists(old, found);
  const known = new Set(old.files.map(({ path }) => path));
  return {
    pages,
    leftOut,
    title: old.title.trim() ? old.title : mergeTitleFromPages(pages),
    // The pages of a file may be there twice; the file itself is sent once.
    files: tellApart([...old.files, ...found.files.filter(({ path }) => !known.has(path))]),
  };
}

/**
 * Follows the order of the draft, not of the files. A page that was there twice is found twice, so
 * each copy gets a key of its own. What isn't found any more is listed as left out instead of
 * vanishing silently.
 */
function pagesOfDraft({ items }: MergeDraft, found: PageList): PageList {
  const list: PageList = { pages: [], leftOut: [] };
  for (const { path, pageNumber, rotation } of items) {
    const page = found.pages.find((page) => page.path === path && page.pageNumber === pageNumber);
    if (page) list.pages.push({ ...page, key: crypto.randomUUID(), rotation });
    else list.leftOut.push(unreadable(path));
  }
  return list;
}
