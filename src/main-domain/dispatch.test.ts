/*
 * Sends commands through `dispatch` and checks which group they act in, what they store and what
 * the windows hear. Most tests begin with two connected groups, sales being the active one and
 * logistika the other. `withWindowGroup` plays a window pinned to a group, while entries in
 * `service.switches` delay or replace the service's answers, so that calls overlap in a known way.
 * Later tests cover connecting and registering, changed accounts, refused input and work not yet
 * sent.
 */
import { expect, test, vi } from "vitest";
import { startCommands } from "../../testing/startCommands.ts";
import { loadDomain } from "../../testing/startDomain.ts";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";

type Commands = Awaited<ReturnType<typeof startCommands>>;

/**
 * The third argument of `dispatch` describes the calling window; a test adds `shownGroup` to it
 * when the window shows another group than the active one.
 */
const page = { pageId: 1 };

test("each call stays in its own group while the active group changes", async () => {
  const { dispatch, withWindowGroup, service } = await startCommands();
  // Holds both requests for a login link open while `switchGroup` runs beside them, so a call that
  // took its group from the changed preference would be noticed.
  service.switches.push({ match: "/users/", delayMs: 100 });

  const [active, pinned] = await Promise.all([
    dispatch("users.createLoginLink", { userId: 1 }),
    withWindowGroup("logistika", () => dispatch("users.createLoginLink", { userId: 2 })).catch(String),
    dispatch("switchGroup", "logistika"),
  ]);

  expect(active).toMatchObject({ url: expect.stringContaining(`${service.origin}/g/sales/login/`) });
  // Anna administers only the sales group, so the pinned window's call must have gone to the other one.
  expect(pinned).toContain("Administrator rights required");
  expect(await dispatch("group.activeUser")).toEqual({ isAdmin: false, name: "Анна Иванова" });
});

test("a window that still shows the old group calls in that one", async () => {
  const { dispatch, service } = await startCommands();
  await dispatch("switchGroup", "logistika");

  // Logistika is active by now, yet the link must be one of sales: the group that the window shows
  // goes before the active one.
  const link = await dispatch("users.createLoginLink", { userId: 1 }, { ...page, shownGroup: "sales" });
  expect(link).toMatchObject({ url: expect.stringContaining(`${service.origin}/g/sales/login/`) });
});

test("a window pinned to a removed group gets an error, not another group's data", async () => {
  const { dispatch, withWindowGroup, events } = await startCommands();
  await withWindowGroup("logistika", () => dispatch("removeGroup", "logistika"));

  expect(events).toEqual([{ kind: "groups-changed", payload: {}, group: null }]);
  // The window is still pinned to the removed name. Falling back to the active group would answer
  // with the profile from sales, so the call has to fail for want of credentials.
  const call = withWindowGroup("logistika", () => dispatch("profile.get"));
  await expect(call).rejects.toMatchObject({ name: "AuthError", message: "Missing baseUrl/group" });
});

// Every plain object inherits `constructor` and `toString`, so a lookup that doesn't keep to the
// table's own names would find a function for them. `Theme.get` shows that case counts.
test.each(["foo.bar", "Theme.get", "constructor", "toString"])("%s is no command", async (name) => {
  const { dispatch } = await startCommands();
  await expect(dispatch(name, undefined, page)).rejects.toThrow(`Unknown domain command: ${name}`);
});

test("two hundred commands on a fresh profile make one automatic backup", async () => {
  const { dispatch, backupFolder, dailyBackup } = await loadDomain(temporaryFolder());
  await Promise.all(Array.from({ length: 200 }, () => dispatch("theme.get")));
  // One more direct call on top of the two hundred commands: whatever each of them sets going, a
  // single backup may be in the folder at the end.
  await dailyBackup.autoBackup();

  expect(await backupFolder.listBackups()).toHaveLength(1);
});

