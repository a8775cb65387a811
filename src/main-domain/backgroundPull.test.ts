/*
 * Starts a domain, dispatches the list commands with `refresh`, and checks what the background
 * pull tells the windows and how often it asks the server. A pull may go on after its command has
 * answered, so the tests poll the collected events or read the service's request log instead of
 * the command's result. Failures are set up at three places: in the local database, in the
 * passwords that the server knows, and in the status it answers with.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { startCommands } from "../../testing/startCommands.ts";

test.each([
  { command: "tags.list", kind: "tags-updated" },
  { command: "articles.list", kind: "articles-updated" },
  { command: "conf.list", kind: "conferences-updated" },
  { command: "chat.getDialogs", kind: "dialogs-updated" },
  { command: "docs.list", kind: "docs-updated" },
] as const)("$command tells of data that can't be written, and not of a lost server", async (list) => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const { dispatch, database, withWindowGroup, events } = await startCommands();
  const db = await withWindowGroup("sales", () => database.groupDb());
  // As with a file that belongs to another account.
  await db.execAsync("PRAGMA query_only = ON");
  const failure = expect.stringMatching(/^Данные на этом компьютере не записываются/);
  const told = { kind: list.kind, payload: { offline: false, failure, isLocal: true }, group: "sales" };
  // Emptying the events makes the second round wait for an event of its own. Had the first failure
  // counted as a lost server, the second would be answered with `offline: true` and no pull.
  for (let time = 0; time < 2; time++) {
    await dispatch(list.command, { refresh: true });
    await expect.poll(() => events.splice(0)).toEqual([told]);
  }
});

test("a list says that the group wants a new sign-in once its password was changed elsewhere", async () => {
  const { dispatch, service, events } = await startCommands();
  const group = service.groups.get("sales");
  // Changed on the server alone, so the domain goes on with the old password and is refused.
  for (const id of group?.passwords.keys() ?? []) group?.passwords.set(id, "changed elsewhere");
  await dispatch("tags.list", { refresh: true });
  const failure = expect.stringContaining("Нажмите «Сменить вход»");
  await expect.poll(() => events).toMatchObject([{ payload: { offline: false, failure, isLocal: true } }]);
});

test.each([
  { command: "tags.list", path: "/api/tags?" },
  { command: "articles.list", path: "/api/articles?" },
  { command: "conf.list", path: "/api/conferences?" },
  { command: "chat.startupPull", path: "/api/v1/dialogs?" },
  { command: "docs.list", path: "/api/documents?" },
] as const)(
  "$command asks once for all who come back, and again a minute later",
  async ({ command, path }) => {
    // Timers stay real, since polling and the background work depend on them.
    vi.useFakeTimers({ toFake: ["Date"] });
    onTestFinished(() => void vi.useRealTimers());
    const { dispatch, service, events } = await startCommands();
    const comeBack = () => dispatch(command, { refresh: true, ifOld: true });

    // The first call notes the time it asked; the other two find it less than a minute old and
    // return without an event.
    for (let windows = 0; windows < 3; windows++) await comeBack();
    await expect.poll(() => events).toHaveLength(1);
    await comeBack();
    vi.setSystemTime(Date.now() + 61_000);
    service.switches.push({ match: path, status: 400 });
    await comeBack();
    await expect.poll(() => events).toMatchObject([{}, { payload: { failure: expect.any(String) } }]);
    // What has failed is no list, and may be asked for at once.
    service.switches.length = 0;
    // The clock still stands where the failed request was made. This call gets through because a
    // failure deletes the noted time.
    await comeBack();
    await expect.poll(() => events).toHaveLength(3);
  },
);

test("a list that a sync has just brought isn't asked for once more", async () => {
  const { dispatch, service } = await startCommands();
  await dispatch("sync.now");
  const firstRequests = service.log.length;
  await dispatch("tags.list", { refresh: true, ifOld: true });
  // The tags are read in turn.
  await dispatch("sync.now");
  const paths = service.log.slice(firstRequests).map(({ path }) => path);
  // The one request is that of the second sync; a refresh that had asked as well would make it
  // two.
  expect(paths.filter((path) => path.includes("/api/tags?"))).toHaveLength(1);
});
