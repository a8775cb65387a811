/*
 * Drives the conferences screen of a signed-in app with Playwright, while a sample service plays
 * the server. The tests act on both sides: they click and type on the page, and they read or
 * change the service's own records to stand for what colleagues do or to see what has arrived.
 * Entries pushed to `service.switches` delay or refuse requests that match. One app and one
 * service are shared by the whole run, so conferences made in one test are still there in the
 * next, and the order of the tests counts.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { isInSight } from "../isInSight.ts";
import { addConference } from "../service/conferences.ts";
import { SAMPLE_PASSWORD } from "../service/sampleGroups.ts";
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
  // Emptied in place before the reload: a delay or refusal left by one test could otherwise meet
  // the requests of the next.
  running.service.switches.length = 0;
  // The reload closes dialogs that a failed test left open. It doesn't clear unsaved forms, which
  // come back after it, so tests that open a form end by sending or cancelling it.
  await page.reload();
  await button("Видеоконференции").click();
});

/**
 * The match is exact because names overlap: "Войти" is also the beginning of "Войти по ссылке" and
 * "Войти в видеоконференцию …", and a click on several matches fails.
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });
const row = (name: string) => page.locator(".row-main", { hasText: name });
/**
 * Looks in the service and not on the screen, anew at each call. It gives undefined until a
 * conference of that title has arrived, so it can be polled after a creation or a renaming.
 */
const conference = (title: string) => running.group.conferences.find((other) => other.title === title);

test("what others have ended meanwhile says so, and what they have deleted leaves the screen", async () => {
  const { group, service } = running;
  const other = addConference(group, { title: "Чужая встреча", owner_id: 1, status: "live" });
  await button("Обновить список").click();
  await row("Чужая встреча").waitFor();
  // The page doesn't wait for what the server has to add.
  const detail = `GET /g/sales/api/conferences/${other.id}`;
  // Holds the details back for a minute, longer than the test needs, so "Завершить" has to work
  // with what the list already knew.
  service.switches.push({ match: detail, times: 1, delayMs: 60_000 });
  await row("Чужая встреча").click();
  const refusal = JSON.stringify({ detail: "Conference is not live" });
  // The service still has the meeting as live, so the refusal is made up here. The reason comes in
  // English, and the screen has to say it in Russian.
  service.switches.push({ match: `/${other.id}/end`, status: 409, body: refusal });
  await button("Завершить").click();
  // The page behind has a button of the same name, so the confirming one is looked up inside the
  // dialog.
  await page.getByRole("dialog").getByRole("button", { name: "Завершить", exact: true }).click();
  const failure = page.getByText("Видеоконференция уже не идёт");
  await failure.waitFor();
  await button("Изменить участников").click();
  await button("Выбрать из группы").first().click();
  await page.locator(".candidate").first().waitFor();
  // `count()` doesn't wait. The candidate awaited above shows that the screen has moved on, and
  // the old failure must be gone by then.
  expect(await failure.count()).toBe(0);
  await button("Готово").click();

  // Takes the record out of the service as a colleague's deletion would. The screen learns of it
  // only through the next click, and has to drop both the card and the row.
  group.conferences.splice(group.conferences.indexOf(other), 1);
  await button("Войти").click();
  await button("Новая видеоконференция").waitFor();
  await expect.poll(() => row("Чужая встреча").count()).toBe(0);
});

