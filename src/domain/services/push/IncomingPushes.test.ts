import { beforeEach, expect, test, vi } from "vitest";
import { createTestStores } from "../../../../testing/createTestStores.ts";
import { openTestGroupDb } from "../../../../testing/openTestGroupDb.ts";
import { createConferenceRepository } from "../../repositories/ConferenceRepository.ts";
import { NotificationRepository } from "../../repositories/NotificationRepository.ts";
import { requireWindowGroup } from "../groups/WindowGroupContext.ts";
import { IncomingPushes } from "./IncomingPushes.ts";

beforeEach(() => void vi.spyOn(console, "warn").mockImplementation(() => {}));

/**
 * Anna is user 1 of both groups. Conference 42 of "sales" is hers and has the local id 1; in "logistika" it is somebody
 * else's, and the local id 1 as well.
 */
async function startIncoming() {
  const { preferences, groupCredentials, openSharedDb } = await createTestStores();
  const databases = new Map<string, Awaited<ReturnType<typeof openTestGroupDb>>>();
  for (const [group, creator] of [
    ["sales", 1],
    ["logistika", 2],
  ] as const) {
    const db = await openTestGroupDb();
    databases.set(group, db);
    await groupCredentials.upsert(group, { user_id_on_server: 1 });
    await createConferenceRepository(async () => db).upsertFromServer({
      id: 42,
      uuid: "u42",
      title: "Планёрка",
      moderator_ids: [creator, 1],
    });
  }
  await preferences.save({ activeGroupId: "logistika" });
  const openRooms = new Set<string>();
  const incoming = new IncomingPushes({
    notifications: new NotificationRepository(openSharedDb),
    preferences,
    groupCredentials,
    conferences: createConferenceRepository(async () => {
      const db = databases.get(requireWindowGroup());
      if (!db) throw new Error("Missing baseUrl/group");
      return db;
    }),
    isRoomOpen: (serverId, group) => openRooms.has(`${group} ${serverId}`),
  });
  const send = (body: object, more = {}) =>
    incoming.handle({ body: { message: "Готово", ...body }, ...more });
  return { incoming, preferences, groupCredentials, openSharedDb, openRooms, send };
}

test("a card has the subject above the message, and what stands for them where they are missing", async () => {
  const { incoming, preferences } = await startIncoming();
  await preferences.setPushSimpleSound(false);
  const cards = [
    {
      body: { message: "Ответ готов", title: "Korvan", dialogId: 5, group: "sales", priority: 4 },
      subject: " Отчёт ",
    },
    { body: { message: "Ответ готов" }, subject: "" },
    { body: { title: "Счёт \u202efdp.exe" }, subject: "" },
  ].map((message) => incoming.handle(message));
  expect(await Promise.all(cards)).toMatchObject([
    {
      show: true,
      recorded: true,
      subject: "Отчёт",
      notification: {
        title: "Отчёт",
        body: "sales · Ответ готов",
        subText: "sales",
        priority: 4,
        deeplinkUrl: "korvan://chat?dialogId=5&group=sales",
        silent: true,
      },
    },
    { notification: { title: "Korvan", body: "Ответ готов", deeplinkUrl: null } },
    { notification: { title: "Korvan", body: "Счёт fdp.exe" } },
  ]);
});

test("whoever has one group isn't told its name", async () => {
  const { groupCredentials, send } = await startIncoming();
  await groupCredentials.delete("logistika");
  expect(await send({ group: "sales" })).toMatchObject({ notification: { body: "Готово" } });
});

test("what is switched off is recorded all the same; what can't be recorded has to come again", async () => {
  const { incoming, preferences, openSharedDb, send } = await startIncoming();
  await preferences.setPushCategory("Chat", false);
  expect(await send({ category: "chat" })).toMatchObject({ show: false, recorded: true });
  expect(await send({ category: "news" })).toMatchObject({ show: true, recorded: true });
  expect(await send({ category: "news" })).toMatchObject({ show: true, recorded: false, lost: false });
  expect(await incoming.handle({ body: " " })).toEqual({
    show: false,
    parsed: null,
    recorded: false,
    lost: false,
  });
  openSharedDb.mockRejectedValueOnce(new Error("disk full"));
  expect(await send({ message: "Новое" })).toMatchObject({ show: true, recorded: false, lost: true });
});

const salesDialog = { kind: "chat", id: "42", focused: true, group: "sales", pageId: 1 };
const salesConferences = { kind: "conference", id: "", focused: true, group: "sales", pageId: 1 };

test.each([
  { context: salesDialog, payload: { dialogId: 42, group: "sales" }, isShown: false },
  { context: salesDialog, payload: { dialogId: 42, group: "logistika" }, isShown: true },
  { context: salesDialog, payload: { dialogId: 42 }, isShown: false },
  { context: salesDialog, payload: { documentId: 42, group: "sales" }, isShown: true },
  { context: { ...salesDialog, focused: false }, payload: { dialogId: 42, group: "sales" }, isShown: true },
  { context: salesConferences, payload: { conferenceId: 7, group: "sales" }, isShown: false },
  { context: salesConferences, payload: { conferenceId: 7, group: "logistika" }, isShown: true },
  { context: salesConferences, payload: { group: "sales" }, isShown: true },
])("looking at $context, $payload is shown: $isShown", async ({ context, payload, isShown }) => {
  const { incoming, send } = await startIncoming();
  incoming.noteUiContext(context);
  const decision = await send(payload);
  expect(decision).toMatchObject(isShown ? { show: true } : { show: false, reason: "viewing" });
});

test("a window that was left reports after the one in front, and changes nothing", async () => {
  const { incoming, send } = await startIncoming();
  const isShown = async () => (await send({ dialogId: 42, group: "sales" })).show;
  incoming.noteUiContext(salesDialog);
  incoming.noteUiContext({ ...salesConferences, focused: false, pageId: 2 });
  expect(await isShown()).toBe(false);
  incoming.noteUiContext({ ...salesDialog, focused: false });
  expect(await isShown()).toBe(true);
});

test("of one's own conferences nothing is shown, unless the narrowest choice says so", async () => {
  const { preferences, openRooms, send } = await startIncoming();
  const isShown = async (group: string | null) =>
    (await send({ category: "conferences", conferenceId: 42, group })).show;
  const choose = (level: string, key: string | number, enabled: boolean | null, group = "sales") =>
    preferences.setConferenceSelfPushLevel({ level, key, enabled, group });

  expect([await isShown("sales"), await isShown("logistika"), await isShown(null)]).toEqual([
    false,
    true,
    true,
  ]);
  await choose("app", "", true);
  expect(await isShown("sales")).toBe(true);
  await choose("group", "sales", false);
  expect(await isShown("sales")).toBe(false);
  await choose("conference", 1, true, "logistika");
  expect(await isShown("sales")).toBe(false);
  await choose("conference", 1, true);
  expect(await isShown("sales")).toBe(true);

  openRooms.add("logistika 42");
  await choose("conference", 1, false, "logistika");
  expect([await isShown("sales"), await isShown("logistika")]).toEqual([true, false]);
});
