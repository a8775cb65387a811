import { errorMessage } from "../domain/utils/errorMessage.ts";
import { backgroundPull } from "./backgroundPull.ts";
import { orEmpty } from "./orEmpty.ts";
import { syncEngine, tagSync, tags } from "./services.ts";
import { setTags } from "./setTags.ts";

const parents = { getTags: tags.getParents, addTag: tags.addParent, removeTag: tags.removeParent };

export const TAG_COMMANDS = {
  "tags.list": orEmpty(tagsList),
  "tags.parents": tagsParents,
  "tags.save": orEmpty(tagsSave),
  "tags.delete": tagsDelete,
  "tags.sync": () => syncEngine.runAll(),
};

/** Answers from this computer; with `refresh`, a "tags-updated" follows when the server's list is here. */
export async function tagsList({ search, refresh }: { search?: string; refresh?: boolean }) {
  if (refresh === true) void backgroundPull(tagSync.pull, "tags-updated", { alwaysEvent: true });
  const text = search?.trim();
  try {
    return await (text ? tags.search(text, { limit: 200 }) : tags.getAll());
  } catch (error) {
    console.warn("[main-domain] tags.list failed:", errorMessage(error));
    return [];
  }
}

export async function tagsParents({ id }: { id: number }) {
  return tags.getParents(id);
}

type TagForm = {
  id?: number | null;
  name?: string;
  description?: string | null;
  /** Null leaves the parents as they are; without it the tag loses them all. */
  parentIds?: number[] | null;
};

export async function tagsSave({ id: knownId, name: givenName, description, parentIds = [] }: TagForm) {
  const name = givenName?.trim();
  if (!name) throw new Error("Введите название тега");
  const fields = { name, description: description?.trim() || null };
  const { id } = knownId ? await tags.update(knownId, fields) : await tags.create(fields);
  if (Array.isArray(parentIds)) await setTags(parents, id, parentIds);
  tagsQuietSync();
  return { id };
}

export async function tagsDelete({ id }: { id: number }) {
  await tags.softDelete(id);
  tagsQuietSync();
  return true;
}

/** What fails, or comes while another sync runs, waits for the next. */
function tagsQuietSync() {
  void syncEngine.runAllQuiet();
}
