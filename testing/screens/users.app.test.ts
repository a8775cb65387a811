/*
 * Plays an administrator who changes, adds and deletes users and hands out links for signing in,
 * and checks both the screen and the data of the service behind it. One application and one page
 * serve all the tests, and the reload before a test clears the screen but not the users, so
 * renamed people and changed roles stay as they are for the tests that follow. Failures are
 * ordered by pushing a switch that names the request and the answer, and leftovers are thrown out
 * before the next test.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { findAccessFaults } from "../startPages.ts";
import { startSignedIn } from "../startSignedIn.ts";

let running: Awaited<ReturnType<typeof startSignedIn>>;
let page: Page;
beforeAll(async () => {
  running = await startSignedIn();
  page = running.page;
});
afterAll(() => running.stop());

beforeEach(async () => {
  // The array is emptied in place because the service holds the same one. A failure left over from
  // one test would otherwise strike the next.
  running.service.switches.length = 0;
  await page.reload();
  await button("Пользователи").click();
  // With a row in sight the list has been read, so a test doesn't start on an empty screen.
  await button(/Дмитрий Соколов/).waitFor();
});

/**
 * Rows are looked up by a regular expression since their names hold more than the person's, for
 * example the address or «отключён».
 */
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const dialog = (name: string) => page.getByRole("dialog", { name });
/**
 * Gives the service's own record, not a copy: writing to it changes what the page gets at its next
 * start. The search goes by the present name, so after a renaming only the new one is found.
 */
const theUser = (name: string) => {
  const user = running.group.users.find((candidate) => candidate.name === name);
  if (!user) throw new Error(`No user ${name}`);
  return user;
};

test("changes of a user take effect at once, and one's own row is not for them", async () => {
  // It says of itself that it cannot be used, so the pointer has to be told to try.
  await page.getByTitle("Это вы — свои данные меняются в «Мой профиль»").click({ force: true });
  expect(await page.getByRole("dialog").count()).toBe(0);

  await button(/Мария Кузнецова/).click();
  await button("Активен — отключить").click();
  await button("Отключён — включить").waitFor();
  // The row behind the dialog has to follow as well, without the list being opened anew.
  await button(/Мария Кузнецова отключён/).waitFor();
  await page.getByLabel("Имя", { exact: true }).fill("Мария Орлова");
  await page.keyboard.press("Enter");
  await button(/Мария Орлова отключён/).waitFor();
  // Only the name may be in the last change sent. Sending the whole user would also repeat whether
  // the account is active. With no such request, parsing the empty text fails the test.
  const change = running.service.log.findLast(({ method }) => method === "PATCH");
  expect(JSON.parse(change?.body ?? "")).toEqual({ name: "Мария Орлова" });
  expect(theUser("Мария Орлова").is_active).toBe(false);
});

test("whoever was made an administrator meanwhile finds the users at the next start", async () => {
  const anna = theUser("Анна Иванова");
  // Anna is the one signed in, so taking her right away hides the users from this page.
  anna.is_admin = false;
  await page.reload();
  // Once the profile button is there the page has started, so the missing button is not merely one
  // that has yet to appear.
  await page.getByTitle("Мой профиль").waitFor();
  await button("Пользователи").waitFor({ state: "detached" });
  // The tests after this one need it too: their preparation presses «Пользователи».
  anna.is_admin = true;
  await page.reload();
  await button("Пользователи").waitFor();
});

test("a list that could not be read is read again on demand", async () => {
  // The failure has to last through the refresh and the reload. Whatever is left of the nine is
  // dropped before the list is asked for again.
  running.service.switches.push({ match: "/api/users?", times: 9, status: 503 });
  await button("Обновить список").click();
  await page.getByRole("alert").waitFor();
  // What was read before stays on view.
  await button(/Дмитрий Соколов/).waitFor();
  // After this there is no earlier list to fall back on, so the message must stand alone and
  // without «Загрузка…».
  await page.reload();
  await button("Пользователи").click();
  await page.getByRole("alert").waitFor();
  expect(await page.getByText("Загрузка…").count()).toBe(0);
  running.service.switches.length = 0;
  await button("Попробовать ещё раз").click();
  await button(/Дмитрий Соколов/).waitFor();
});

