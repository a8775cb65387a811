/**
 * Brings the tags of one row to a wanted set through three passed-in functions, one awaited call
 * after another.
 */
type TagLinks = {
  getTags: (ownerId: number) => Promise<{ id: number }[]>;
  addTag: (ownerId: number, tagId: number) => Promise<void>;
  removeTag: (ownerId: number, tagId: number) => Promise<void>;
};

/** Gives a row the wanted tags, and takes all others from it. */
export async function setTags(
  { getTags, addTag, removeTag }: TagLinks,
  ownerId: number,
  wantedIds: number[],
) {
  // Read once, before any change: with [1, 2] linked and [2, 3] wanted, 3 is added first, then 1
  // removed.
  const currentIds = (await getTags(ownerId)).map(({ id }) => id);
  for (const wantedId of wantedIds) if (!currentIds.includes(wantedId)) await addTag(ownerId, wantedId);
  for (const currentId of currentIds) {
    if (!wantedIds.includes(currentId)) await removeTag(ownerId, currentId);
  }
}
