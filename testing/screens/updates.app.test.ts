/*
 * Follows an application update through all the places that show it, from the offer over the
 * download and the installation to the restart, with no update really taking place. The page reads
 * its state from the faked updates.getState and hears of changes through update events. A test
 * sets the state with know and sends the event with tell; where the event makes the page read
 * again, the state has to be set first. States are put together by spreading an offer and a
 * download over the running build. Counting the calls tells whether the page started something or
 * merely followed it.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { FakeAnswer } from "../fakeDesktop.ts";
import { isInSight } from "../isInSight.ts";
import { findAccessFaults, startPages } from "../startPages.ts";

let pages: Awaited<ReturnType<typeof startPages>>;
beforeAll(async () => {
  pages = await startPages();
});
afterAll(() => pages.close());

const GROUP = { short_name: "sales", display_name: "Отдел продаж", has_password: true, is_active: true };
const MIB = 1024 * 1024;
/**
 * The offers in the tests carry the same version and differ in the build alone, so 134 and 135 are
 * newer than 133 by that number. The check time has no zone and is read as local time, so the
 * clock on the screen does not depend on where the tests run.
 */
const RUNNING = {
  currentVersion: "0.2.3",
  currentBuild: 133,
  platform: "linux",
  mode: "notify",
  lastCheckAt: Date.parse("2026-12-30T14:20:00"),
};
const manifest = (build_number: number) => ({
  version: "0.2.3",
  build_number,
  url: "/korvan",
  notes: "## Документы\n- Страницы можно переставить",
});
const offer = (build: number) => ({ decision: { status: "available" }, manifest: manifest(build) });
/**
 * The outer key lets the result be spread into a state. Events carry the inner object, hence
 * downloaded(134).downloaded where one is sent.
 */
const downloaded = (build: number) => ({
  downloaded: { version: "0.2.3", build, sha256: "ab", path: "/home/anna/Загрузки/korvan.deb" },
});

/**
 * The state is laid over RUNNING key by key, while an entry in answers replaces the default of
 * that name whole. A test that passes updates.getState there would lose the fields of RUNNING. The
 * path opens the page as another kind of window.
 */
async function openHub(
  state: object,
  answers: Record<string, FakeAnswer> = {},
  { theme = "light", path = "/" } = {},
) {
  const page = await pages.open(path, {
    answers: {
      authStatus: { data: { groups: [GROUP], hasCookie: true, cachedUser: null } },
      "theme.get": { data: { theme } },
      "textSize.get": { data: { textSize: "lg" } },
      "backups.checkRecovery": { data: {} },
      "push.notificationsUnread": { data: {} },
      "docs.countsByGroup": { data: {} },
      "shortcuts.status": { data: {} },
      "updates.getState": { data: { ...RUNNING, ...state } },
      "updates.installCommand": {
        data: { ok: true, command: 'sudo apt install -y "/home/anna/korvan.deb"' },
      },
      ...answers,
    },
  });
  await page.getByRole("heading", { name: "Ваши группы" }).waitFor();
  return page;
}

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const tell = (page: Page, kind: string, payload: object) =>
  page.evaluate((event) => window.fakeDesktop.emit("onUpdateEvent", event), { kind, payload });
/** What the application knows from now on. */
const know = (page: Page, state: object) =>
  page.evaluate(
    (data) => {
      // The state is built from RUNNING each time and not from what was known before, so
      // know(page, {}) withdraws an offer or a download. The page hears nothing of it until it
      // reads again.
      window.fakeDesktop.answers["updates.getState"] = { data };
    },
    { ...RUNNING, ...state },
  );
/**
 * Counts from the last load of the page and looks once; where the call may come later, the tests
 * poll it.
 */
const count = (page: Page, name: string) =>
  page.evaluate((wanted) => window.fakeDesktop.calls.filter((call) => call.name === wanted).length, name);

/**
 * Opening this dialog can itself start a download, so tests count the calls to updates.download
 * after it. The locator returned stays usable while the contents of the dialog change.
 */
async function openDownload(page: Page) {
  await page.getByRole("button", { name: /Обновления приложения/ }).click();
  await button(page, "Обновить").click();
  return page.getByRole("dialog", { name: "Обновление Korvan" });
}

