/*
 * Runs the repositories against a test database to check what synchronisation and deletion leave
 * in the rows. Server rows enter through upsertFromServer, and the assertions read them back
 * through the lists, the searches or getById. Each test opens its own database, so ids and rows
 * never carry over.
 */
import { expect, test } from "vitest";
import { openTestGroupDb } from "../../../testing/openTestGroupDb.ts";
import { createArticleRepository } from "./ArticleRepository.ts";
import { createConferenceRepository } from "./ConferenceRepository.ts";
import { createDialogRepository } from "./DialogRepository.ts";
import { MessageRepository } from "./MessageRepository.ts";

async function openRepositories() {
  const db = await openTestGroupDb();
  // Both share one database, so deleting a dialog can be seen to take its messages along.
  return { dialogs: createDialogRepository(async () => db), messages: new MessageRepository(async () => db) };
}

test("a dialog stands where its newest message was written, whatever the server changed since", async () => {
  const { dialogs, messages } = await openRepositories();
  const day = (number: number) => `2026-12-${String(number).padStart(2, "0")}T12:00:00.000Z`;
  const ids: number[] = [];
  for (const [index, created] of [1, 10, 5].entries()) {
    const server = { id: index + 1, uuid: `d${index}`, title: `Чат ${index}`, created: day(created) };
    // Creation on days 1, 10 and 5 gives updates on days 29, 20 and 25. Sorting by updated_at
    // would put the third dialog before the second, while creation puts the second first.
    ids.push(await dialogs.upsertFromServer({ ...server, updated_at: day(30 - created) }));
  }
  const [first = 0, second = 0, third = 0] = ids;
  const question = { dialogId: first, dialogUuid: "d0", role: "user", content: "Срок?" } as const;
  // The newer message goes in first, so taking the last inserted row would wrongly give day 2.
  for (const number of [20, 2]) await messages.add({ ...question, createdAt: day(number) });

  const inOrder = (await dialogs.getAll()).map(({ id, _last_msg_at }) => [id, _last_msg_at]);
  expect(inOrder).toEqual([
    [first, day(20)],
    [second, null],
    [third, null],
  ]);
  await dialogs.softDelete(second);
  expect((await dialogs.search(" чат ")).map(({ id }) => id)).toEqual([first, third]);
  await dialogs.hardDelete(first);
  expect(await messages.getByDialog(first)).toEqual([]);
});

test.each([
  { of: "dialogs", createRepository: createDialogRepository },
  { of: "articles", createRepository: createArticleRepository },
  { of: "conferences", createRepository: createConferenceRepository },
])("a search for $of leaves none out, since the lists choose from what it finds", async (row) => {
  const db = await openTestGroupDb();
  const repository = row.createRepository(async () => db);
  // 51 is one more than the default limit of 50 in the search of documents, which must not apply
  // here.
  for (let id = 1; id <= 51; id++) await repository.upsertFromServer({ id, uuid: `${id}`, title: "Смета" });
  expect(await repository.search("смета")).toHaveLength(51);
});

test("a list that leaves out owner and share link keeps them, a dialog without a link clears it", async () => {
  const { dialogs } = await openRepositories();
  const listed = { id: 3, uuid: "d1", title: "Поставки" };
  const id = await dialogs.upsertFromServer({ ...listed, user_id: 5, share_link_hash: "abc" });
  // Omitted fields arrive as undefined and keep their stored values; the explicit null further
  // down overwrites.
  await dialogs.upsertFromServer(listed);
  expect(await dialogs.getById(id)).toMatchObject({
    user_id: 5,
    share_link_hash: "abc",
    mode: "agent_pattern",
  });
  await dialogs.upsertFromServer({ ...listed, share_link_hash: null });
  expect(await dialogs.getById(id)).toMatchObject({ user_id: 5, share_link_hash: null });

  const before = await dialogs.getById(id);
  await dialogs.backfillMetadata(id, { share_link_hash: "def" });
  // Comparing the whole row shows that backfilling leaves the sync state and updated_at alone.
  expect(await dialogs.getById(id)).toEqual({ ...before, share_link_hash: "def" });
});
