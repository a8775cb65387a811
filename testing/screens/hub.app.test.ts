/*
 * Checks the hub page, which lists the connected groups, in a browser page whose desktop side is a
 * fake. openHub loads the page with prepared answers; a test then acts on the page, emits events
 * through window.fakeDesktop or swaps an answer, and reads the recorded calls to see what the page
 * asked for. The pages helper is shared by the tests and closed at the end, while each call of
 * openHub opens a page with its own answers.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { FakeAnswer } from "../fakeDesktop.ts";
import { findAccessFaults, startPages } from "../startPages.ts";

let pages: Awaited<ReturnType<typeof startPages>>;
beforeAll(async () => {
  pages = await startPages();
});
afterAll(() => pages.close());

const NO_GROUP = "Сначала подключите группу и сделайте её активной";

/**
 * Builds the answer to authStatus. Only sales has a stored password, so another group's row asks
 * for a new sign-in. Any short name but sales gets the display name «Логистика», which is why the
 * archive group has to be looked for by its short name. With null no group is active and
 * cachedUser becomes null too.
 */
function status(active: string | null, connected = ["sales", "logistika"]): FakeAnswer {
  const groups = connected.map((short_name) => ({
    short_name,
    display_name: short_name === "sales" ? "Отдел продаж" : "Логистика",
    base_url: "https://savrion.example",
    email: "anna@example.org",
    has_password: short_name === "sales",
    is_active: short_name === active,
  }));
  const cachedUser = { id: 1, name: "Анна Иванова", email: null, is_admin: true, role: "Редактор" };
  return { data: { groups, hasCookie: true, cachedUser: active && cachedUser } };
}

/**
 * The answers given by a test are spread last, so each replaces the default of the same name as a
 * whole and is not merged with it. The page is handed over only after the heading shows, so tests
 * can act at once.
 */
async function openHub(answers: Record<string, FakeAnswer> = {}, theme = "light", path = "/") {
  const page = await pages.open(path, {
    answers: {
      authStatus: status("sales"),
      loginActive: { data: { user: null } },
      "theme.get": { data: { theme } },
      "textSize.get": { data: { textSize: "lg" } },
      "backups.checkRecovery": { data: {} },
      "shortcuts.status": { data: {} },
      "push.notificationsUnread": { data: { count: 150 } },
      "updates.getState": { data: { currentVersion: "4.2.0", currentBuild: 270 } },
      "docs.countsByGroup": { data: { counts: { sales: 248, logistika: 0 } } },
      ...answers,
    },
  });
  await page.getByRole("heading", { name: "Ваши группы" }).waitFor();
  return page;
}

/**
 * Playwright ignores exact when the name is a regular expression, so patterns match any part of a
 * name unless they are anchored.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });
const dialog = (page: Page) => page.getByRole("dialog");
/**
 * The callback runs inside the page and cannot see variables of the test, so the name is passed as
 * an argument. The payloads come back in the order of the calls.
 */
const payloads = (page: Page, name: string) =>
  page.evaluate(
    (wanted) => window.fakeDesktop.calls.filter((call) => call.name === wanted).map((call) => call.payload),
    name,
  );

test.each(["light", "dark"])("nobody is kept out of the %s hub and its forms", async (theme) => {
  const page = await openHub({}, theme);
  expect(await findAccessFaults(page)).toEqual([]);
  await button(page, "Создать новую группу").click();
  expect(await findAccessFaults(page)).toEqual([]);
  await button(page, "Отмена").click();
  await button(page, "Сменить вход").first().click();
  expect(await findAccessFaults(page)).toEqual([]);
});

test.each(["light", "dark"])("nobody is kept out of the %s sign-in", async (theme) => {
  const page = await openHub({}, theme);
  // The link names archive, which is not among the connected groups, so the page offers to
  // register in it.
  await page.evaluate(() => window.fakeDesktop.emit("onDeepLink", "korvan://connect?g=archive"));
  await button(page, /Зарегистрироваться в ней/).click();
  expect(await findAccessFaults(page)).toEqual([]);
});

test("an invitation takes the place of a registration that is open, also when it comes again", async () => {
  const page = await openHub();
  const link = page.getByLabel("Ссылка группы или имя");
  const invite = () =>
    page.evaluate(() => window.fakeDesktop.emit("onDeepLink", "korvan://connect?g=archive"));
  await invite();
  await button(page, "Нет группы? Зарегистрироваться").click();
  // The link field has to be gone before the second invitation; otherwise its old value would
  // satisfy the last check without the event having done anything.
  await link.waitFor({ state: "detached" });
  await invite();
  await expect.poll(() => link.inputValue()).toBe("archive");
});