test.each(["light", "dark"])("nobody is kept out of the %s updates", async (theme) => {
  const page = await openHub({ ...offer(134), ...downloaded(134) }, {}, { theme });
  // More than one button bears this name in this state, and the last one is meant.
  await button(page, "Что нового").last().click();
  await page.getByRole("heading", { name: "Документы" }).waitFor();
  expect(await findAccessFaults(page)).toEqual([]);
  await page.getByRole("button", { name: /Обновления приложения/ }).click();
  await button(page, "История обновлений").click();
  expect(await findAccessFaults(page)).toEqual([]);
  await button(page, "Обновить").click();
  await page.getByText("скачано в папку загрузок и проверено").waitFor();
  expect(await findAccessFaults(page)).toEqual([]);
});

test("a download that runs is followed, and one that fails can be tried again", async () => {
  // 100 of 250 is the 40 % given, and the event further on brings 150 of 250, 60 %. The sizes are
  // in bytes and shown divided by 1024 twice.
  const progress = { percent: 40, received: 100 * MIB, total: 250 * MIB };
  const page = await openHub({ ...offer(134), downloading: true, progress });
  const dialog = await openDownload(page);
  await dialog.getByText("40 % · 100 МБ из 250 МБ", { exact: true }).waitFor();
  await dialog.getByText("сервер отвечает не сразу").waitFor();
  // A download is already running, so opening the dialog must join it and not ask for a second
  // one.
  expect(await count(page, "updates.download")).toBe(0);

  await tell(page, "download-progress", { ...progress, percent: 60, received: 150 * MIB });
  await dialog.getByText("60 % · 150 МБ из 250 МБ", { exact: true }).waitFor();
  await tell(page, "verifying", { size: 250 * MIB });
  await dialog.getByText("Проверяем скачанный файл…").waitFor();
  await tell(page, "error", { message: "Контрольная сумма не совпала" });
  await dialog.getByRole("alert").filter({ hasText: "Контрольная сумма не совпала" }).waitFor();
  await button(page, "Попробовать снова").click();
  await dialog.getByText(/^Скачиваем 0.2.3 \(сборка 134\)/).waitFor();
  // The single request is the one made by trying again.
  expect(await count(page, "updates.download")).toBe(1);

  const withdrawn = "Это обновление больше не предлагается";
  // The state no longer holds an offer when the error arrives. The line at the hub must go, while
  // the open dialog stays and gives the reason word for word.
  await know(page, {});
  await tell(page, "error", { message: withdrawn });
  await page.getByText("Доступна сборка 134 — обновить").waitFor({ state: "detached" });
  expect(await dialog.getByRole("alert").innerText()).toBe(withdrawn);
  // A download that ends well clears the earlier complaint, even with no offer in the state.
  await tell(page, "downloaded", downloaded(134).downloaded);
  await dialog.getByText("скачано в папку загрузок и проверено").waitFor();
  expect(await dialog.getByRole("alert").count()).toBe(0);
});

test("the line beside the version tells how to install what was downloaded after a failure", async () => {
  const failure = "Сервер обновлений вернул ошибку (503). Попробуйте позже.";
  const page = await openHub(offer(134), {
    "updates.download": { error: failure },
    "updates.openInstaller": { data: { ok: true } },
  });
  await button(page, "Доступна сборка 134 — обновить").click();
  const complaint = page.getByRole("alert").filter({ hasText: failure });
  await complaint.waitFor();
  // The state is changed before the event, so that the reading the event sets off already finds
  // the package.
  await know(page, { ...offer(134), ...downloaded(134) });
  await tell(page, "downloaded", downloaded(134).downloaded);
  await complaint.waitFor({ state: "detached" });

  await button(page, "Скачано — установить").click();
  const dialog = page.getByRole("dialog", { name: "Установка обновления" });
  await dialog.getByText("sudo apt install").waitFor();
  // Even after ok: true the dialog keeps pointing at the command, for the case that an archive
  // came up instead of an installer.
  await button(page, "Открыть установку").click();
  await dialog.getByText(/Если открылся архив.* воспользуйтесь командой выше/).waitFor();
});

