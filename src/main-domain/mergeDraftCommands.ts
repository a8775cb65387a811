import { readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import type { WantedPage } from "../domain/services/documents/MergePages.ts";
import { requireWindowGroup } from "../domain/services/groups/WindowGroupContext.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { replaceFile } from "../platform/replaceFile.ts";
import { documentFolders, pagePreviews } from "./services.ts";

/** An unfinished merge. */
export type MergeDraft = {
  title?: string;
  items: { path: string; kind: string; pageNumber: number; rotation: number }[];
  savedAt: string;
};

type OfGroup = { group?: string | null };

export async function docsSaveMergeDraft({
  draft,
  group,
}: OfGroup & { draft?: Omit<MergeDraft, "savedAt"> }) {
  try {
    const text = JSON.stringify({ ...draft, savedAt: new Date().toISOString() }, null, 2);
    await replaceFile(mergeDraftFile(group), (temporaryPath) => writeFile(temporaryPath, text));
  } catch (error) {
    console.warn("[main-domain] docs.saveMergeDraft failed:", errorMessage(error));
    return { ok: false };
  }
  // Only windows without a group could have left it.
  if (group?.trim()) await removeDraft("");
  return { ok: true };
}

export async function docsLoadMergeDraft({ group }: OfGroup): Promise<MergeDraft | null> {
  try {
    const draft = JSON.parse(await readFile(mergeDraftFile(group), "utf8"));
    return Array.isArray(draft.items) ? draft : null;
  } catch {
    // There is none, or none that could be resumed.
    return null;
  }
}

export async function docsClearMergeDraft({ group }: OfGroup) {
  await removeDraft(group);
  return { ok: true };
}

/** For pages that have become a document. The draft of another merge, begun in the meantime, stays. */
export async function removeSentDraft(pages: WantedPage[]) {
  const group = requireWindowGroup();
  const items = (await docsLoadMergeDraft({ group }))?.items ?? [];
  const sent = pages.map(placeOf);
  const isSent = (item: WantedPage) => sent.includes(placeOf(item));
  if (!isDeepStrictEqual(items.filter(isSent).map(placeOf), sent)) return;
  // The draft keeps the pages of a file that is gone or has fewer of them now, though nobody can send them.
  for (const item of items) if (!isSent(item) && (await pagePreviews.hasPage(item))) return;
  await removeDraft(group);
}

const placeOf = ({ path, pageNumber = 1, rotation = 0 }: WantedPage) => `${pageNumber} ${rotation} ${path}`;

async function removeDraft(group: string | null | undefined) {
  // The next draft takes its place.
  await rm(mergeDraftFile(group), { force: true }).catch(() => {});
}

export function mergeDraftFile(group: string | null | undefined) {
  const key = (group ?? "").trim().replace(/[^A-Za-z0-9_-]/g, "_");
  return join(documentFolders.runtimeDataDir, key ? `merge-draft-${key}.json` : "merge-draft.json");
}