test("a row tells about its group, and its buttons do not open it", async () => {
  // The failing switchGroup lets the test see that the row was pressed while the hub stays open,
  // and hasUnsentWork brings the warning into the dialog.
  const page = await openHub({
    switchGroup: { error: "Группа не подключена" },
    hasUnsentWork: { data: true },
  });
  await button(page, /Отдел продаж ● активная sales · anna@example.org Документы: 248$/).waitFor();
  const other = button(page, /Логистика logistika · anna@example.org ⚠ смените вход — пароль не сохранён$/);

  await button(page, "Забыть группу").last().focus();
  // The key goes down without coming up. Playwright marks the next down of the same key as a
  // repeat, just as a keyboard does for a key that is held.
  await page.keyboard.down("Enter");
  await dialog(page).getByText("настройки группы «logistika»").waitFor();
  await dialog(page).getByText("Что ещё не отправлено, пропадёт.").waitFor();
  // The key is still held, and answers nothing; pressed once more, it forgets nothing.
  await page.keyboard.down("Enter");
  expect(await dialog(page).isVisible()).toBe(true);
  await page.keyboard.up("Enter");
  await page.keyboard.press("Enter");
  await dialog(page).waitFor({ state: "detached" });
  expect(await payloads(page, "removeGroup")).toEqual([]);
  await button(page, "Сменить вход").last().press("Space");
  await dialog(page).getByText("Группа «Логистика».").waitFor();
  await page.keyboard.press("Escape");
  // Neither of the two row buttons passed its key press on to the row, which would have switched
  // the group.
  expect(await payloads(page, "switchGroup")).toEqual([]);

  await other.press("Enter");
  await page.getByRole("alert").filter({ hasText: "Группа не подключена" }).waitFor();
  expect(await payloads(page, "switchGroup")).toEqual(["logistika"]);
});

// The advice about backups appears only when the last connected group is forgotten and backups
// exist. One group with one backup gives a count of 1; no backup, or a second group, gives 0.
test.each([
  { connected: ["sales"], items: [{}], isWarned: true },
  { connected: ["sales"], items: [], isWarned: false },
  { connected: ["sales", "logistika"], items: [{}], isWarned: false },
])("whoever forgets one of $connected reads of the sign-in in backups: $isWarned", async (given) => {
  const answers = {
    authStatus: status("sales", given.connected),
    hasUnsentWork: { data: false },
    "backups.list": { data: { dir: "/backups", items: given.items } },
  };
  const page = await openHub(answers);
  await button(page, "Забыть группу").first().click();
  await dialog(page).getByText("Группа останется на сервере").waitFor();
  const advice = dialog(page).getByText("сначала удалите резервные копии в «Настройках»");
  // count() reads the page at once without waiting, so the dialog's text has to be awaited first.
  expect(await advice.count()).toBe(given.isWarned ? 1 : 0);
});

test("a name that is cut is whole in its tip", async () => {
  const page = await openHub();
  const name = page.locator("b", { hasText: "Отдел продаж" });
  await name.hover();
  expect(await name.getAttribute("title")).toBe(null);
  // At 60 pixels the name no longer fits, which is the condition for a title.
  await name.evaluate((element) => {
    element.style.width = "60px";
  });
  // The pointer has to leave first: while it rests on the name, a second hover would not enter it
  // again.
  await page.mouse.move(5, 5);
  await name.hover();
  expect(await name.getAttribute("title")).toBe("Отдел продаж");
});

// The request for the counts of sales alone is held back, the groups change once more, and only
// then does the held answer of 999 arrive. The row has to keep the 248 that came with the later
// request.
test("counts that come after the groups have changed are dropped", async () => {
  const page = await openHub();
  await button(page, /Документы: 248$/).waitFor();
  const answerLate = await page.evaluateHandle(() => {
    const { desktop } = window;
    // Until a held request replaces it, this function throws, so the test cannot pass when the
    // late answer was never asked for.
    let answer = (_counts: object): void => {
      throw new Error("Nobody asked for the counts of one group");
    };
    const domain = (command: string, payload?: unknown) => {
      // The payload is compared as text, so only a request for exactly this one group is held; the
      // request for sales and archive goes through to the fake.
      const isLate = command === "docs.countsByGroup" && JSON.stringify(payload) === '{"groups":["sales"]}';
      if (!isLate) return desktop.domain(command, payload);
      return new Promise((resolve) => {
        // The promise yields the bare result, without the data wrapper used in the prepared
        // answers.
        answer = (counts) => resolve({ counts });
      });
    };
    const late = new Proxy(desktop, {
      get: (own, name) => (name === "domain" ? domain : Reflect.get(own, name)),
    });
    // The replacement takes effect because the page looks up window.desktop when it makes a call.
    Object.assign(window, { desktop: late });
    return () => answer({ sales: 999 });
  });
  const connect = (names: string[]) =>
    page.evaluate(
      (authStatus) => {
        // The new answer has to be in place before the event, which makes the page ask for the
        // groups again.
        window.fakeDesktop.answers.authStatus = authStatus;
        window.fakeDesktop.emit("onChatEvent", { kind: "groups-changed" });
      },
      status("sales", names),
    );
  await connect(["sales"]);
  await button(page, /Логистика/).waitFor({ state: "detached" });
  await connect(["sales", "archive"]);
  await button(page, /archive/).waitFor();
  await answerLate.evaluate((answer) => answer());
  // One animation frame gives the page time to draw the late counts, had it accepted them.
  await page.evaluate(() => new Promise(requestAnimationFrame));
  expect(await button(page, /Отдел продаж/).textContent()).toContain("Документы: 248");
});