test("what comes late for the old account changes nothing once another has signed in", async () => {
  const { dispatch, service, groupCredentials, preferences, savrionClient, withWindowGroup } =
    await startCommands();
  // Without a `match` this takes the next five requests, whatever their path. Three seconds later
  // each is answered as Anna, an administrator, with the old session's cookie.
  service.switches.push({
    times: 5,
    delayMs: 3000,
    status: 200,
    headers: { "Set-Cookie": "korvan_session=old" },
    body: JSON.stringify({ id: 1, name: "Анна Иванова", is_admin: true }),
  });
  const late = [
    dispatch("loginActive"),
    dispatch("switchGroup", "sales"),
    dispatch("profile.get"),
    dispatch("profile.update", { name: "Анна Белова", email: "anna.belova@example.org" }),
    dispatch("profile.changePassword", { currentPassword: "korvan-demo", newPassword: "changed" }),
  ];
  // All five must have used up the switch before the new sign-in starts; otherwise `connectGroup`
  // would get one of the old account's answers itself.
  await expect.poll(() => service.log.length).toBe(5);
  const account = { email: "d.sokolov@example.org", password: "korvan-demo" };
  await dispatch("connectGroup", { shortName: "sales", ...account });
  const stored = await groupCredentials.get("sales");
  expect(stored).toMatchObject({ ...account, user_name: "Дмитрий Соколов" });

  // The old answers come in only here. Had one been stored, the name, the cookie or the
  // administrator flag checked below would be Anna's again. None of the late calls may reject
  // either, or this line would throw.
  await Promise.all(late);
  expect(await groupCredentials.get("sales")).toEqual(stored);
  expect(await withWindowGroup("sales", savrionClient.activeSessionCookie)).toBe(stored?.session_cookie);
  expect(await preferences.getActiveUserIsAdmin()).toBe(false);
});

test("a session that was kept of the login before gives way to that of the present one", async () => {
  const { dispatch, groupCredentials } = await startCommands();
  await dispatch("loginActive");
  const { session_cookie = "" } = (await groupCredentials.get("sales")) ?? {};
  await dispatch("connectGroup", {
    shortName: "sales",
    email: "d.sokolov@example.org",
    password: "korvan-demo",
  });
  // Puts Anna's cookie beside Dmitry's e-mail and password, a mix in which the session and the
  // login belong to different people.
  await groupCredentials.setSessionCookie("sales", session_cookie);
  // Asked twice, so that the right answer is seen to last and not just to come once.
  for (let asked = 0; asked < 2; asked++) {
    expect(await dispatch("profile.get")).toMatchObject({ name: "Дмитрий Соколов" });
  }
  expect(await groupCredentials.get("sales")).toMatchObject({ user_name: "Дмитрий Соколов" });
});

test("the windows hear once of new rights, also when a renewed session has brought them", async () => {
  const { dispatch, service, events } = await startCommands();
  await dispatch("profile.get");
  const { users: [anna] = [], sessions } = service.groups.get("sales") ?? {};
  // The first round takes the rights away and clears the sessions, so the news comes with a new
  // sign-in. The second gives them back while the session holds, so it comes with an ordinary
  // answer.
  for (const becomesAdmin of [false, true]) {
    Object.assign(anna ?? {}, { is_admin: becomesAdmin });
    if (!becomesAdmin) sessions?.clear();
    // Emptied in place, because the domain goes on adding to this same array.
    events.length = 0;
    for (let asked = 0; asked < 2; asked++) {
      expect(await dispatch("profile.get")).toMatchObject({ is_admin: becomesAdmin });
    }
    // Two calls, one event: the second finds the rights already noted and must stay silent.
    expect(events).toEqual([{ kind: "groups-changed", payload: {}, group: null }]);
  }
});

