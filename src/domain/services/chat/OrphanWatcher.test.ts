import { beforeEach, expect, test, vi } from "vitest";
import { openTestGroupDb } from "../../../../testing/openTestGroupDb.ts";
import { createDialogRepository } from "../../repositories/DialogRepository.ts";
import { MessageRepository } from "../../repositories/MessageRepository.ts";
import { CANCEL_MARKER } from "../../utils/chat.ts";
import { ClientError } from "../../utils/serviceErrors.ts";
import type { ServiceMessage } from "../client/dialogs.ts";
import { OrphanWatcher } from "./OrphanWatcher.ts";

const START = Date.UTC(2027, 0, 4, 10);
const PARTIAL = "■ Сроки\nДоговор поставки № 27-П действует до конца марта 2027 года,";
const FULL = "## Сроки\nДоговор поставки № 27-П действует до конца марта 2027 года, если его не продлят.";
const FOREIGN = "По складу сведений нет.";

beforeEach(() => {
  vi.useFakeTimers({ now: START, toFake: ["Date", "setTimeout", "clearTimeout"] });
  vi.spyOn(console, "log").mockImplementation(() => {});
  return () => vi.useRealTimers();
});

/** A dialog on the server whose last question has had its answer stopped. */
async function startWatcher() {
  const db = await openTestGroupDb();
  const messages = new MessageRepository(async () => db);
  const { id: localDialogId } = await createDialogRepository(async () => db).create();
  const onServer: ServiceMessage[] = [];
  const fetch = vi.fn(async () => ({ messages: [...onServer] }));
  const events: string[] = [];
  const deleted: number[] = [];
  const client = {
    getDialog: fetch,
    async deleteDialogMessage(_dialogId: number, id: number) {
      deleted.push(id);
      onServer.splice(
        onServer.findIndex((message) => message.id === id),
        1,
      );
    },
  };
  const watcher = new OrphanWatcher({ client, messages } as unknown as ConstructorParameters<
    typeof OrphanWatcher
  >[0]);
  const dialog = { dialogServerId: 5, localDialogId, onEvent: (kind: string) => void events.push(kind) };

  function write(role: ServiceMessage["role"], content: string) {
    const id = onServer.length + deleted.length + 1;
    onServer.push({ id, uuid: `u${id}`, role, content, created: new Date().toISOString() });
    return id;
  }
  const texts = () => onServer.map(({ content }) => content);
  return { db, messages, onServer, fetch, events, deleted, watcher, dialog, write, texts };
}

test("takes away what the server still writes behind a stopped question, and nothing that answers another", async () => {
  const { watcher, dialog, write, texts, events } = await startWatcher();
  const question = write("user", "Когда?");
  write("assistant", "Был здесь раньше.");
  let nextAnswer: string | null = null;
  const getAnswerPrefix = (lastQuestionId: number) => (lastQuestionId === question ? "" : nextAnswer);
  watcher.start({ ...dialog, stopPrefix: "", getStoppedId: () => null, getAnswerPrefix });
  await vi.advanceTimersByTimeAsync(1000);

  write("assistant", FOREIGN);
  await vi.advanceTimersByTimeAsync(5000);
  expect(texts()).toEqual(["Когда?", "Был здесь раньше."]);
  expect(events).toEqual(["orphan-deleted"]);

  write("user", "А кто?");
  write("assistant", FOREIGN);
  await vi.advanceTimersByTimeAsync(20_000);
  nextAnswer = "Отвечает Анна";
  await vi.advanceTimersByTimeAsync(5000);
  expect(texts()).toHaveLength(4);
  write("assistant", "Отвечает Анна Иванова.");
  await vi.advanceTimersByTimeAsync(5000);
  expect(texts().slice(2)).toEqual(["А кто?", "Отвечает Анна Иванова."]);
});

