import type { ErrorPageItem } from "../../domain/services/documents/PagePreviews.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { isDamagedPhoto, joinLists, layOut, type PageList } from "../documentPages/pageList.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { tellApart } from "./tellApart.ts";
import type { NamedFile } from "./uploadState.ts";

export type ChosenFiles = PageList & { files: NamedFile[] };

/**
 * Finds titles and pages for files. A file that gives no answer keeps its name. `goesOn` hears before each file how many
 * are read; once it says no, the answer is null.
 */
export async function readChosenFiles(paths: string[], goesOn: (readCount: number) => boolean) {
  let found: ChosenFiles = { files: [], pages: [], leftOut: [] };
  // One after another: both commands recognise photos, and only the newest stay known to the other.
  for (const path of paths) {
    if (!goesOn(found.files.length)) return null;
    const { file, ...list } = await readFile(path);
    found = { ...joinLists(found, list), files: [...found.files, file] };
  }
  return goesOn(paths.length) ? { ...found, files: tellApart(found.files) } : null;
}

async function readFile(path: string): Promise<PageList & { file: NamedFile }> {
  const files = [{ path }];
  const [[suggestion], items] = await Promise.all([
    callDomain("docs.suggestNames", { files }).catch(failed("suggestNames")),
    callDomain("docs.previewMerge", { files }).catch(failed("previewMerge")),
  ]);
  const { name = fileNameOf(path), title = "", inGroup, textPages, isDoubtful } = suggestion ?? {};
  const list = layOut(items.length > 0 ? items : [unreadable(path)]);
  return {
    ...list,
    file: {
      path,
      name,
      title,
      proposedTitle: title,
      inGroup,
      error: null,
      isDamaged: list.pages.some(isDamagedPhoto),
      ...(textPages?.length && { textPages, isDoubtful }),
    },
  };
}

export const fileNameOf = (path: string) => path.split(/[/\\]/).at(-1) || "файл";

export const unreadable = (path: string): ErrorPageItem => ({
  fileId: 0,
  path,
  name: fileNameOf(path),
  kind: "error",
  error: "файл больше не читается",
});

const failed = (command: string) => (error: unknown) => {
  console.warn(`[DocumentsScreen] ${command} failed:`, errorMessage(error));
  return [];
};