test("keys only lead through the roles until Enter chooses", async () => {
  await button(/Сергей Новиков/).click();
  // The locator is resolved at each reading, so it gives the role chosen at that moment.
  const role = page.getByLabel("Роль в группе").locator("option:checked");
  const before = await role.textContent();
  await page.getByLabel("Роль в группе").focus();
  // Down and Up cancel each other out, Escape comes in between, and the last two lead away from
  // the present role. The chosen one must still be the same.
  for (const key of ["ArrowDown", "ArrowUp", "Escape", "ArrowUp", "ArrowUp"]) await page.keyboard.press(key);
  expect(await role.textContent()).toBe(before);
  const heightOfSaving = async () => (await button("Сохранить").boundingBox())?.y ?? 0;
  const height = await heightOfSaving();
  await page.keyboard.press("Enter");
  await page.getByText("Сохранено").waitFor();
  // Less than a line: the dialog may still have been on its last pixels as it came.
  expect(Math.abs((await heightOfSaving()) - height)).toBeLessThan(10);
  // The role shown after Enter is compared with the stored one, whichever it turned out to be.
  expect(theUser("Сергей Новиков").role?.name).toBe(await role.textContent());
});

test("a refused role is not shown as given, nor a password as saved that was never sent", async () => {
  // Refuses one request only, so choosing the same role a second time succeeds.
  running.service.switches.push({ match: "/role", times: 1, status: 403, body: '{"detail":"Only owners"}' });
  await button(/Алексей Попов/).click();
  const role = page.getByLabel("Роль в группе");
  await role.selectOption("Руководитель");
  await page.getByRole("alert").getByText("Недостаточно прав для этого действия").waitFor();
  // The list has gone back to the role that is really in force.
  expect(await role.locator("option:checked").textContent()).toBe("Редактор");

  await role.selectOption("Руководитель");
  await page.getByText("Сохранено").waitFor();
  expect(theUser("Алексей Попов").role?.name).toBe("Руководитель");

  // A password that nobody has sent is not called saved with the role.
  await page.getByLabel("Новый пароль (необязательно)").fill("long enough");
  await role.selectOption("Редактор");
  await expect.poll(() => theUser("Алексей Попов").role?.name).toBe("Редактор");
  // While the role is being saved the list is locked. Waiting for its release makes sure that
  // «Сохранено» would have appeared by now, if it were going to.
  await expect.poll(() => role.isEnabled()).toBe(true);
  expect(await page.getByText("Сохранено").count()).toBe(0);
  await button("Сохранить").click();
  await page.getByText("Сохранено").waitFor();
});

test("of the links for a sign-in only the newest stays valid", async () => {
  // One entry for each link, in the order they were made, such as "one_time active".
  const states = () => running.group.loginLinks.map(({ kind, status }) => `${kind} ${status}`);
  const links = dialog("Ссылка для входа");
  await button(/Сергей Новиков/).click();
  // Opening the dialog already makes a one-time link, the first entry in the lists below.
  await button("Ссылка для входа").click();
  await links.getByText("Скопировано").waitFor();

  // The new link is made although the old one can't be revoked, so for a while both are active,
  // and «Повторить» only has to revoke the old one.
  running.service.switches.push({ match: "DELETE", times: 1, status: 500 });
  await links.getByRole("button", { name: "Постоянная" }).click();
  await links.getByText("Прежнюю ссылку не удалось аннулировать").waitFor();
  expect(states()).toEqual(["one_time active", "permanent active"]);
  await links.getByRole("button", { name: "Повторить" }).click();
  await expect.poll(states).toEqual(["one_time revoked", "permanent active"]);

  await links.getByRole("button", { name: "До даты" }).click();
  // Until a date is given there is no new link, and the one still shown is marked as the previous.
  await links.getByLabel("Прежний URL для входа").waitFor();
  const lastDay = links.getByLabel("Действует до");
  await lastDay.fill("31.12.2098");
  await lastDay.press("Enter");
  await links.getByText("Истекает: 31.12.2098").waitFor();
  await links.getByLabel("URL для входа", { exact: true }).waitFor();
  // The short form is understood as 03.03.2099, and Tab confirms it just as Enter did before.
  await lastDay.fill("3.3.99");
  await lastDay.press("Tab");
  await links.getByText("Истекает: 03.03.2099").waitFor();
  // Without a zone the text is read as local time, so the link lasts to the end of the day where
  // the test runs, and the result is then written in UTC.
  const endOfDay = new Date("2099-03-03T23:59:59").toISOString();
  expect(running.group.loginLinks.at(-1)?.expires_at).toBe(endOfDay);

  await links.getByRole("button", { name: "Аннулировать" }).click();
  await links.getByText("Ссылка аннулирована").waitFor();
  // Two dates were given, so there are two links of the last kind. The first was revoked when the
  // second replaced it.
  expect(states()).toEqual(["one_time revoked", "permanent revoked", "up_to revoked", "up_to revoked"]);
  await page.keyboard.press("Escape");
  expect(await page.getByRole("dialog").count()).toBe(2);
});