test("a link leads into its meeting once, and counts for nothing when it was replaced meanwhile", async () => {
  const { service } = running;
  const link = (title: string) =>
    `${service.origin}/g/sales/conferences/guest/${conference(title)?.guest_link_hash}`;
  const [slow, quick] = [link("Планёрка отдела продаж"), link("Презентация для клиентов: новинки 2027")];
  // The end of the link tells the first meeting's requests from the second's. With 1.5 seconds of
  // delay, the answer for the first link comes after the field already holds the second.
  service.switches.push({ match: slow.slice(-20), delayMs: 1500 });

  await button("Войти по ссылке-приглашению").click();
  const field = page.getByLabel("Ссылка на видеоконференцию");
  await field.fill(slow);
  await button("Проверить ссылку").click();
  await field.fill(quick);
  await button("Проверить ссылку").click();
  const found = page.getByRole("dialog").getByRole("heading", { level: 3 });
  // Exactly one heading may be there, that of the later link. The steps below go on with this
  // meeting, which is the one that asks for a password.
  await expect.poll(() => found.allTextContents()).toEqual(["Презентация для клиентов: новинки 2027"]);

  await page.getByLabel("Ваше имя").fill("Анна");
  await button("Войти").click();
  await page.getByText("Эта видеоконференция входит по паролю — введите его").waitFor();
  // A wrong password first, so that the refusal is on view when the access check runs; the right
  // one, 2027, follows.
  await page.getByLabel("Пароль видеоконференции").fill("2026");
  await button("Войти").click();
  await page.getByText("Неверный пароль для входа").waitFor();
  expect(await findAccessFaults(page)).toEqual([]);

  await page.getByLabel("Пароль видеоконференции").fill("2027");
  await button("Войти").click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  // The list does not know the link, and offers to follow it.
  await page.getByLabel("Поиск видеоконференций").fill(quick);
  // This is the second way to the same meeting, through the search field.
  await button("Войти по ссылке").click();
  await page.getByLabel("Ваше имя").fill("Анна");
  await page.getByLabel("Пароль видеоконференции").fill("2027");
  await button("Войти").click();
  // The meeting was entered above already, so this time the app offers its open window instead of
  // entering again.
  await button("Открыть окно видеоконференции").click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
});

test("a meeting that was left unsaved comes back as it was chosen, and without its password opens to nobody", async () => {
  await button("Новая видеоконференция").click();
  await button("По ссылке").click();
  // A link for guests together with a password: the password is what must not come back after the
  // reload.
  await page.getByLabel("Пароль для гостей").fill("весна");
  await page.getByRole("button", { name: /^Ещё —/ }).click();
  await page.getByLabel("Описание").fill("Старая повестка");
  await page.reload();
  await button("Видеоконференции").click();
  await button("Новая видеоконференция").click();
  // Polled because the unsaved text may be filled in a moment after the form opens. Once it is
  // there, the pressed buttons can be read without waiting.
  await expect.poll(() => page.getByLabel("Описание").inputValue()).toBe("Старая повестка");
  // "По ссылке" was chosen, but its password is not kept. The form falls back to "Для группы",
  // since the link alone would let in anybody who has it.
  expect(await button("Для группы").getAttribute("aria-pressed")).toBe("true");
  await button("По приглашению").click();
  // "Закрыть" keeps what was chosen for the next time, as the check after it shows, while "Отмена"
  // throws it away. The next part needs that clean start.
  await button("Закрыть").click();
  await button("Новая видеоконференция").click();
  expect(await button("По приглашению").getAttribute("aria-pressed")).toBe("true");
  await button("Отмена").click();

  // Nothing is left where all was chosen back.
  await button("Новая видеоконференция").click();
  // Each choice is taken back: the kind returns to "Постоянная", and the participant is added and
  // removed. The form equals an untouched one again, so no notice about unsaved input may appear.
  await button("Повторяется").click();
  await button("Постоянная").click();
  await button("Участники").click();
  await page.getByPlaceholder("Найти участника по имени или email").last().fill("соколов");
  await page.getByRole("button", { name: /Дмитрий Соколов/ }).click();
  await page.getByTitle("Убрать из списка").click();
  await button("Закрыть").click();
  await button("Новая видеоконференция").click();
  // The form has to be there before the notice is counted; a count taken too early would be 0 in
  // any case.
  await page.getByLabel("Название *").waitFor();
  expect(await page.getByText("Здесь то, что вы не успели сохранить.").count()).toBe(0);
  await button("Отмена").click();

  // Also what was chosen before anything was written.
  const nextYear = new Date().getFullYear() + 1;
  await button("Новая видеоконференция").click();
  await button("Разовая").click();
  // A date in the coming year lies ahead whenever the tests run, so it is not refused as past.
  await page.getByLabel("Начало").fill(`12.01.${nextYear} 10:00`);
  await page.getByLabel("Длительность").fill("45");
  await button("Скрыть").click();
  await button("Закрыть").click();
  await button("Новая видеоконференция").click();
  // Enter leads on: nobody has looked at the rest yet.
  await page.keyboard.type("Итоги года");
  await page.keyboard.press("Enter");
  // Waits for the focus and not just for the button. Had Enter in the title sent the form, this
  // button would be gone.
  await button("Разовая").and(page.locator(":focus")).waitFor();
  expect(await button("Скрыть").getAttribute("aria-pressed")).toBe("true");
  await button("Создать").click();
  await row("Итоги года").waitFor();
  // The typed time is local and the service stores UTC. `new Date(nextYear, 0, 12, 10)` is 12
  // January at 10:00, as months count from 0, so both sides agree only if the page and the test
  // share a time zone.
  await expect
    .poll(() => conference("Итоги года"))
    .toMatchObject({
      conference_type: "scheduled",
      scheduled_at: new Date(nextYear, 0, 12, 10).toISOString(),
      duration_minutes: 45,
    });
});