test("a user connects, registers and leaves groups", async () => {
  const { dispatch, service } = await startCommands();
  // The spaces around the e-mail must not keep the sign-in from working.
  const account = { email: " anna@example.org ", password: "korvan-demo" };
  await dispatch("removeGroup", "sales");
  await dispatch("connectGroup", {
    ...account,
    link: `${service.origin.replace("//", "//www.")}/g/SALES?from=mail`,
    shortName: "other",
  });
  const names = async () => {
    const { groups } = await dispatch("authStatus");
    return groups.map(({ short_name, display_name, has_password }) => [
      short_name,
      display_name,
      has_password,
    ]);
  };
  expect(await names()).toEqual([
    ["sales", "Отдел продаж", true],
    ["logistika", "logistika", true],
  ]);

  await dispatch("registerGroup", {
    baseUrl: service.origin,
    shortName: "Archive",
    displayName: "Архив",
    email: "anna@example.org",
    password: "123456",
    userName: "Анна",
  });
  expect(await names()).toHaveLength(3);
  // Founding a group also signs its founder in as administrator, without a separate login.
  expect(await dispatch("authStatus")).toMatchObject({
    hasCookie: true,
    cachedUser: { name: "Анна", is_admin: true },
  });
});

/**
 * Points to port 1 of this computer and not to the sample service, so the refusals below have to
 * come from the input alone.
 */
const link = "https://127.0.0.1:1/g/sales";
// The rows follow the order of the checks: each one supplies what the row before it lacked, first
// the link, then the e-mail, then the password. The lengths lie just below the limits: five
// characters where six are needed for founding a group, seven where eight are needed for joining
// one.
test.each([
  [
    "connectGroup",
    { link: "отдел продаж" },
    /^Не удалось распознать ссылку группы\. Пример: https:.*\/g\/dunmara$/,
  ],
  ["connectGroup", {}, "Укажите имя группы (например, dunmara)"],
  ["connectGroup", { shortName: "про дажи" }, "Имя группы может содержать только латиницу, цифры, _ и -"],
  ["connectGroup", { link, email: " " }, "Введите email"],
  ["connectGroup", { link, email: "a@b.ru" }, "Введите пароль"],
  [
    "connectGroup",
    { link: "http://127.0.0.1/g/x", email: "a@b.ru", password: "1" },
    /^Адрес сервера должен быть https/,
  ],
  ["registerGroup", { shortName: "a_b" }, "Короткое имя: 3-50 латинских букв и цифр (без _ и -)"],
  ["registerGroup", { shortName: "abc" }, "Введите отображаемое имя группы"],
  [
    "registerGroup",
    { shortName: "abc", displayName: "А", email: "a@b.ru", password: "12345" },
    "Пароль минимум 6 символов",
  ],
  ["registerInGroup", { link, email: "a@b.ru", password: "1234567" }, "Пароль минимум 8 символов"],
  [
    "registerInGroup",
    { link, email: "a@b.ru", password: "12345678" },
    "Укажите имя — так вас увидят в группе",
  ],
])("%s refuses %j", async (command, payload, message) => {
  const { dispatch } = await startCommands();
  await expect(dispatch(command, payload, page)).rejects.toMatchObject({
    name: "AuthError",
    message: typeof message === "string" ? message : expect.stringMatching(message),
  });
});