test("leaves the whole of a stopped answer in place of its beginning, and an older one like it alone", async () => {
  const { db, messages, watcher, dialog, write, texts, events } = await startWatcher();
  write("user", "Когда?");
  write("assistant", FULL);
  write("user", "Когда?");
  watcher.start({ ...dialog, stopPrefix: PARTIAL, getStoppedId: () => null, getAnswerPrefix: () => "" });
  await vi.advanceTimersByTimeAsync(1000);
  const serverId = write("assistant", PARTIAL.replace("■", "##"));
  const content = `${PARTIAL}\n\n${CANCEL_MARKER}`;
  await messages.add({
    dialogId: dialog.localDialogId,
    dialogUuid: "d",
    role: "assistant",
    content,
    uuid: "u4",
    serverId,
  });
  await vi.advanceTimersByTimeAsync(5000);
  write("assistant", FULL);
  await vi.advanceTimersByTimeAsync(5000);
  expect(texts()).toEqual(["Когда?", FULL, "Когда?", FULL]);
  expect(await db.getAllAsync("SELECT content, uuid FROM messages")).toEqual([{ content: FULL, uuid: "u5" }]);
  expect(events).toEqual(["orphan-fixed"]);
});

test("gives the stopped answer its place back when a pull has put there what the server wrote instead", async () => {
  const { db, messages, onServer, watcher, dialog, write } = await startWatcher();
  const { localDialogId: dialogId } = dialog;
  write("user", "Когда?");
  await messages.addMany(dialogId, "d", onServer);
  const content = `${PARTIAL}\n\n${CANCEL_MARKER}`;
  const { id } = await messages.add({ dialogId, dialogUuid: "d", role: "assistant", content });
  watcher.start({ ...dialog, stopPrefix: PARTIAL, getStoppedId: () => id, getAnswerPrefix: () => "" });
  await vi.advanceTimersByTimeAsync(1000);

  write("assistant", FOREIGN);
  await messages.addMany(dialogId, "d", onServer);
  const readAnswer = () => db.getFirstAsync("SELECT content, uuid FROM messages WHERE id = ?", [id]);
  expect(await readAnswer()).toEqual({ content: FOREIGN, uuid: "u2" });
  await vi.advanceTimersByTimeAsync(5000);
  expect(await readAnswer()).toEqual({ content, uuid: null });
});

test("ends after 15 minutes, and at once when the dialog is gone", async () => {
  const { watcher, dialog, write, fetch } = await startWatcher();
  write("user", "Когда?");
  const watch = { ...dialog, stopPrefix: "", getStoppedId: () => null, getAnswerPrefix: () => "" };
  watcher.start(watch);
  await vi.advanceTimersByTimeAsync(60 * 60_000);
  // The first look, 24 in two minutes and 26 in the thirteen after them.
  expect(fetch).toHaveBeenCalledTimes(51);

  fetch.mockClear();
  fetch.mockRejectedValue(new ClientError("Client 404: Dialog not found", { status: 404 }));
  watcher.start(watch);
  await vi.advanceTimersByTimeAsync(60 * 60_000);
  expect(fetch).toHaveBeenCalledTimes(2);
});

test.each([
  { what: "an answer that is paused", newQuestion: false, pausedHoursAgo: 0, swept: true },
  { what: "a dialog in which something else was asked", newQuestion: true, pausedHoursAgo: 0, swept: false },
  { what: "a pause of yesterday", newQuestion: false, pausedHoursAgo: 25, swept: false },
])("looks over $what: $swept", async ({ newQuestion, pausedHoursAgo, swept }) => {
  const { watcher, dialog, write, texts, onServer } = await startWatcher();
  write("user", "Когда?");
  const askedAt = onServer[0]?.created ?? null;
  vi.setSystemTime(START + 1000);
  write("assistant", FULL);
  if (newQuestion) write("user", "А кто?");
  write("assistant", FOREIGN);
  const before = texts();
  const pausedAtIso = new Date(START - pausedHoursAgo * 60 * 60_000).toISOString();
  const { items, deleted } = await watcher.sweepPaused({
    ...dialog,
    partial: "■ Сроки",
    pausedAtIso,
    askedAt,
  });
  expect(deleted).toBe(swept ? 1 : 0);
  expect(items?.map(({ content }) => content)).toEqual(swept ? ["Когда?", FULL] : undefined);
  expect(texts()).toEqual(swept ? ["Когда?", FULL] : before);
});