test("a start is typed, pasted or chosen, and sent once it was seen; a new series follows it", async () => {
  const start = page.getByLabel("Начало");
  const days = () => page.locator(".conference-days [aria-pressed=true]").allTextContents();
  await button("Новая видеоконференция").click();
  await page.keyboard.type("Обход склада");
  await button("Повторяется").click();
  // Without a start there is no weekday to derive, so a new series begins with none marked.
  expect(await days()).toEqual([]);
  await button("Открыть календарь").click();
  await page.keyboard.press("ArrowRight");
  await page.keyboard.press("Enter");
  await page.getByText("Добавьте время").waitFor();
  // Choosing a day puts the cursor back into the field behind the date, so the time can be typed
  // straight on. Enter then writes "9:00" out as "09:00".
  await page.keyboard.type("9:00");
  await page.keyboard.press("Enter");
  await expect.poll(() => start.inputValue()).toMatch(/^\d\d\.\d\d\.\d{4} 09:00$/);

  await page.keyboard.press("Control+A");
  // June has 30 days. The text has the right form and must still be refused, not moved on to 1
  // July.
  await page.keyboard.type("31.06.2027 9:00");
  await button("Создать").click();
  await page.getByText("Такого дня нет").waitFor();
  // It marks no day, so each can be chosen.
  await page.keyboard.press("Alt+ArrowDown");
  await page.keyboard.press("Enter");
  // Only the time is compared: the day depends on today, but 09:00 must survive from the refused
  // text.
  await expect.poll(() => start.inputValue()).toMatch(/ 09:00$/);
  await page.keyboard.press("Control+A");
  await page.keyboard.type(`1.1.${new Date().getFullYear() - 1} 9:00`);
  await page.keyboard.press("Enter");
  await page.getByText("Этот день уже прошёл").waitFor();
  await page.keyboard.press("Control+A");
  // Short forms are completed: 30.6.27 becomes 30.06.2027, and 9:00 becomes 09:00.
  await page.keyboard.type("30.6.27 9:00");
  await page.keyboard.press("Enter");
  await expect.poll(() => start.inputValue()).toBe("30.06.2027 09:00");

  // Without these permissions the page could not write or read the clipboard from a script.
  await page.context().grantPermissions(["clipboard-read", "clipboard-write"]);
  // Text as it may come from a letter: no-break spaces, the month as a word, "г." and "в", and a
  // line break at the end. It has to become 06.07.2027 10:00.
  await page.evaluate(() => navigator.clipboard.writeText("6\u00a0июля 2027 г.\u00a0в 10:00\n"));
  await page.keyboard.press("Control+A");
  await page.keyboard.press("Control+V");
  // Tab leaves the start for the duration, so the 60 typed next must land there. The check below
  // proves it.
  await page.keyboard.press("Tab");
  await page.keyboard.type("60");
  await expect.poll(() => start.inputValue()).toBe("06.07.2027 10:00");
  expect(await page.getByLabel("Длительность").inputValue()).toBe("60");

  await button("Открыть календарь").click();
  // One day on from 6 July 2027, a Tuesday, is Wednesday the 7th. The time of 10:00 stays, and the
  // new series marks "Ср" by itself.
  await page.keyboard.press("ArrowRight");
  await page.keyboard.press("Enter");
  await expect.poll(() => start.inputValue()).toBe("07.07.2027 10:00");
  await page.keyboard.type("10:30");
  await page.keyboard.press("Enter");
  await expect.poll(() => start.inputValue()).toBe("07.07.2027 10:30");
  expect(await days()).toEqual(["Ср"]);
  // The Enter before only confirmed the time and wrote it out. This second one, with the result on
  // view, sends the form.
  await page.keyboard.press("Enter");

  await row("Обход склада").click();
  await button("Модератору").click();
  await button("с текстом").click();
  await button("Скопировать").click();
  await expect
    .poll(() => page.evaluate(() => navigator.clipboard.readText()))
    .toContain("\nНачало: 07.07.2027, 10:30\nКаждую неделю: Ср\n\nhttps://");
  await button("Изменить").click();
  // A date without a time keeps the 10:30 that was there.
  await start.fill("8.7.2027");
  await start.press("Enter");
  await expect.poll(() => start.inputValue()).toBe("08.07.2027 10:30");
  // 8 July 2027 is a Thursday, yet "Ср" stays marked: only a new series takes its day from the
  // start, a saved one keeps its own.
  expect(await days()).toEqual(["Ср"]);
  await button("Отмена").click();
});

