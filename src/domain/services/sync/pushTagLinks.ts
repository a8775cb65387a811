import type { EntitySyncMapRepository, MappedType } from "../../repositories/EntitySyncMapRepository.ts";
import type { TagLink, TagLinks } from "../../repositories/tagLinks.ts";
import { isNotFound, isRefusal, refusalReason, ServerError } from "../../utils/serviceErrors.ts";

export type TagLinkCalls = {
  links: Pick<
    TagLinks,
    "getPendingTagPushes" | "getPendingTagDeletes" | "markTagSynced" | "hardDeleteTagPair"
  >;
  /** Takes ids of the server, as `removeTag`. */
  addTags: (ownerId: number, tagIds: number[]) => Promise<unknown>;
  removeTag: (ownerId: number, tagId: number) => Promise<unknown>;
};

type Needs = {
  type: MappedType;
  syncMap: EntitySyncMapRepository;
  calls: TagLinkCalls;
  /**
   * Takes note of what concerns this row alone, and throws any other failure. Answers whether the change has to be taken
   * back.
   */
  reject: (ownerId: number, error: unknown) => Promise<boolean>;
};

type KnownLink = { link: TagLink; tagServerId: number };

/** Sends which tags were given to rows and taken from them. What has not reached the server yet waits. */
export async function pushTagLinks({ type, syncMap, calls, reject }: Needs) {
  const { links, addTags, removeTag } = calls;

  const added = Map.groupBy(await links.getPendingTagPushes(), ({ ownerId }) => ownerId);
  for (const [ownerId, ownLinks] of added) {
    const ownerServerId = await syncMap.getServerId(type, ownerId);
    if (ownerServerId === null) continue;
    const known: KnownLink[] = [];
    for (const link of ownLinks) {
      const tagServerId = await syncMap.getServerId("tag", link.tagId);
      if (tagServerId !== null) known.push({ link, tagServerId });
    }
    if (known.length) await add(ownerServerId, known);
  }

  for (const link of await links.getPendingTagDeletes()) await remove(link);

  async function add(ownerServerId: number, known: KnownLink[]) {
    try {
      await addTags(
        ownerServerId,
        known.map(({ tagServerId }) => tagServerId),
      );
    } catch (error) {
      if (known.length > 1 && (isRefusal(error) || error instanceof ServerError)) {
        // It may be about a single tag, and then the others are not there either.
        for (const one of known) await add(ownerServerId, [one]);
        return;
      }
      if (!isAlreadyLinked(error)) {
        for (const { link } of known) {
          if (await reject(link.ownerId, error)) await links.hardDeleteTagPair(link);
        }
        return;
      }
    }
    for (const { link } of known) await links.markTagSynced(link);
  }

  async function remove(link: TagLink) {
    const ownerServerId = await syncMap.getServerId(type, link.ownerId);
    const tagServerId = await syncMap.getServerId("tag", link.tagId);
    try {
      if (ownerServerId !== null && tagServerId !== null) await removeTag(ownerServerId, tagServerId);
    } catch (error) {
      if (!isNotFound(error)) {
        await reject(link.ownerId, error);
        if (isRefusal(error)) await links.markTagSynced(link);
        return;
      }
    }
    await links.hardDeleteTagPair(link);
  }
}

function isAlreadyLinked(error: unknown) {
  return /already|exists|conflict/i.test(refusalReason(error));
}