test("a window that is not told of a download asks how it fares", async () => {
  const progress = { percent: 40, received: 100 * MIB, total: 250 * MIB };
  // The hash makes this a window holding one tab, the hub of the group. No event is sent in the
  // whole test, so whatever changes on the screen comes from the window asking again.
  const page = await openHub(
    { ...offer(134), downloading: true, progress },
    { "updates.download": { pending: true } },
    { path: `/#korvan-tab=${encodeURIComponent('{"name":"hub"}')}&korvan-group=sales` },
  );
  await page.getByText("Скачиваем… 40%").waitFor();
  // From here each reading fails. The count must still grow, since one failure may not end the
  // asking.
  await page.evaluate(() => {
    window.fakeDesktop.answers["updates.getState"] = { error: "Файл настроек занят" };
  });
  const asked = await count(page, "updates.getState");
  await expect.poll(() => count(page, "updates.getState")).toBeGreaterThan(asked);
  await know(page, { ...offer(134), downloading: true, progress: { ...progress, percent: 60 } });
  await page.getByText("Скачиваем… 60%").waitFor();
  const dialog = await openDownload(page);
  // Only the percent was changed, so 60 % stands beside 100 of 250: the number is shown as given
  // and not worked out from the sizes.
  await dialog.getByText("60 % · 100 МБ из 250 МБ").waitFor();
  // The answer to it tells of the end.
  expect(await count(page, "updates.download")).toBe(1);
  // The package appears in the state alone, and the next reading has to find it.
  await know(page, { ...offer(134), ...downloaded(134) });
  await page.getByText("Скачано — установить").waitFor();
});

test("what was downloaded is not taken for a newer offer", async () => {
  // The package on disk is build 134 and the offer is 135. Both must be told of side by side.
  const page = await openHub(
    { ...offer(135), ...downloaded(134) },
    { "updates.download": { pending: true } },
  );
  await page.getByText("Обновление 0.2.3 (сборка 134) скачано").waitFor();
  await button(page, "Доступна сборка 135 — обновить").waitFor();
  // One reading serves all who show it.
  expect(await count(page, "updates.getState")).toBe(1);
  await openDownload(page);
  // Having 134 must not count as having 135, so the dialog asks for a download.
  await expect.poll(() => count(page, "updates.download")).toBe(1);
});

test("an update is in sight, however low the window, and hides nothing above it", async () => {
  const cachedUser = { id: 1, name: "Анна", email: "a@example.org", is_admin: true, role: "Администратор" };
  const page = await openHub(offer(134), {
    authStatus: { data: { groups: [GROUP], hasCookie: true, cachedUser } },
  });
  // This entry comes with the administrator's menu, so the measuring starts with the longer menu
  // in place.
  await button(page, "Пользователи").waitFor();
  // Positions are measured from the top of the visible window, so they can be set against its
  // height.
  const placeOf = async (words: string | RegExp) =>
    (await page.getByText(words).boundingBox()) ?? { y: 0, height: 0 };
  for (const [width, height] of [
    [1280, 800],
    [900, 600],
    [720, 560],
    [680, 500],
  ] as const) {
    // The layout settles after the resize, which is why both distances are polled and not read
    // once.
    await page.setViewportSize({ width, height });
    const roomBelow = async () => {
      const line = await placeOf("Доступна сборка 134 — обновить");
      // What is left under the lower edge of the line: at a height of 500, a line at 460 that is
      // 20 high leaves 20. Zero or less would mean that it touches the edge or is cut off.
      return height - line.y - line.height;
    };
    await expect.poll(roomBelow).toBeGreaterThan(0);
    // In the lowest window, 500 high, only the offer itself has to be in sight. At 560 the room
    // above is still checked.
    if (height < 560) continue;
    const roomAbove = async () => {
      const [user, version] = [await placeOf("Администратор"), await placeOf(/^0\.2\.3/)];
      // The gap between the lower edge of the user's role and the top of the version. Zero means
      // they touch, which is allowed; a negative number means they overlap.
      return version.y - user.y - user.height;
    };
    await expect.poll(roomAbove).toBeGreaterThanOrEqual(0);
  }
});

test("whoever looks for updates at the end of the settings sees the answer", async () => {
  const page = await openHub({}, { "updates.checkNow": { data: { status: "up-to-date" } } });
  // So low a window puts the button at the end of the settings out of view, and the answer could
  // appear where nobody sees it.
  await page.setViewportSize({ width: 900, height: 500 });
  await button(page, "Настройки").click();
  const check = button(page, "Проверить сейчас");
  await check.evaluate((element) => element.scrollIntoView());
  await check.press("Enter");
  const answer = page.getByText("У вас последняя версия");
  await answer.waitFor();
  // waitFor is content with text that is drawn but scrolled away, so its place in the window is
  // checked separately.
  await expect.poll(() => isInSight(answer)).toBe(true);
});