test("the wheel moves the form and not the number that was just typed", async () => {
  await button("Новая видеоконференция").click();
  await button("Повторяется").click();
  const minutes = page.getByLabel("Длительность (минуты)");
  // The click gives the field the focus and leaves the mouse over it. That is the state in which a
  // browser lets the wheel change a number.
  await minutes.click();
  await page.keyboard.type("60");
  const top = async () => (await minutes.boundingBox())?.y ?? 0;
  const before = await top();
  await page.mouse.wheel(0, 100);
  // The form has to have scrolled before the number is read, or the check would pass before the
  // wheel had any effect.
  await expect.poll(top).toBeLessThan(before);
  expect(await minutes.inputValue()).toBe("60");
  await button("Отмена").click();
});

test("a conference waits for its video server, and is made in no other group", async () => {
  const { service } = running;
  const call = (command: string, payload: unknown) =>
    page.evaluate(([name, value]) => window.desktop.domain(name, value), [command, payload] as const);
  // Presses "Создать" while the list of video servers is still on its way. The switch must be in
  // place before the form opens, because that is when the list may be asked for.
  const createOnSlowServer = async (title: string, delayMs: number) => {
    service.switches.push({ match: "/sales/api/bbb-servers", times: 1, delayMs });
    await button("Новая видеоконференция").click();
    await page.getByLabel("Название *").fill(title);
    await button("Создать").click();
  };
  await createOnSlowServer("Срочный созвон", 1500);
  // The number can only come from the delayed list, so the creation has waited for it.
  await expect.poll(() => conference("Срочный созвон")?.bbb_server_id).toBe(1);

  const link = `${service.origin}/g/logistika`;
  await call("connectGroup", { link, email: "anna@example.org", password: SAMPLE_PASSWORD });
  // Back to the sales group, whichever group connecting has made the current one. The reload then
  // starts the screen with both groups known.
  await call("switchGroup", "sales");
  await page.reload();
  await button("Видеоконференции").click();
  await createOnSlowServer("Разбор смены", 4000);
  // Leaves the group during the 4 seconds in which the creation is still waiting. The form closes,
  // and the list must not set the creation going in either group.
  await call("switchGroup", "logistika");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  // By then the list has come.
  await page.waitForTimeout(4000);
  await call("switchGroup", "sales");
  await button("Новая видеоконференция").click();
  // Nothing was sent, but nothing is lost: back in its own group, the form has the title again.
  await expect.poll(() => page.getByLabel("Название *").inputValue()).toBe("Разбор смены");
  const isMade = ({ title }: { title: string }) => title === "Разбор смены";
  // Searches every group of the service, as the conference could have landed in the wrong one as
  // well as in its own.
  expect([...service.groups.values()].some(({ conferences }) => conferences.some(isMade))).toBe(false);
  await button("Отмена").click();
});

