/*
 * Drives the dialog-list commands against a sample service and compares three things: the rows on
 * this computer, the dialogs the service holds, and the events sent to the windows. Commands start
 * their pulls without waiting for them, so the tests poll for events, log entries and titles.
 * Faked timers take the place of long waits, and entries in `service.switches` make chosen
 * requests slow or fail.
 */
import { setImmediate } from "node:timers/promises";
import { afterEach, expect, test, vi } from "vitest";
import { startCommands } from "../../testing/startCommands.ts";

// Runs after a failed test too; otherwise its faked `setTimeout` would still be in place for the
// next one.
afterEach(() => void vi.useRealTimers());

/** The waits of minutes pass at once; those of the network and of the test stay as they are. */
const skipWaits = () => vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });

/**
 * `dispatch` is used as it is, but direct calls on the domain's objects go through `inSales`, so
 * they keep reading the sales group even after a test has changed the active one.
 */
async function startAlone() {
  const domain = await startCommands();
  const { service, events, dispatch, dialogs } = domain;
  const sales = service.groups.get("sales");
  if (!sales) throw new Error("The sample groups have changed");
  const inSales = <Result>(task: () => Promise<Result>) => domain.withWindowGroup("sales", task);
  return {
    ...domain,
    sales,
    inSales,
    dialogs: { getAll: () => inSales(dialogs.getAll) },
    /** What the windows have heard of their lists of dialogs. */
    news: () =>
      events
        .filter(({ kind }) => kind === "dialogs-updated")
        .map(({ payload, group }): Record<string, unknown> => ({ ...payload, group })),
    // The question mark keeps requests for a single dialog, such as a DELETE, out of the count.
    listsAsked: () => service.log.filter(({ path }) => path.startsWith("/g/sales/api/v1/dialogs?")).length,
    refresh: (userAction?: boolean) => dispatch("chat.getDialogs", { refresh: true, userAction }),
  };
}

test("an empty list asks the server once, and the dialogs follow", async () => {
  const { dispatch, sales, news, listsAsked } = await startAlone();
  expect(await dispatch("chat.getDialogs")).toEqual([]);
  expect(await dispatch("chat.dialogsSyncedState")).toBe(false);
  await expect.poll(news).toEqual([{ offline: false, group: "sales" }]);
  await expect.poll(() => dispatch("chat.dialogsSyncedState")).toBe(true);
  // Kept as a base, so the check below doesn't depend on how many list requests one pull makes.
  const asked = listsAsked();

  expect(await dispatch("chat.getDialogs")).toHaveLength(sales.dialogs.length);
  // Two spaces are a truthy search, so this goes to `dialogs.search` and finds nothing. As a pull
  // has ended by now, the empty result must not start another.
  expect(await dispatch("chat.getDialogs", { search: "  " })).toEqual([]);
  expect(await dispatch("chat.getDialogs", { search: "СДЕЛКИ" })).toMatchObject([
    { title: "Где теряются сделки" },
  ]);
  expect(listsAsked()).toBe(asked);
});

test("a pull that fails is tried three times more, in its group; the next is for a new choice of the group", async () => {
  const { dispatch, service, news, listsAsked, preferences, inSales, syncLog } = await startAlone();
  vi.spyOn(console, "error").mockImplementation(() => {});
  skipWaits();
  service.switches.push({ match: "/dialogs?", status: 500 });
  await dispatch("chat.startupPull");
  // Saved directly, while retries are still due. Each retry re-enters the group in which the pull
  // began, so the requests must go on reaching sales.
  await preferences.save({ activeGroupId: "logistika" });
  for (let count = 1; count <= 5; count++) {
    // One first try and three retries make four. The fifth round expects four again, which shows
    // that no further retry was planned.
    const tries = Math.min(count, 4);
    await expect.poll(async () => (await inSales(() => syncLog.getRecent())).length).toBe(tries);
    // Not faked, so it lets the failed try finish and set its retry timer before the clock moves
    // on by the retry delay.
    await setImmediate();
    await vi.advanceTimersByTimeAsync(20_000);
  }
  expect(listsAsked()).toBe(4);
  const failure = expect.stringContaining("Сервер недоступен");
  expect(news()).toEqual(Array(4).fill({ offline: false, failure, group: "sales" }));

  service.switches.length = 0;
  await dispatch("switchGroup", "sales");
  await expect.poll(listsAsked).toBe(5);
});