test("the count follows the documents that come", async () => {
  const page = await openHub();
  await button(page, /Документы: 248$/).waitFor();
  await page.evaluate(() => {
    window.fakeDesktop.answers["docs.countsByGroup"] = { data: { counts: { sales: 249 } } };
    window.fakeDesktop.emit("onChatEvent", { kind: "docs-updated" });
  });
  await button(page, /Документы: 249$/).waitFor();
});

test("a window that belongs to one group does not switch to another", async () => {
  // The address fragment carries the view as encoded JSON and the group the window is bound to.
  const view = encodeURIComponent(JSON.stringify({ name: "hub" }));
  const page = await openHub({}, "light", `/#korvan-tab=${view}&korvan-group=sales`);
  await page.getByText("Другие группы открываются в главном окне").waitFor();
  // Forcing skips Playwright's wait for an enabled button, so the click is attempted even on a row
  // that refuses it.
  await button(page, /Логистика/).click({ force: true });
  await button(page, /Отдел продаж/).click();
  await page.getByPlaceholder("Поиск по диалогам").waitFor();
  expect(await payloads(page, "switchGroup")).toEqual([]);
});

test("without an active group the sections explain themselves, the rest works", async () => {
  const page = await openHub({ authStatus: status(null) });
  for (const name of ["AI-помощник — открыть в новой вкладке", "Документы", "Мои документы"]) {
    expect(await button(page, name).isDisabled()).toBe(true);
  }
  // The hover is forced because the button is disabled, yet its tooltip still has to give the
  // reason.
  await button(page, "Документы").hover({ force: true });
  await page.getByRole("tooltip", { name: NO_GROUP }).waitFor();
  await button(page, "Настройки").click();
  await dialog(page).getByRole("heading", { name: "Настройки" }).waitFor();
  expect(await button(page, "Граф знаний").count()).toBe(0);
});

test("one form takes the place of the other, and of the rows", async () => {
  const page = await openHub();
  await button(page, "Подключить группу").click();
  await button(page, "Создать новую группу").click();
  await page.keyboard.press("F5");
  // A form element without an accessible name has no form role, so both ways of finding one are
  // joined; an element found by both counts once.
  expect(await page.getByRole("form").or(page.locator("form")).count()).toBe(1);
  expect(await button(page, /Отдел продаж/).count()).toBe(0);
  await button(page, "Отмена").click();
  await button(page, /Отдел продаж/).waitFor();
  // After cancelling, the focus is back on the button that opened the form, so keyboard users keep
  // their place.
  expect(await button(page, "Создать новую группу").evaluate((own) => own === document.activeElement)).toBe(
    true,
  );
});

test("a new login is not given up while it is being tried", async () => {
  // A pending answer keeps the sign-in in progress for the rest of the test.
  const page = await openHub({ connectGroup: { pending: true } });
  await button(page, "Сменить вход").first().click();
  await page.getByLabel("Пароль", { exact: true }).fill("new password");
  await page.keyboard.press("F5");
  await page.keyboard.press("Enter");
  await button(page, "Подключаемся…").waitFor();
  await page.keyboard.press("Escape");
  await page.mouse.click(5, 5);
  expect(await dialog(page).count()).toBe(1);
  // A single call with the full password shows that F5 neither emptied the form nor broke the
  // submit, and that Escape and the click outside started nothing new.
  expect(await payloads(page, "connectGroup")).toEqual([
    {
      shortName: "sales",
      baseUrl: "https://savrion.example",
      email: "anna@example.org",
      password: "new password",
      draftsIn: [],
    },
  ]);
});