test("a card that stays on view has the newest link when somebody comes back to it, and later on", async () => {
  const planned = conference("Презентация для клиентов: новинки 2027");
  if (!planned) throw new Error("The sample groups have changed");
  // Installed before the reload, so that timers the page starts while loading already run on the
  // clock that the test can move.
  await page.clock.install();
  await page.reload();
  await button("Видеоконференции").click();
  await row(planned.title).click();
  await page.getByText(`/guest/${planned.guest_link_hash}`).waitFor();

  // `planned` is the service's own record, so the next answer has the new link. The page is told
  // nothing of it and has to ask.
  planned.guest_link_hash = "renewed-once";
  await page.evaluate(() => window.dispatchEvent(new Event("focus")));
  await page.getByText("/guest/renewed-once").waitFor();
  planned.guest_link_hash = "renewed-twice";
  // Five minutes pass at once. No focus event helps this time, so the card has to renew itself by
  // the clock.
  await page.clock.fastForward("05:00");
  await page.getByText("/guest/renewed-twice").waitFor();
});

test("whoever is picked for a conference is shown in it at once, however slow the server is, and who was refused is named until the end", async () => {
  const planned = addConference(running.group, { title: "Разбор заявок", owner_id: 1 });
  await button("Обновить список").click();
  await row(planned.title).click();
  await button("Изменить участников").click();
  // The last of these buttons belongs to the watchers, whose requests the switches below match.
  await button("Выбрать из группы").last().click();
  const refusal = JSON.stringify({ detail: "Пользователь отключён" });
  // The order matters: the first request is refused once, and those after it are held for a
  // minute.
  running.service.switches.push(
    { match: "/watchers", times: 1, status: 403, body: refusal },
    { match: "/watchers", delayMs: 60_000 },
  );
  await page.getByRole("button", { name: "Алексей Попов" }).click();
  const missing = page.getByText("Алексей Попов: Пользователь отключён");
  await missing.waitFor();
  for (const name of ["Дмитрий Соколов", "Мария Кузнецова"]) {
    await page.getByRole("button", { name }).click();
    await page.getByRole("button", { name }).getByText("Добавлен").waitFor();
  }
  // The service has added nobody yet, so both "Добавлен" marks were shown ahead of its answer.
  expect(planned.watcher_ids).toEqual([]);
  expect(await missing.count()).toBe(1);
  await button("Готово").click();
});

// Comes last: the window follows a room that closes to the page of its conference.
test("a conference is created, entered once, changed and ended", async () => {
  await button("Новая видеоконференция").click();
  await page.getByLabel("Название *").fill("Сверка графика");
  await button("Участники").click();
  const people = page.getByPlaceholder("Найти участника по имени или email").last();
  // A misspelt surname finds nobody, and the form has to say so rather than show an empty list.
  await people.fill("соколофф");
  await page.getByRole("dialog").getByText("Никого не нашлось.").waitFor();
  // In a low window the list of candidates could end below the edge. "ов" is part of many surnames
  // and makes it long; its last entry must still come into sight.
  await page.setViewportSize({ width: 1366, height: 700 });
  await people.fill("ов");
  await expect.poll(() => isInSight(page.locator(".candidate").last())).toBe(true);
  await people.fill("соколов");
  await page.getByRole("button", { name: /Дмитрий Соколов/ }).click();
  expect(await findAccessFaults(page)).toEqual([]);
  await button("Создать").click();

  await row("Сверка графика").waitFor();
  // The row appears before the service has the conference. It can be entered once the mark for
  // waiting is gone.
  await page.getByRole("img", { name: "Ожидает отправки" }).waitFor({ state: "detached" });
  await button("Войти в видеоконференцию Сверка графика").click();
  await row("Сверка графика").getByText("Идёт сейчас").waitFor();
  // A second press must not enter again; it leads to the offer to open the window that is already
  // there.
  await button("Войти в видеоконференцию Сверка графика").click();
  await button("Открыть окно видеоконференции").click();
  expect(await findAccessFaults(page)).toEqual([]);

  await row("Сверка графика").click();
  await page.getByText("Дмитрий Соколов").waitFor();
  await button("Изменить").click();
  await page.getByLabel("Название *").fill("Сверка поставок");
  await button("Сохранить").click();
  // Found under its new title and still live: the change has reached the service without ending
  // the meeting.
  await expect.poll(() => conference("Сверка поставок")?.status).toBe("live");
  expect(await findAccessFaults(page)).toEqual([]);

  await button("Завершить").click();
  await page.getByRole("dialog").getByRole("button", { name: "Завершить", exact: true }).click();
  await page.getByText("Завершена", { exact: true }).waitFor();
  expect(conference("Сверка поставок")?.status).toBe("ended");
});