test("a group of another server does not take over the rows of a connected one with its name", async () => {
  const { dispatch, service, groupCredentials } = await startCommands();
  const before = await groupCredentials.list();
  const account = { email: "anna@example.org", password: "korvan-demo" };
  // The capitals matter: `SALES` and `sales` count as one name here, so the other server's group
  // would land on the connected one's rows.
  const elsewhere = { ...account, link: "https://127.0.0.1:1/g/SALES", name: "Анна" };
  const founding = { ...account, baseUrl: "https://127.0.0.1:1", shortName: "Sales", displayName: "Продажи" };
  const refusal = /^Группа «sales» уже подключена с другого сервера\. Чтобы подключить эту, сначала нажмите/;
  await expect(dispatch("connectGroup", elsewhere)).rejects.toThrow(refusal);
  await expect(dispatch("registerInGroup", elsewhere)).rejects.toThrow(refusal);
  await expect(dispatch("registerGroup", founding)).rejects.toThrow(refusal);

  // The server may name the new group as it likes.
  for (const [name, reason] of [
    ["LOGISTIKA", "Группа «logistika» уже подключена."],
    ["logistika.", "Имя группы может содержать только латиницу, цифры, _ и -"],
  ]) {
    // The request asks for `new`, but the answer names the group differently. The returned name
    // therefore has to pass the same checks as typed input: the first is taken once its case is
    // ignored, the second holds a dot.
    const body = JSON.stringify({ short_name: name });
    service.switches.push({ match: "register-group", times: 1, status: 201, body });
    const founded = dispatch("registerGroup", { ...founding, baseUrl: service.origin, shortName: "new" });
    await expect(founded).rejects.toThrow(reason);
  }
  // Five refused attempts must leave the whole list as it was, including the two where the server
  // had already answered 201.
  expect(await groupCredentials.list()).toEqual(before);

  // A name alone means the connected group.
  await dispatch("connectGroup", { ...account, shortName: "Sales" });
  expect(await groupCredentials.get("sales")).toMatchObject({
    base_url: service.origin,
    user_id_on_server: 1,
  });
});

test("a group that an earlier version has connected shares its data with no new one, and leaves them to an old one", async () => {
  const { dispatch, service, groupCredentials, withWindowGroup, groupManager } = await startCommands();
  const account = { email: "anna@example.org", password: "korvan-demo", baseUrl: service.origin };
  await groupManager.removeConnection("logistika");
  // Written straight into the credentials, since a name with a dot is refused when a group is
  // connected by command.
  await groupCredentials.upsert("logistika.", account);
  await expect(dispatch("connectGroup", { ...account, shortName: "logistika" })).rejects.toThrow(
    "Группа «logistika.» уже подключена",
  );

  await groupCredentials.upsert("sales.", account);
  await dispatch("tags.save", { name: "Сроки" });
  // Removing `sales.` must leave alone the data that `sales` still uses; the tag saved just before
  // shows whether it did.
  await withWindowGroup("sales.", () => dispatch("removeGroup", "sales."));
  expect(await dispatch("tags.list", { search: "Сроки" })).toHaveLength(1);
});

test("a group connected from a pinned window leaves the active one alone", async () => {
  const { dispatch, service, groupManager, withWindowGroup } = await startCommands();
  const account = { email: "anna@example.org", password: "korvan-demo" };
  const connect = () => dispatch("connectGroup", { ...account, link: `${service.origin}/g/logistika` });
  // Run inside a pinned window, the connection must not change the active group. The same call
  // outside one, further down, does make logistika active.
  await withWindowGroup("logistika", connect);
  expect(await groupManager.getActiveId()).toBe("sales");
  await connect();
  expect(await groupManager.getActiveId()).toBe("logistika");
});

test("a password changed together with the e-mail serves from then on, also for notifications", async () => {
  const { dispatch, groupCredentials, push, service } = await startCommands();
  const registered: unknown[] = [];
  // Records the credentials as they are stored at the moment of each registration, which shows
  // what the notifications would sign in with.
  vi.spyOn(push, "syncSubscription").mockImplementation(async () => {
    registered.push(await groupCredentials.get("sales"));
    return true;
  });
  await dispatch("loginActive");
  // Slows one request to `/auth/me`, so that the two changes overlap and one could write back the
  // other's old value.
  service.switches.push({ match: "/auth/me", times: 1, delayMs: 200 });
  await Promise.all([
    dispatch("profile.changePassword", { currentPassword: "korvan-demo", newPassword: "harbour-270" }),
    dispatch("profile.update", { email: "anna.belova@example.org" }),
  ]);
  // An ended session forces the next call to sign in with the stored e-mail and password, which
  // works only if both changes were kept.
  await groupCredentials.setSessionCookie("sales", "korvan_session=ended");
  const email = "anna.belova@example.org";
  expect(await dispatch("profile.get")).toMatchObject({ email });
  // Each change on its own, whichever comes first.
  expect(registered).toHaveLength(2);
  expect(registered[1]).toMatchObject({ email, password: "harbour-270" });
});

