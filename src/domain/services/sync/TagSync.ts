import type { TagRepository, TagRow } from "../../repositories/TagRepository.ts";
import { compareByUpdatedAt } from "../../utils/compareByUpdatedAt.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { isRefusal, refusalReason, statusOf } from "../../utils/serviceErrors.ts";
import type { SavrionClient } from "../client/SavrionClient.ts";
import { entitySync, type SyncNeeds } from "./entitySync.ts";

type Needs = SyncNeeds & { tags: TagRepository; client: SavrionClient };

export type TagSync = ReturnType<typeof createTagSync>;

/** Tags come from the server without their parents: those are as the user set them here, and are only sent. */
export function createTagSync({ tags, client, ...needs }: Needs) {
  return entitySync(needs, {
    type: "tag",
    logName: "TagSync",
    rows: tags,
    nameOf: ({ name }) => name,
    getPage: client.getTags,
    deleteOnServer: client.deleteTag,
    updateOnServer,
    createOnServer,
    tagLinks: {
      links: {
        getPendingTagPushes: tags.getPendingParentPushes,
        getPendingTagDeletes: tags.getPendingParentDeletes,
        markTagSynced: tags.markParentSynced,
        hardDeleteTagPair: tags.hardDeleteParent,
      },
      addTags: client.addParentTags,
      removeTag: client.removeParentTag,
    },
  });

  /** A name that somebody else has given meanwhile stays with his tag. */
  async function updateOnServer(serverId: number, changes: Partial<TagRow>, { name, description }: TagRow) {
    try {
      return await client.updateTag(serverId, changes);
    } catch (error) {
      if (changes.name === undefined || !isDuplicate(error)) throw error;
      const tag = await client.updateTag(serverId, { description });
      await needs.tellUser({
        title: `Тег «${name}» уже есть`,
        message: `Поэтому тег «${tag.name}» не переименован.`,
      });
      return tag;
    }
  }

  /**
   * Names are unique on the server, so one that was also made elsewhere means the same tag. Whoever may make none asks
   * somebody else to do it.
   */
  async function createOnServer(tag: TagRow) {
    try {
      return await client.createTag(tag);
    } catch (error) {
      const existing = (isDuplicate(error) || statusOf(error) === 403) && (await tryResolveByName(tag));
      if (!existing) throw error;
      return existing;
    }
  }

  /** Null when the server has no tag of exactly this name that stays. */
  async function tryResolveByName({ id, name, description, updated_at }: TagRow) {
    try {
      const { items } = await client.getTags({ search: name, page: 1, limit: 50 });
      const found = items.find((item) => item.name === name);
      // Deleted here, it is about to go from there as well, and would take with it whatever is joined to it.
      if (!found || (await tags.findVersion(found))?.sync_state === "pending_delete") return null;
      // Nothing written is not a wish to clear what others have written.
      const isOurs = description && compareByUpdatedAt({ updated_at }, found) === "local";
      const existing = isOurs ? await client.updateTag(found.id, { description }) : found;

      // Renamed meanwhile, it is another tag.
      if ((await tags.getById(id))?.name !== name) return null;
      const known = await tags.findVersion(existing);
      if (known) await tags.replace(id, known.id);
      return existing;
    } catch (error) {
      console.warn(`[TagSync] Auto-resolve search failed for "${name}": ${errorMessage(error)}`);
      return null;
    }
  }
}

function isDuplicate(error: unknown) {
  if (!isRefusal(error)) return false;
  return error.status === 409 || (error.status === 400 && /already exists/i.test(refusalReason(error)));
}