test("a refused restart leaves the update ready, and says why", async () => {
  const refusal = { ok: false, error: "Идёт видеоконференция" };
  // On this platform the downloaded update is offered with a restart, where the linux tests get
  // the installation dialog.
  const page = await openHub(
    { ...offer(134), ...downloaded(134), platform: "win32" },
    { "updates.installNow": { data: refusal } },
  );
  await button(page, "Перезапустить для установки").click();
  await page.getByRole("alert").filter({ hasText: refusal.error }).waitFor();
  const dialog = await openDownload(page);
  const restart = dialog.getByRole("button", { name: "Перезапустить сейчас" });
  await restart.click();
  await dialog.getByText("Устанавливаем обновление…").waitFor();
  await dialog.getByRole("alert").filter({ hasText: refusal.error }).waitFor();
  // The button has to come back after the refusal, so that the restart can be tried again.
  await restart.waitFor();
});

test("of a build that the system has installed only the restart is offered", async () => {
  const page = await openHub(
    { ...offer(134), ...downloaded(134) },
    {
      "updates.installNow": { data: { ok: true } },
      "updates.checkNow": { data: { status: "available", version: "0.2.3", buildNumber: 134 } },
    },
  );
  await button(page, "Скачано — установить").waitFor();
  // The event carries no data, so that the build was replaced can only be learned from the state
  // set here.
  await know(page, { ...offer(134), ...downloaded(134), isReplaced: true });
  await tell(page, "replaced", {});
  await button(page, "Перезапустить для новой сборки").click();
  await expect.poll(() => count(page, "updates.installNow")).toBe(1);
  expect(await button(page, "Установить обновление").count()).toBe(0);
  await page.getByRole("button", { name: /Обновления приложения/ }).click();
  // The server still offers 134, the very build that is already in place. The answer must become a
  // call to restart and not another offer.
  await button(page, "Проверить сейчас").click();
  await expect.poll(() => count(page, "updates.checkNow")).toBe(1);
  await page.getByText("Новая сборка уже установлена — перезапустите приложение.").waitFor();
  // Waits for the button to be there under its usual name before the count, which looks only once.
  await button(page, "Проверить сейчас").waitFor();
  expect(await button(page, "Обновить").count()).toBe(0);

  // The server may not know of it yet, but the one that runs is not the newest.
  await tell(page, "check-result", { status: "up-to-date" });
  // The new check time serves as a mark: once 11.01.2027 10:00 is on the screen, this state has
  // been drawn, and the absence of the other sentence means something.
  await know(page, { isReplaced: true, lastCheckAt: Date.parse("2027-01-11T10:00:00") });
  await tell(page, "replaced", {});
  await page.getByText("Последняя проверка: 11.01.2027 10:00").waitFor();
  expect(await page.getByText("У вас последняя версия").count()).toBe(0);
});

test("files that only the new build can read say when their titles come", async () => {
  // The replaced build is part of the first reading, so no event is needed. The old build still
  // runs and says why titles are not there yet.
  const page = await openHub(
    { isReplaced: true },
    {
      pickFiles: { data: [{ path: "/Акт.pdf" }] },
      "docs.suggestNames": { data: [{ path: "/Акт.pdf", name: "Акт.pdf", title: "Акт" }] },
      "docs.previewMerge": { data: [] },
    },
  );
  await button(page, "Документы").click();
  await button(page, "Загрузить файлы").click();
  await page.getByRole("dialog").getByText("названия по содержимому появятся после перезапуска").waitFor();
});

test("an update that arrives while somebody works elsewhere waits for him at the hub", async () => {
  const page = await openHub({});
  await button(page, "Теги").click();
  await button(page, "Новый тег").click();
  await page.getByLabel("Название *").fill("Акции");
  await know(page, downloaded(134));
  // The event arrives in the middle of typing. The keys that follow go to whatever has the focus,
  // so a dialog that took it would swallow " и скидки".
  await tell(page, "downloaded", { ...downloaded(134).downloaded, platform: "linux" });
  await page.keyboard.type(" и скидки");
  expect(await page.getByLabel("Название *").inputValue()).toBe("Акции и скидки");
  await button(page, "Отмена").click();

  // Here the dialog may come up. It was held back while the other tab was in front.
  await button(page, "На главную").click();
  const dialog = page.getByRole("dialog", { name: "Установка обновления" });
  await dialog.getByRole("button", { name: "Позже" }).click();
  await button(page, "Вкладка: Теги").click();
  await button(page, "На главную").click();
  // After "Позже" the button remains as the way to install, and coming back to the hub does not
  // open the dialog a second time. The button is awaited first, so that the hub is drawn when the
  // dialogs are counted.
  await button(page, "Установить обновление").waitFor();
  expect(await dialog.count()).toBe(0);
});

