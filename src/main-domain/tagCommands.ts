import type { TagRow } from "../domain/repositories/TagRepository.ts";
import type { SyncCycleResult } from "../domain/services/sync/SyncEngine.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { backgroundPull, type RefreshRequest } from "./backgroundPull.ts";
import { backgroundPush } from "./backgroundPush.ts";
import { orEmpty } from "./orEmpty.ts";
import { refreshListed } from "./refreshListed.ts";
import { rowEditor, type SavedRow } from "./rowEditor.ts";
import { savrionClient, syncEngine, tagSync, tags } from "./services.ts";
import { setTags } from "./setTags.ts";
import { emitChatEvent, syncSoon } from "./sinks.ts";

const parents = { getTags: tags.getParents, addTag: tags.addParent, removeTag: tags.removeParent };

export const TAG_COMMANDS = {
  "tags.list": orEmpty(tagsList),
  "tags.parents": tagsParents,
  "tags.save": orEmpty(tagsSave),
  "tags.delete": tagsDelete,
  "tags.sync": tagsSync,
};

type ListRequest = RefreshRequest & { search?: string };

/** Answers from this computer; with `refresh`, a "tags-updated" follows when the server's list is here. */
export async function tagsList({ search, refresh, userRefresh, ifOld }: ListRequest) {
  if (refresh === true) void refreshTags({ userRefresh, ifOld });
  try {
    return await (search?.trim() ? tags.search(search, { limit: 200 }) : tags.getAll());
  } catch (error) {
    console.warn("[main-domain] tags.list failed:", errorMessage(error));
    return [];
  }
}

function refreshTags(options: RefreshRequest) {
  return backgroundPull("tags-updated", tagSync.pull, { ...options, push: tagSync.push });
}

export async function tagsParents({ id }: { id: number }) {
  return tags.getParents(id);
}

type TagForm = {
  id?: number | null;
  /** A tag that is there already keeps what is left out. */
  name?: string;
  description?: string | null;
  /** What the user knows to stand there. Newer text is not replaced then, but answered as `unseen`. */
  seen?: object | null;
  /** Null leaves the parents as they are; without it the tag loses them all. */
  parentIds?: number[] | null;
};

export async function tagsSave({ id: knownId, seen, parentIds = [], ...form }: TagForm) {
  const name = form.name?.trim();
  if (name === "" || (!knownId && !name)) throw new Error("Введите название тега");
  const description = form.description === undefined ? undefined : form.description?.trim() || null;
  const { id, unseen }: SavedRow = await (knownId
    ? editTag(knownId, { fields: { name, description }, seen })
    : tags.create({ name: name ?? "", description }));
  if (unseen) return { id, unseen };
  if (Array.isArray(parentIds)) await setTags(parents, id, parentIds);
  void tagsQuietSync();
  return { id };
}

const editTag = rowEditor<TagRow, Partial<TagRow>>({
  ...tags,
  refresh: (tag, { name } = {}) =>
    Promise.all([
      refreshListed(tag, tag.name, { getPage: savrionClient.getTags, sync: tagSync }),
      name && bringNamesake(name),
    ]),
  update: renameTag,
  sendAfterList: tagSync.sendAfterList,
  changeEvent: "tags-updated",
  notFound: "Тег не найден",
});

/** The tag that has this name on the server. */
async function bringNamesake(name: string) {
  const { items } = await savrionClient.getTags({ search: name, page: 1, limit: 50 });
  const found = items.find((tag) => tag.name === name);
  if (found) await tagSync.applyServerRow(found);
}

/** No two tags have the same name on the server, which would refuse it. */
async function renameTag(id: number, fields: Partial<TagRow>) {
  const { name } = fields;
  if (name !== undefined && (await tags.getAll()).some((tag) => tag.name === name && tag.id !== id)) {
    emitChatEvent("tags-updated", {});
    throw new Error(`Тег «${name}» уже есть`);
  }
  return tags.update(id, fields);
}

export async function tagsDelete({ id }: { id: number }) {
  await tags.softDelete(id);
  void tagsQuietSync();
  return true;
}

async function tagsSync() {
  const result = await syncEngine.runAll();
  if (isOtherRunning(result)) await refreshTags({ userRefresh: true });
  return result;
}

/** What fails has been logged, and waits for the next sync. */
async function tagsQuietSync() {
  const result = await syncEngine.runAllQuiet();
  if ("isLost" in result) return syncSoon();
  if (isOtherRunning(result)) await backgroundPush("tags-updated", tagSync.push);
}

/** The sync that runs may be past the tags, or bring those of another group. */
const isOtherRunning = (result: SyncCycleResult) => "skipped" in result && result.skipped === "busy";
