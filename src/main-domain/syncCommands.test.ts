/*
 * Drives the sync commands through `dispatch` against a test service and compares three things:
 * the returned result, the stored settings with their log, and the rows or requests that the
 * service has seen. Entries pushed to `service.switches` make chosen requests fail or wait. Where
 * a test needs a sync to be under way, it first polls `service.log` for a certain request, and
 * only then takes the next step. Each test starts its own commands.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { startCommands } from "../../testing/startCommands.ts";

/**
 * The order matters too, since `ran` is compared with this list as an array.
 */
const ENTITIES = ["tags", "articles", "conferences", "dialogs", "documents"];

test("a sync brings everything, and the settings tell of it", async () => {
  const { dispatch } = await startCommands();
  expect(await dispatch("sync.settingsGet")).toEqual({
    intervalSec: 900,
    lastSyncAt: null,
    lastSyncStatus: null,
    lastError: null,
    log: [],
  });

  // The second call comes while the first still looks for its group.
  const [first, second] = await Promise.all([dispatch("sync.now"), dispatch("sync.now")]);
  // The skipped call returns at once with the settings as they are, so it still sees no status:
  // the first sync has not stored one yet.
  expect(second).toMatchObject({ result: { skipped: "busy" }, lastSyncStatus: null });
  expect(first).toMatchObject({
    result: { ok: true, ran: ENTITIES, error: null },
    lastSyncAt: expect.any(String),
    lastSyncStatus: "ok",
    lastError: null,
  });
  // Two rows for each of the five entities make 10, which is also the number that `recentLog` asks
  // for.
  expect(first.log).toHaveLength(2 * ENTITIES.length);
});

test("one failure doesn't hold up the others", async () => {
  const { dispatch, service, tags, articles, withWindowGroup } = await startCommands();
  // Both rows exist only here so far, so the next sync has one tag and one article to send.
  await withWindowGroup("sales", async () => {
    await tags.create({ name: "Акции" });
    await articles.create({ title: "Скидки" });
  });
  for (const match of ["GET /g/sales/api/tags", "GET /g/sales/api/conferences"]) {
    service.switches.push({ match, status: 500, body: '{"detail":"Oops"}' });
  }
  const error = "tags: Server 500: Oops; conferences: Server 500: Oops";
  // Failed entities are missing from `ran` and named in `error`, joined by a semicolon, while `ok`
  // stays true: it tells that the cycle got through, not that everything worked.
  expect(await dispatch("tags.sync")).toEqual({ ok: true, ran: ["articles", "dialogs", "documents"], error });
  expect(await dispatch("sync.settingsGet")).toMatchObject({ lastSyncStatus: "partial", lastError: error });
  // The article went out although the tags before it failed; the new tag did not, because the list
  // of its own entity could not be fetched.
  const sent = service.log.filter(({ method, path }) => method === "POST" && path.includes("/api/"));
  expect(sent.map(({ path }) => path)).toEqual(["/g/sales/api/articles"]);

  service.switches.push({ match: "/api/articles", fault: "drop-in-header" });
  const { result } = await dispatch("sync.now");
  expect(result).toEqual({
    ok: true,
    ran: expect.any(Array),
    error: expect.stringContaining("Network error"),
  });
  // A page of HTML with status 200 comes from something between here and the server, so it counts
  // as a lost connection just like 503 and 504. The plain 500 above is an answer of the server
  // itself and leaves the cycle running.
  const signInPage = { status: 200, body: "<!DOCTYPE html><title>Wi-Fi</title>" };
  for (const gateway of [signInPage, { status: 503 }, { status: 504 }]) {
    // Replaces all earlier switches, the dropped articles included, so that each round meets this
    // one answer alone.
    service.switches.splice(0, Infinity, gateway);
    expect(await dispatch("sync.now")).toMatchObject({ result: { isLost: true } });
  }
  await service.goAway();
  expect(await dispatch("sync.now")).toMatchObject({ result: { isLost: true }, lastSyncStatus: "error" });
});

test("a sync whose rows the server refuses has not succeeded, though all others were sent", async () => {
  const { dispatch, service, articles, withWindowGroup } = await startCommands();
  await withWindowGroup("sales", () => articles.create({ title: "Скидки" }));
  // Only the sending is refused, the fetching works. So `articles` still stands in `ran`, and the
  // error carries the separate name `articles-push`; the status has to be "partial" even though no
  // entity is missing.
  service.switches.push({ match: "POST /g/sales/api/articles", status: 403, body: '{"detail":"Forbidden"}' });
  const error = "articles-push: Client 403: Forbidden";
  expect(await dispatch("sync.now")).toMatchObject({
    result: { ok: true, ran: ENTITIES, error },
    lastSyncStatus: "partial",
    lastError: error,
  });
});

