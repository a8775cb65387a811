import { suggestTitle, suggestTitleFromLines } from "../../domain/utils/scanTitleHeuristic.ts";
import type { DeskPage } from "./pageList.ts";

/** What the first page with a text says that the document is; empty when it says nothing. */
export function mergeTitleFromPages(pages: DeskPage[]) {
  for (const page of pages) {
    const lines = page.kind === "image" ? page.ocrLines : undefined;
    if (!lines && !page.textHead) continue;
    return (lines && suggestTitleFromLines(lines)) || suggestTitle(page.textHead?.join("\n") ?? "") || "";
  }
  return "";
}
