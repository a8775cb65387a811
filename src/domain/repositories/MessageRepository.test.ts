/*
 * Runs the merge of a dialog's local messages with the server's list against a test database. The
 * table of cases fills a dialog with `openDialog`, adds the server's messages, prunes what is lost
 * and compares the order and texts that remain. Two further tests cover a list that an edit has
 * overtaken, and the sources of the last answer. All times are counted back from one fixed moment.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { openTestGroupDb } from "../../../testing/openTestGroupDb.ts";
import { createDialogRepository } from "./DialogRepository.ts";
import { MessageRepository } from "./MessageRepository.ts";
import type { ServerMessage } from "./messageMatches.ts";

const NOW = Date.UTC(2026, 11, 31, 12);
const ago = (minutes: number) => new Date(NOW - minutes * 60_000).toISOString();

// Pruning reads `Date.now()` for its limit of ten minutes, so the clock must stand at the moment
// from which `ago` counts.
beforeEach(() => void vi.setSystemTime(NOW));

/** The texts are long enough to be compared by their beginnings. */
const TERMS = "Срок поставки по договору составляет семь рабочих дней со дня предоплаты, раньше было десять.";
const STOPPED = `${TERMS}\n\n[отменено пользователем]`;

/** "?" asks and "!" answers; then the uuid, the text, and how many minutes ago. */
type Line = [role: "?" | "!", uuid: string | null, content: string, minutesAgo: number];
/**
 * Server ids are this number plus the place in the server's list. They must rise with the list,
 * because `getByDialog` sorts by them.
 */
const FIRST_ID = 100;
const roleOf = (mark: Line[0]) => (mark === "?" ? "user" : "assistant");

async function openDialog(rows: Line[], there: Line[] = []) {
  const db = await openTestGroupDb();
  const messages = new MessageRepository(async () => db);
  const dialogs = createDialogRepository(async () => db);
  const dialogId = await dialogs.upsertFromServer({ id: 7, uuid: "dialog" });
  for (const [mark, uuid, content, minutes] of rows) {
    // A row without a uuid gets no server id. A uuid that the list lacks gives -1 from
    // `findIndex`, so 99, which sorts before the whole list.
    const serverId = uuid && FIRST_ID + there.findIndex(([, other]) => other === uuid);
    const message = { role: roleOf(mark), uuid, content, createdAt: ago(minutes) } as const;
    // Added one after another, so that the row ids follow the order of `rows`; a message without a
    // server id is placed by what stands before it.
    await messages.add({ ...message, serverId: serverId || null, dialogId, dialogUuid: "dialog" });
  }
  return { db, messages, dialogId };
}

// In `merged` each entry is the uuid, a space and the text, so a leading space marks a message
// that still has no uuid.
test.each<{ name: string; here: Line[]; there: Line[]; merged: string[] }>([
  {
    name: "what was written here learns its uuid, once for each message",
    here: [
      ["?", null, "Да", 4],
      ["!", null, "■ Срок\nСемь дней", 3],
    ],
    there: [
      ["?", "q1", "Да", 1],
      ["!", "a1", "## Срок\nСемь дней", 1],
      ["?", "q2", "Да", 1],
    ],
    merged: ["q1 Да", "a1 ■ Срок\nСемь дней", "q2 Да"],
  },
  {
    name: "a question that was changed elsewhere has its new text, an answer keeps its own",
    here: [
      ["?", "q1", "Срок?", 30],
      ["!", "a1", "■ Срок\nСемь дней", 29],
    ],
    there: [
      ["?", "q1", "Срок поставки?", 30],
      ["!", "a1", "Семь", 29],
    ],
    merged: ["q1 Срок поставки?", "a1 ■ Срок\nСемь дней"],
  },
  {
    name: "an equal text from long ago is another message",
    here: [["?", null, "Да", 5]],
    there: [["?", "q1", "Да", 0]],
    merged: [" Да", "q1 Да"],
  },
  {
    name: "a short answer is known by its question, whatever the clock here says",
    here: [
      ["?", "q1", "Срок?", 300],
      ["!", null, "Семь", 300],
    ],
    there: [
      ["?", "q1", "Срок?", 3],
      ["!", "a1", "Семь", 2],
    ],
    merged: ["q1 Срок?", "a1 Семь"],
  },
  {
    name: "the server's copy of an answer replaces the streamed one",
    here: [
      ["?", "q1", "Срок?", 30],
      ["!", null, `${TERMS} Это в пункте 3`, 20],
    ],
    there: [
      ["?", "q1", "Срок?", 30],
      ["!", "a1", `${TERMS} Это написано в пункте 3.1 договора.`, 20],
    ],
    merged: ["q1 Срок?", `a1 ${TERMS} Это написано в пункте 3.1 договора.`],
  },
  {
    name: "the server's copy of a stopped answer replaces it, also in other words",
    here: [
      ["?", "q1", "Срок?", 30],
      ["!", null, STOPPED, 29],
    ],
    there: [
      ["?", "q1", "Срок?", 30],
      ["!", "a1", "Семь дней", 20],
    ],
    merged: ["q1 Срок?", "a1 Семь дней"],
  },
  {
    name: "a stopped answer stays beside the answer to a newer question",
    here: [
      ["?", "q1", "Срок?", 30],
      ["!", null, STOPPED, 29],
      ["?", "q2", "Срок?", 28],
    ],
    there: [
      ["?", "q1", "Срок?", 30],
      ["?", "q2", "Срок?", 28],
      ["!", "a2", TERMS, 27],
    ],
    merged: ["q1 Срок?", ` ${STOPPED}`, "q2 Срок?", `a2 ${TERMS}`],
  },
  {
    name: "an answer that comes late stands behind its own question",
    here: [
      ["?", "q1", "Срок?", 30],
      ["?", "q2", "Цена?", 20],
    ],
    there: [
      ["?", "q1", "Срок?", 30],
      ["!", "a1", "Семь дней", 25],
      ["?", "q2", "Цена?", 20],
    ],
    merged: ["q1 Срок?", "a1 Семь дней", "q2 Цена?"],
  },
  {
    name: "what the server has lost goes, what it may still store stays",
    here: [
      ["?", "q1", "Срок?", 30],
      ["!", "a1", "Семь", 30],
      ["?", null, "Цена?", 11],
      ["?", null, "Вес?", 9],
      ["?", null, "Объём?", 8],
    ],
    there: [["?", "q1", "Срок?", 30]],
    merged: ["q1 Срок?", " Вес?", " Объём?"],
  },
  {
    name: "a question that waits to be sent stays, however old it is",
    here: [
      ["?", "q1", "Срок?", 300],
      ["?", null, "Цена?", 200],
    ],
    there: [
      ["?", "q1", "Срок?", 300],
      ["!", "a1", "Семь дней", 299],
    ],
    merged: ["q1 Срок?", " Цена?", "a1 Семь дней"],
  },
  {
    name: "an answer of which the server has nothing stays, a second copy goes",
    here: [
      ["?", "q1", "Срок?", 30],
      ["!", null, "Семь", 30],
      ["?", "q2", "Цена?", 20],
      ["!", null, "Сто", 20],
    ],
    there: [
      ["?", "q1", "Срок?", 30],
      ["?", "q2", "Цена?", 20],
      ["!", "a2", "Сто рублей", 20],
    ],
    merged: ["q1 Срок?", " Семь", "q2 Цена?", "a2 Сто рублей"],
  },
])("$name", async ({ here, there, merged }) => {
  const { messages, dialogId } = await openDialog(here, there);
  // The ids are counted as in `openDialog`, so a uuid that is on both sides has the same server id
  // on both.
  const fromServer = there.map(
    ([mark, uuid, content, minutes], index): ServerMessage => ({
      id: FIRST_ID + index,
      uuid,
      role: roleOf(mark),
      content,
      created: ago(minutes),
    }),
  );
  // A second merge finds everything in its place.
  for (let round = 0; round < 2; round++) {
    await messages.addMany(dialogId, "dialog", fromServer);
    // Must follow `addMany`, which first gives the local rows their uuids; pruning then looks at
    // what has remained without a match. With the default limit, the unsent question of 11 minutes
    // ago goes and the one of 9 minutes ago stays.
    await messages.pruneMissingFromServer(dialogId, fromServer);
    // Comes back in the order of the server ids, not of insertion. In the case of the late answer
    // the questions have 100 and 102, and the answer, inserted last with 101, lands between them.
    const rows = await messages.getByDialog(dialogId);
    expect(rows.map(({ uuid, content }) => `${uuid ?? ""} ${content}`)).toEqual(merged);
  }
});

