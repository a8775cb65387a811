import { isDoubtful, suggestTitle, suggestTitleFromLines } from "../../domain/utils/scanTitleHeuristic.ts";
import type { DeskPage } from "./pageList.ts";

/** What the first page with a readable text says that the document is; empty when it says nothing. */
export function mergeTitleFromPages(pages: DeskPage[]) {
  for (const page of pages) {
    const lines = page.kind === "image" ? page.ocrLines : undefined;
    if (!lines && !page.textHead) continue;
    if (page.kind === "pdf" ? page.isDoubtful : isDoubtful(page.ocrLines ?? [])) continue;
    return (lines && suggestTitleFromLines(lines)) || suggestTitle(page.textHead?.join("\n") ?? "") || "";
  }
  return "";
}
