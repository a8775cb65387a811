/*
 * Exercises tags in a test database: searching, local changes against what the server sends, links
 * to parents, and one tag taking the place of another. createTags makes the named tags one after
 * another in a database of its own, and the tests then speak of them by the ids 1, 2 and 3 in that
 * order. Some tests read the tables directly, to see link states that the repository's methods do
 * not show.
 */
import { expect, test, vi } from "vitest";
import { openTestGroupDb } from "../../../testing/openTestGroupDb.ts";
import { createTagRepository } from "./TagRepository.ts";

const serverTag = {
  id: 70,
  uuid: "u-70",
  name: "Договоры",
  description: "Все",
  updated_at: "2026-03-14T12:00:00Z",
};

async function createTags(...names: string[]) {
  const db = await openTestGroupDb();
  const tags = createTagRepository(async () => db);
  for (const name of names) await tags.create({ name });
  const parentsOf = async (id: number) => (await tags.getParents(id)).map((tag) => tag.id);
  return { db, tags, parentsOf };
}

// The signs %, _ and \ are searched for literally: "50%" must not find "500 рублей", nor "a_b"
// find "axb". Case is ignored for Cyrillic too, and a blank query finds nothing.
test.each([
  { query: "50%", found: ["Скидка 50%"] },
  { query: "a_b", found: ["a_b"] },
  { query: "\\", found: ["C:\\"] },
  { query: " АКЦ", found: ["Акция", "Акция года"] },
  { query: "скидка", found: ["скидка", "Скидка", "Большая скидка", "Скидка 50%"] },
  { query: "  ", found: [] },
])("a search for $query finds $found", async ({ query, found }) => {
  const { tags } = await createTags(
    "Скидка 50%",
    "Скидка",
    "скидка",
    "Большая скидка",
    "500 рублей",
    "axb",
    "a_b",
    "C:\\",
    "Акция",
    "Акция года",
  );
  expect((await tags.search(query)).map(({ name }) => name)).toEqual(found);
});

test("a change keeps what it does not name, and is later than what it changes", async () => {
  const { tags } = await createTags();
  const id = await tags.upsertFromServer(serverTag);
  // The clock is set an hour behind the server's time of 12:00. The change must still be dated
  // after the row it alters, so it gets 12:00:00.001 and the deletion after it 12:00:00.002.
  vi.setSystemTime("2026-03-14T11:00:00Z");
  expect(await tags.update(id, { name: "Контракты" })).toMatchObject({
    name: "Контракты",
    description: "Все",
  });
  const changed = { description: "Все", updated_at: "2026-03-14T12:00:00.001Z", sync_state: "pending_push" };
  expect(await tags.getById(id)).toMatchObject(changed);

  await tags.softDelete(id);
  expect(await tags.getById(id)).toMatchObject({ deleted_at: "2026-03-14T12:00:00.002Z" });
  await expect(tags.update(id, { name: "" })).rejects.toThrow(`Tag ${id} is pending delete; cannot update`);
  await expect(tags.update(99, { name: "" })).rejects.toThrow("Tag 99 not found");
  // The server's copy lands on the same local row and lifts the pending deletion.
  expect(await tags.upsertFromServer(serverTag)).toBe(id);
  expect(await tags.getById(id)).toMatchObject({ name: "Договоры", deleted_at: null, sync_state: "synced" });
});

test("the answer to a change tells what became of it, and only what was changed since stays", async () => {
  const { tags } = await createTags();
  const id = await tags.upsertFromServer(serverTag);
  await tags.update(id, { name: "Контракты" });
  // This is the state that the server answers. The name has not changed since, so the answer's
  // name may replace it; the description was changed afterwards and must stay.
  const sent = await tags.getById(id);
  await tags.update(id, { description: "С 2026 года" });
  const row = await tags.getById(id);
  if (!sent || !row) throw new Error("The tag has gone");
  const answer = { ...serverTag, name: "Контракты и сметы", updated_at: "2026-03-14T12:01:00Z" };
  expect([...(await tags.planMerge(answer, row, { sent })).staying.keys()]).toEqual(["description"]);
});

test("a deleted tag that the server never had is gone with its links in both directions", async () => {
  const { db, tags } = await createTags("а", "б", "в");
  await tags.addParent(1, 2);
  await tags.addParent(2, 3);
  // Tag 2 is the child in one link and the parent in the other. It was never sent, so its row goes
  // at once instead of waiting for a push.
  await tags.softDelete(2);
  expect(await tags.getById(2)).toBeNull();
  expect(await db.getAllAsync("SELECT * FROM tag_parents")).toEqual([]);
});

test("a parent that was taken away can be given again", async () => {
  const { tags, parentsOf } = await createTags("а", "б");
  await expect(tags.addParent(1, 1)).rejects.toThrow("Self-parent not allowed");
  await tags.addParent(1, 2);
  await tags.removeParent(1, 2);
  expect(await parentsOf(1)).toEqual([]);
  await tags.addParent(1, 2);
  expect(await parentsOf(1)).toEqual([2]);
  // Given again, the pair must not remain among the deletions still to be sent.
  expect(await tags.getPendingParentDeletes()).toEqual([]);
});

test("the links of a tag go over to the one that takes its place", async () => {
  const { db, tags, parentsOf } = await createTags("новый", "прежний", "третий");
  // With tag 2 in the place of 1, the link 1 to 2 would point to itself and is dropped. 1 to 3
  // becomes 2 to 3, and 3 to 1 becomes 3 to 2.
  await tags.addParent(1, 2);
  await tags.addParent(1, 3);
  await tags.addParent(3, 1);
  // Article 2 has just the old tag, so its link moves. On article 5 the survivor's link was to be
  // deleted and is revived as pending_push. On article 6 it is already synced and stays so.
  await db.execAsync(`
    INSERT INTO article_tags VALUES (2, 1, 'pending_push'), (5, 1, 'pending_push'), (5, 2, 'pending_delete'),
      (6, 1, 'pending_push'), (6, 2, 'synced')
  `);
  await tags.replace(1, 2);

  expect(await tags.getById(1)).toBeNull();
  expect([await parentsOf(2), await parentsOf(3)]).toEqual([[3], [2]]);
  expect(
    await db.getAllAsync("SELECT article_id, tag_id, sync_state AS state FROM article_tags ORDER BY 1"),
  ).toEqual([
    { article_id: 2, tag_id: 2, state: "pending_push" },
    { article_id: 5, tag_id: 2, state: "pending_push" },
    { article_id: 6, tag_id: 2, state: "synced" },
  ]);
});