test("without a connection the server is left alone until the user asks", async () => {
  const { dispatch, service, news, listsAsked, refresh } = await startAlone();
  await service.goAway();
  await dispatch("articles.list", { refresh: true });
  await expect.poll(() => refresh().then(() => news().at(-1)?.offline)).toBe(true);
  await service.comeBack();
  // The server can be reached again, but a plain refresh still falls within the pause after the
  // lost connection, so no list request may arrive.
  await refresh();
  expect(listsAsked()).toBe(0);
  await refresh(true);
  await expect.poll(listsAsked).toBeGreaterThan(0);
});

test("a deleted dialog is gone at once; one that the server refuses to delete is back, and it hears later of the others", async () => {
  const { dispatch, sales, service, inSales, dialogSync, dialogs, news } = await startAlone();
  await inSales(dialogSync.pull);
  const [mine, others] = sales.dialogs;
  // Changed only after the pull: the service now counts the dialog as another user's and answers
  // its deletion with 403.
  if (others) others.user_id = 2;
  const all = await dialogs.getAll();
  const deleteHere = (uuid?: string) =>
    dispatch("chat.deleteDialog", { dialogId: all.find((dialog) => dialog.uuid === uuid)?.id ?? 0 });

  // The delay leaves time to see the state between the local deletion and the refusal.
  service.switches.push({ match: "DELETE", times: 1, delayMs: 300 });
  const refused = expect(deleteHere(others?.uuid)).rejects.toMatchObject({ status: 403 });
  await expect.poll(news).toHaveLength(1);
  expect(await dialogs.getAll()).toMatchObject([{ uuid: mine?.uuid }]);
  await refused;
  expect(news().length).toBeGreaterThan(1);
  expect(await dialogs.getAll()).toMatchObject(all.map(({ id, updated_at }) => ({ id, updated_at })));

  // A 500 is no refusal: the command reports success, the row stays hidden here, and the service
  // keeps both dialogs until the push repeats the deletion.
  service.switches.push({ match: "DELETE", times: 1, status: 500 });
  expect(await deleteHere(mine?.uuid)).toEqual({ deleted: true });
  expect(await dialogs.getAll()).toMatchObject([{ uuid: others?.uuid }]);
  expect(sales.dialogs).toHaveLength(2);
  await inSales(dialogSync.push);
  expect(sales.dialogs).toEqual([others]);
});

test("a dialog that a full disk doesn't take is not left to the whole group", async () => {
  const { dispatch, sales, inSales, database } = await startAlone();
  const before = [...sales.dialogs];
  const disk = await inSales(() => database.groupDb());
  // Like a full disk, it takes no change.
  await disk.execAsync("PRAGMA query_only = ON");
  await expect(dispatch("chat.createDialog")).rejects.toThrow("readonly");
  // The service had already created the dialog when the local write failed, so equality here means
  // that the command deleted it there again.
  expect(sales.dialogs).toEqual(before);
  await disk.execAsync("PRAGMA query_only = OFF");
  await dispatch("chat.createDialog");
  expect(sales.dialogs).toHaveLength(before.length + 1);
});

test("a dialog takes the name that the server finds after its first answer", async () => {
  const { dispatch, sales, news, events, dialogs } = await startAlone();
  const dialogId = await dispatch("chat.createDialog");
  skipWaits();
  sales.scripts.push((job) => {
    job.store("Пять рабочих дней.");
    job.send({ type: "done", answer: "Пять рабочих дней." });
  });
  await dispatch("chat.send", { dialogId, text: "Сколько времени на приёмку?" });
  // The stream is opened half a second later.
  await vi.advanceTimersByTimeAsync(1000);
  await expect.poll(() => events.some(({ kind }) => kind === "done")).toBe(true);
  const title = async () => (await dialogs.getAll()).find(({ id }) => id === dialogId)?.title;
  expect(await title()).toBe("Сколько времени на приёмку?");

  // Until now the title was the question itself. The new name exists only on the service, so it
  // can get here only if the command's side asks again later.
  Object.assign(sales.dialogs.at(-1) ?? {}, { title: "Срок приёмки" });
  await vi.advanceTimersByTimeAsync(90_000);
  await expect.poll(title).toBe("Срок приёмки");
  expect(news().at(-1)).toEqual({ groupId: "sales", group: "sales" });
});