test("what has waited is sent before a longer list can make its own an old one", async () => {
  const { dispatch, service, articles, withWindowGroup } = await startCommands();
  const inSales = <Result>(task: () => Promise<Result>) => withWindowGroup("sales", task);
  await dispatch("sync.now");
  const [article] = await inSales(articles.getAll);
  // Leaves a change waiting on a row that the server already has.
  await inSales(() => articles.update(article?.id ?? 0, { title: "Смета" }));
  // Without fake timers this moves only the date, an hour ahead; timeouts and polling go on in
  // real time.
  vi.setSystemTime(Date.now() + 60 * 60 * 1000);
  onTestFinished(() => void vi.useRealTimers());
  // Documents are the last entity. With no answer there the cycle hangs, so the article can reach
  // the server only if it is sent before the end.
  service.switches.push({ match: "/api/documents", fault: "silence" });
  // Not awaited, because it may not end within the test; the catch keeps a late failure from
  // counting as an unhandled rejection.
  void dispatch("sync.now").catch(() => {});
  await expect.poll(() => service.groups.get("sales")?.articles.map(({ title }) => title)).toContain("Смета");
});

test("a group that was just connected is synced, after a sync that already runs", async () => {
  const { dispatch, service, tags, events, withWindowGroup } = await startCommands();
  await dispatch("removeGroup", "logistika");
  // Keeps the first sync busy for half a second, long enough for the group to be connected in the
  // middle of it.
  service.switches.push({ match: "/g/sales/api/articles", delayMs: 500 });
  const running = dispatch("sync.now");
  await expect.poll(() => service.log.some(({ path }) => path.includes("/api/articles"))).toBe(true);
  const link = `${service.origin}/g/logistika`;
  await dispatch("connectGroup", { link, email: "anna@example.org", password: "korvan-demo" });
  await running;
  // No command asks for this sync: connecting alone must bring the four tags, and the event below
  // must bear the new group, not the one that was syncing before.
  await expect.poll(() => withWindowGroup("logistika", tags.getAll)).toHaveLength(4);
  await expect
    .poll(() => events)
    .toContainEqual({ kind: "tags-updated", payload: { offline: false }, group: "logistika" });
});

test("whoever syncs his tags need not wait for the sync of another group", async () => {
  const { dispatch, service, tags, withWindowGroup } = await startCommands();
  await dispatch("sync.now");
  await withWindowGroup("sales", () => tags.create({ name: "Акции" }));
  // Holds the other group at its first entity for a second, while the tags of this one are synced.
  service.switches.push({ match: "/g/logistika/api/tags", delayMs: 1000 });
  const other = withWindowGroup("logistika", () => dispatch("sync.now"));
  await expect.poll(() => service.log.some(({ path }) => path.includes("/logistika/api/tags"))).toBe(true);
  await dispatch("tags.sync");
  await expect.poll(() => service.groups.get("sales")?.tags.map(({ name }) => name)).toContain("Акции");
  // Awaited at last so that the sync doesn't run on after the test.
  await other;
});

test("refused credentials end the sync", async () => {
  const { dispatch, service } = await startCommands();
  // A good sync first, so that the error status below must have replaced an "ok".
  await dispatch("sync.now");
  const asked = service.log.length;
  // The login is refused as well; otherwise signing in again could rescue the sync.
  service.switches.push({ match: "GET /g/sales/api/articles", status: 401 }, { match: "login", status: 401 });
  const { result, log, ...last } = await dispatch("sync.now");
  const error = expect.stringContaining("Сессия истекла");
  expect(result).toEqual({ ok: false, error });
  expect(last).toMatchObject({ lastSyncStatus: "error", lastError: error });
  // The failure belongs to the whole cycle, so its row names no single entity and has no count.
  expect(log[0]).toMatchObject({ entity: "cycle", direction: "pull", status: "error", count: null, error });
  // Looks only at requests since `asked`: apart from the attempts to sign in, nothing but reading
  // may have happened.
  expect(
    service.log.slice(asked).filter(({ method, path }) => method !== "GET" && !path.includes("login")),
  ).toEqual([]);
});

test("a group that is removed meanwhile leaves nothing behind, and without a group there is nothing to sync", async () => {
  const { dispatch, service } = await startCommands();
  // The delay leaves time to remove the group while its request is still open.
  service.switches.push({ match: "/api/articles", times: 1, delayMs: 300 });
  const cycle = dispatch("sync.runAllQuiet");
  await expect.poll(() => service.log.some(({ path }) => path.includes("/api/articles"))).toBe(true);
  await dispatch("removeGroup", "sales");
  expect(await cycle).toEqual({ ok: false, error: "Missing baseUrl/group" });
  // The interrupted sync must not store its time or log rows after the removal. These settings are
  // read with the other group still connected.
  expect(await dispatch("sync.settingsGet")).toMatchObject({ lastSyncAt: null, log: [] });

  await dispatch("removeGroup", "logistika");
  // With the last group gone the sync is skipped instead of failing, and the settings can still be
  // read, with an empty log.
  expect(await dispatch("sync.now")).toMatchObject({ result: { skipped: "no-credentials" }, log: [] });
});

test("an interval is one of those that can be chosen", async () => {
  const { dispatch } = await startCommands();
  // The cast lets a string through on purpose: the command turns it into a number before it looks
  // it up and returns 600 as a number.
  expect(await dispatch("sync.intervalSet", { intervalSec: "600" as unknown as number })).toEqual({
    intervalSec: 600,
  });
  await expect(dispatch("sync.intervalSet", { intervalSec: 120 })).rejects.toThrow(
    "Недопустимый интервал синхронизации",
  );
  // 120 was refused before anything was saved, so the earlier choice still holds.
  expect(await dispatch("sync.intervalGet")).toEqual({ intervalSec: 600 });
});