test("a list that was asked for before a question was changed here does not undo that", async () => {
  const { messages, dialogId } = await openDialog([["?", "q1", "Срок?", 3]]);
  const [question] = await messages.getByDialog(dialogId);
  // The id is 99 because `openDialog` got no server list and so stored the question under that
  // number.
  const list: ServerMessage[] = [{ id: 99, uuid: "q1", role: "user", content: "Срок?", created: ago(3) }];
  // Two rounds, since the version holds a text only once the row is edited. The first change shows
  // by the text appearing in it, the second only by the text being another one.
  for (const content of ["Срок поставки?", "Цена поставки?"]) {
    const version = await messages.getVersion(dialogId);
    await messages.editContent(question?.id ?? 0, { content });
    // The version was read before the edit, so `merge` answers null before it writes anything, and
    // the old text of the list does not come back.
    expect(await messages.merge({ id: dialogId, uuid: "dialog" }, list, version)).toBe(null);
    expect((await messages.getByDialog(dialogId))[0]).toMatchObject({ content, edited: 1 });
  }
});

test("the last answer has its sources, also when the server told them only later", async () => {
  const { db, messages, dialogId } = await openDialog([
    ["?", "q1", "Срок?", 3],
    ["!", null, "Семь", 2],
  ]);
  expect(await messages.getLastAssistantWithSources(dialogId)).toMatchObject({
    content: "Семь",
    sources: null,
  });
  const sources = { graphSources: [{ document_id: 4 }], trace_id: "t1" };
  // The answer here has no uuid yet. It is matched with this message, learns its identity, and
  // gets the trace id and sources because its own columns are still null.
  await messages.addMany(dialogId, "dialog", [
    { id: 9, uuid: "a1", role: "assistant", content: "Семь", created: ago(2), sources },
  ]);
  const answer = await messages.getLastAssistantWithSources(dialogId);
  // The message has no `trace_id` of its own; "t1" is taken out of `sources`, whose `graphSources`
  // are stored as a plain list.
  expect(answer).toMatchObject({ uuid: "a1", trace_id: "t1", sources: [{ document_id: 4 }] });

  // Inserted last but with server id 5, below the 9 of the other answer. Choosing by row id would
  // wrongly return this one.
  const older = { id: 5, uuid: "a0", role: "assistant", content: "Срок не назван", created: ago(8) } as const;
  await messages.addMany(dialogId, "dialog", [older]);
  expect(await messages.getLastAssistantWithSources(dialogId)).toEqual(answer);

  vi.spyOn(console, "warn").mockImplementation(() => {});
  // Cuts the JSON short in every row. The answer must still be returned, with null for its
  // sources, instead of the parse error reaching the caller.
  await db.runAsync("UPDATE messages SET sources = '[{'");
  expect(await messages.getLastAssistantWithSources(dialogId)).toMatchObject({ sources: null });
});