test("a changed e-mail keeps the stored sign-in working", async () => {
  const { dispatch, groupCredentials } = await startCommands();
  await dispatch("profile.update", { email: "anna.ivanova@example.org" });
  expect(await groupCredentials.get("sales")).toMatchObject({ email: "anna.ivanova@example.org" });
  expect(await dispatch("loginActive")).toMatchObject({ user: { email: "anna.ivanova@example.org" } });
});

test("the look is kept, and nothing outside the lists gets in", async () => {
  const { dispatch } = await startCommands();
  expect([await dispatch("theme.get"), await dispatch("textSize.get")]).toEqual([
    { theme: "light" },
    { textSize: "lg" },
  ]);
  await dispatch("theme.set", { theme: "dark" });
  // One value differs from an allowed one only in its capital, and the other payload is missing
  // altogether. Both get the same message, and the dark theme set before stays.
  for (const payload of [{ theme: "Dark" }, undefined]) {
    const refused = dispatch("theme.set", payload, page);
    await expect(refused).rejects.toThrow("theme must be light | dark | system");
  }
  expect(await dispatch("theme.get")).toEqual({ theme: "dark" });
});

const scannedPage = { path: "/1.jpg", kind: "image", pageNumber: 1, rotation: 0 };
/**
 * Serves articles, tags and uploads alike. Rows stored by `upsertFromServer` are known to the
 * server already, so they don't count as unsent themselves.
 */
const serverRow = { id: 70, uuid: "u-70", name: "Акции", title: "Акции" };

test.each([
  { what: "a new tag", work: ({ dispatch }: Commands) => dispatch("tags.save", { name: "Акции" }) },
  {
    what: "a tag of an article",
    // Article and tag both come from the server, which leaves the link between them as the only
    // thing not yet sent.
    work: async ({ articles, tags }: Commands) =>
      articles.addTag(await articles.upsertFromServer(serverRow), await tags.upsertFromServer(serverRow)),
  },
  {
    what: "a tag that was taken from an article",
    async work({ articles, tags }: Commands) {
      const [ownerId, tagId] = [
        await articles.upsertFromServer(serverRow),
        await tags.upsertFromServer(serverRow),
      ];
      await articles.addTag(ownerId, tagId);
      // Marks the link as one the server knows, so that taking it away is a change the server has
      // still to hear of.
      await articles.markTagSynced({ ownerId, tagId, state: "pending_push" });
      await articles.removeTag(ownerId, tagId);
    },
  },
  {
    what: "a parent of a tag",
    work: async ({ tags }: Commands) =>
      tags.addParent(
        await tags.upsertFromServer(serverRow),
        await tags.upsertFromServer({ id: 71, uuid: "u-71", name: "Продажи" }),
      ),
  },
  {
    what: "a file that waits for its upload",
    work: ({ uploads }: Commands) =>
      uploads.enqueue({ uuid: "u-70", title: "Акции", pdfFilename: "1.pdf", pdfCacheUri: "/1.pdf" }),
  },
  {
    what: "pages that wait to be put together",
    // Sent without regard to the window's group alone: the payload names the group that the draft
    // belongs to.
    work: ({ dispatch }: Commands) =>
      dispatch("docs.saveMergeDraft", { group: "logistika", draft: { items: [scannedPage] } }),
  },
])("who forgets a group learns of $what, whichever group is shown", async ({ work }) => {
  const commands = await startCommands();
  const { dispatch, withWindowGroup } = commands;
  const isUnsent = () => dispatch("hasUnsentWork", "logistika");
  // Has to be false before the work is done, or the `true` below would prove nothing.
  expect(await isUnsent()).toBe(false);
  await withWindowGroup("logistika", () => work(commands));
  // Sales is the active group throughout, so the pair shows that the answer follows the group
  // asked about and doesn't spill over to the other.
  expect([await isUnsent(), await dispatch("hasUnsentWork", "sales")]).toEqual([true, false]);
});