test("a user is added and deleted", async () => {
  await button("+ Добавить пользователя").click();
  // Typed without a click, so the dialog has to open with the cursor in the name.
  await page.keyboard.type("Вера Белкина");
  await page.getByLabel("Email").fill("vera");
  await page.getByLabel("Пароль", { exact: true }).fill("long enough");
  await page.keyboard.press("Enter");
  await page.getByText("Адрес должен выглядеть так").waitFor();
  // No-break spaces, as they come along with a pasted address, must not make it invalid.
  await page.getByLabel("Email").fill("\u00a0vera@example.org\u00a0");
  await page.keyboard.press("Enter");
  await button(/Вера Белкина vera@example.org/).click();

  await button("Удалить пользователя").click();
  await dialog("Удалить пользователя?").getByText("Пользователь «Вера Белкина» будет удалён").waitFor();
  await button("Удалить").click();
  await expect.poll(() => page.getByText("Вера Белкина").count()).toBe(0);
});

test("what is typed while a form is sent is not taken, and after a refusal the cursor is where it was", async () => {
  const refusal = '{"detail":"Email already registered"}';
  // The second before the refusal leaves time to type and click while the form is being sent.
  running.service.switches.push({ match: "POST", times: 1, delayMs: 1000, status: 409, body: refusal });
  await button("+ Добавить пользователя").click();
  await page.getByLabel("Email").fill("vera@example.org");
  await page.getByLabel("Пароль", { exact: true }).fill("long enough");
  const name = page.getByLabel("Имя");
  await name.fill("Вера Блкина");
  // Five steps back from the end of «Блкина» put the cursor between «Б» and «л», where the missing
  // letter belongs.
  for (let letter = 0; letter < 5; letter++) await name.press("ArrowLeft");
  await name.press("Enter");
  await button("Создаём…").waitFor();
  await page.keyboard.type("е");
  // The click tries to move the cursor to another field during the sending; force skips the wait
  // for a field that can be used.
  await page.getByRole("dialog").getByText("Пароль").click({ force: true });
  await page.getByRole("alert").waitFor();
  expect(await name.inputValue()).toBe("Вера Блкина");
  // No click comes before it: the letter completes «Белкина» only if the cursor is back at its
  // exact place.
  await page.keyboard.type("е");
  expect(await name.inputValue()).toBe("Вера Белкина");
});

test.each(["light", "dark"])("nobody is kept out of the %s screen and its dialogs", async (theme) => {
  // Set on the running page, so the reload before the next test takes it away again.
  await page.evaluate((name) => document.documentElement.setAttribute("data-theme", name), theme);
  expect(await findAccessFaults(page)).toEqual([]);
  await button(/Игорь Павлов/).click();
  await button("Ссылка для входа").click();
  // The link comes from the service, and the dialog is examined only once it is there.
  await page.getByLabel("URL для входа").waitFor();
  expect(await findAccessFaults(page)).toEqual([]);
});
