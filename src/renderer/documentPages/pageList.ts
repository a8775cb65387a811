import type { WantedPage } from "../../domain/services/documents/MergePages.ts";
import type {
  ErrorPageItem,
  ImagePageItem,
  MergePageItem,
  PdfPageItem,
} from "../../domain/services/documents/PagePreviews.ts";

/** A page that lies on the desk. Its key stays with it wherever it is put. */
export type DeskPage = (ImagePageItem | PdfPageItem) & { key: string };

/** The pages of a document in the making, and the chosen files that give none. */
export type PageList = { pages: DeskPage[]; leftOut: ErrorPageItem[] };

export const isDamagedPhoto = (page: DeskPage) => page.kind === "image" && page.isDamaged === true;

export function layOut(items: MergePageItem[]): PageList {
  const list: PageList = { pages: [], leftOut: [] };
  for (const item of items) {
    if (item.kind === "error") list.leftOut.push(item);
    else list.pages.push({ ...item, key: crypto.randomUUID() });
  }
  return list;
}

export function joinLists(first: PageList, second: PageList): PageList {
  return {
    pages: [...first.pages, ...second.pages],
    leftOut: [...first.leftOut, ...second.leftOut],
  };
}

/** Takes a page out at one place and puts it in at the other. */
export function movePage(pages: DeskPage[], from: number, to: number) {
  const page = pages[from];
  return page ? pages.toSpliced(from, 1).toSpliced(to, 0, page) : pages;
}

/** A quarter to the right. */
export function turnPage(pages: DeskPage[], index: number) {
  return pages.map((page, at) =>
    at === index ? { ...page, rotation: ((page.rotation ?? 0) + 90) % 360 } : page,
  );
}

/** What the main process needs to know of the pages to build them into a document. */
export function wantedPages(pages: DeskPage[]): WantedPage[] {
  return pages.map((page) => {
    const { path, name, kind, pageNumber, rotation = 0, textHead } = page;
    const photo = page.kind === "image" && { ext: page.ext, ocrLines: page.ocrLines };
    return { path, name, kind, pageNumber, rotation, textHead, ...photo };
  });
}