test("a package that has gone is fetched again", async () => {
  const page = await openHub(
    { ...offer(134), ...downloaded(134) },
    {
      "updates.openInstaller": { data: { ok: false, needRedownload: true } },
      "updates.download": { pending: true },
    },
  );
  const dialog = await openDownload(page);
  // The command stands as the desktop gave it. Its path differs from that of the downloaded
  // package, so it cannot have been put together from the latter.
  await dialog.getByText('sudo apt install -y "/home/anna/korvan.deb"').waitFor();
  // The answer says that the package is needed anew, and the download must start without another
  // click, though the state still holds the old package.
  await button(page, "Открыть установку").click();
  await dialog.getByText(/^Скачиваем/).waitFor();
  expect(await count(page, "updates.download")).toBe(1);
});

test("nothing moves in the install dialog while it works, nor when it answers", async () => {
  // Half a second of delay keeps the working state on the screen long enough to be measured.
  const page = await openHub(downloaded(134), {
    "updates.showInFolder": { data: { ok: true }, delayMs: 500 },
  });
  await button(page, "Установить обновление").click();
  const dialog = page.getByRole("dialog", { name: "Установка обновления" });
  await dialog.getByText("sudo apt install").waitFor();
  // The pointer waits until the dialog stands still.
  await dialog.getByRole("button", { name: "Показать в папке" }).hover();
  // The neighbouring button is measured as well: the label changes to "Открываем…" during the
  // work, and a change in width would push it aside even if the dialog kept its size.
  const places = async () => [
    await dialog.boundingBox(),
    await dialog.getByRole("button", { name: "Открыть установку" }).boundingBox(),
  ];
  const before = await places();
  await dialog.getByRole("button", { name: "Показать в папке" }).click();
  await dialog.getByRole("button", { name: "Открываем…" }).waitFor();
  expect(await places()).toEqual(before);
  await dialog.getByText("Открыта папка загрузок").waitFor();
  expect(await places()).toEqual(before);
});

test("once a package has gone, no screen offers to install it", async () => {
  const error = "Файл обновления удалён из папки загрузок";
  const page = await openHub(
    { ...offer(134), ...downloaded(134) },
    { "updates.openInstaller": { data: { ok: false, error, needRedownload: true } } },
  );
  await button(page, "Установить обновление").click();
  // Set while the dialog is open and without an event. The page still believes in the package
  // until the click is refused, then has to read again and go back to the offer.
  await know(page, offer(134));
  await button(page, "Открыть установку").click();
  await page.getByRole("alert").filter({ hasText: error }).waitFor();
  await button(page, "Доступна сборка 134 — обновить").waitFor();
});

test("an installed update is told of until its notice is closed", async () => {
  const page = await openHub({ installedNotice: { build: 133, version: "0.2.3" } });
  const notice = page.getByText("Обновление установлено — версия 0.2.3 (сборка 133)");
  await notice.waitFor();
  await button(page, "Закрыть").click();
  await notice.waitFor({ state: "detached" });
  // The build is kept as text in the storage of the page, so the closed notice is remembered for
  // build 133.
  expect(await page.evaluate(() => localStorage.getItem("korvan_installed_seen_build"))).toBe("133");
});

test("an update that was not installed is told of, and comes again", async () => {
  const failure = "Сервер обновлений вернул ошибку (503). Попробуйте позже.";
  // The failed installation has the same form as a finished download, so it is taken from there
  // under another name.
  const { downloaded: failedInstall } = downloaded(134);
  const page = await openHub({ ...offer(134), failedInstall }, { "updates.download": { error: failure } });
  await page.getByText("Обновление 0.2.3 (сборка 134) не установилось").waitFor();
  await button(page, "Скачать снова").click();
  await page.getByRole("alert").filter({ hasText: failure }).waitFor();
  // The package is there again, but the failure stays in the state. The dialog must therefore warn
  // that the last attempt did not work.
  await know(page, { ...offer(134), ...downloaded(134), failedInstall });
  // Nothing is clicked after this event: at the hub the installation dialog opens by itself.
  await tell(page, "downloaded", { ...failedInstall, platform: "windows" });
  await page.getByText("В прошлый раз установить не удалось, работает прежняя сборка").waitFor();
});
