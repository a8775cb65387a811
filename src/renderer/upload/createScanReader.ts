import type { PagePictures } from "../documentPages/createPagePictures.ts";
import { mergeTitleFromPages } from "../documentPages/mergeTitleFromPages.ts";
import type { DeskPage } from "../documentPages/pageList.ts";
import type { Store } from "../lib/createStore.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { tellApart } from "./tellApart.ts";
import type { NamedFile, UploadState } from "./uploadState.ts";

/** Of each file; what it is about stands there. */
export const FIRST_PAGES = 2;
const PICTURE_WIDTH = 1080;

type FoundText = { textHead: string[]; isDoubtful?: boolean } & Partial<Pick<NamedFile, "title" | "inGroup">>;

/** Recognises the first pages of scanned PDFs, one after another, while somebody waits for the titles they give. */
export function createScanReader(store: Store<UploadState>, pictures: PagePictures) {
  let isRunning = false;

  async function recognise(page: DeskPage) {
    const dataUrl = await pictures.mergePageImage(page, PICTURE_WIDTH);
    if (!dataUrl) return null;
    const { path, pageNumber } = page;
    return callDomain("docs.ocrPdfPage", { path, pageNumber, dataUrl });
  }

  return async function readOn() {
    if (isRunning) return;
    isRunning = true;
    for (let [page] = awaitedPages(store.get()); page; [page] = awaitedPages(store.get())) {
      const { key, path, pageNumber } = page;
      // Its file keeps the title that it has.
      const { textHead, ...found } = (await recognise(page).catch(() => null)) ?? {};
      store.change((old) => ({
        ...(textHead ? withHead(old, { path, pageNumber }, { textHead, ...found }) : old),
        triedPages: [...old.triedPages, key],
      }));
    }
    isRunning = false;
  };
}

/** Those that are still to be recognised. All first pages are before the others: they give the titles. */
export function awaitedPages({ step, readsScans, pages, triedPages }: UploadState) {
  if (step !== "merge" && !(step === "names" && readsScans)) return [];
  return pages
    .filter((page) => isUnreadScan(page) && !triedPages.includes(page.key))
    .sort((one, other) => one.pageNumber - other.pageNumber);
}

/** Whether recognising this page could say what its file is about. */
export function isUnreadScan({ kind, pageNumber, textHead }: DeskPage) {
  return kind === "pdf" && pageNumber <= FIRST_PAGES && !textHead?.length;
}

function withHead(
  state: UploadState,
  { path, pageNumber }: Pick<DeskPage, "path" | "pageNumber">,
  { textHead, isDoubtful, title, inGroup }: FoundText,
): UploadState {
  const pages = state.pages.map((page) =>
    page.path === path && page.pageNumber === pageNumber ? { ...page, textHead, isDoubtful } : page,
  );
  const files = state.files.map((file) => {
    if (file.path !== path || file.textPages) return file;
    const proposal = pageNumber === 1 && title ? { proposedTitle: title, inGroup } : {};
    const named = { ...file, ...proposal, textPages: [textHead], isDoubtful };
    return { ...named, title: file.isTitleTyped ? file.title : named.proposedTitle };
  });
  return proposeTitle({ ...state, pages, files: tellApart(files) });
}

/** Never in place of what the user has written, be it nothing. */
export function proposeTitle(state: UploadState): UploadState {
  if (state.title.trim() || state.isTitleTyped) return state;
  return { ...state, title: mergeTitleFromPages(state.pages) };
}
