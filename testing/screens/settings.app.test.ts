/*
 * Drives the settings screen and the offers of the hub in a page, and checks both what is shown
 * and what the page asks of the desktop. Most of it runs against a fake desktop: answers are laid
 * down by call name before the page opens, can be changed while it runs, and the calls made are
 * read back from the page. The pages come from one shared starter that opens before the first test
 * and closes after the last, while each test opens a page of its own. The restore test starts a
 * service and the application instead, because it needs two windows and a copy that is written and
 * read back.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { startApp } from "../driver/startApp.ts";
import type { FakeAnswer } from "../fakeDesktop.ts";
import { SAMPLE_PASSWORD } from "../service/sampleGroups.ts";
import { startService } from "../service/startService.ts";
import { findAccessFaults, startPages } from "../startPages.ts";

let pages: Awaited<ReturnType<typeof startPages>>;
beforeAll(async () => {
  pages = await startPages();
});
afterAll(() => pages.close());

/**
 * There is no display name here, so the notification test finds the checkbox of this group under
 * its short name, «sales».
 */
const GROUP = { short_name: "sales", email: "anna@example.org", has_password: true, is_active: true };
const USER = { id: 1, name: "Анна Иванова", email: null, is_admin: true, role: "Редактор" };

/**
 * 900 seconds are the "15 минут" of the interval buttons, and "partial" is a status that a later
 * answer can visibly replace. The interval test leans on both.
 */
const SYNC = {
  intervalSec: 900,
  lastSyncAt: "2026-12-31T06:05:00Z",
  lastSyncStatus: "partial",
  lastError: "tags: Server 502: Bad Gateway",
  log: [{ id: 1, entity: "tags", direction: "pull", count: 0, status: "ok", created_at: "2026-12-31" }],
};

/**
 * Nothing exists yet and the taskbar takes pins, so desktop, menu and taskbar are all open to be
 * offered. Tests change single entries by spreading over this object.
 */
const SHORTCUTS = {
  labels: { desktop: "На рабочем столе", menu: "В меню приложений" },
  desktop: { exists: false },
  menu: { exists: false },
  taskbar: { supported: true, pinned: false },
  autostart: { supported: true, enabled: false },
};

/**
 * The conference setting starts off for the application and empty for groups. The group's checkbox
 * is therefore unchecked at first, which the test needs: check() on a checked box would click
 * nothing and send no call.
 */
const PUSH_PREFS = {
  pushNotificationsEnabled: true,
  pushCategoryChat: true,
  pushCategoryDocuments: true,
  pushCategoryConferences: true,
  pushCategorySharedAccess: true,
  pushSimpleSound: true,
  pushVoiceEnabled: true,
  pushVoiceSayTitle: true,
  pushVoiceSayType: true,
  pushVoiceSayGroup: true,
  pushVoiceId: null,
  conferenceSelfPush: { app: false, groups: {}, conferences: {} },
};
const voice = (id: string, label: string) => ({ id, label });
/**
 * One bundle is installed and one is not, so both states are drawn. The chosen voice comes from
 * prefs here: "maria" makes "Мария" the checked radio, though pushVoiceId in the push settings is
 * null.
 */
const VOICES = {
  bundles: {
    kokoro: {
      label: "Живые голоса",
      installed: true,
      downloading: null,
      sizeBytes: 327e6,
      voices: [voice("sveta", "Светлана"), voice("maria", "Мария"), voice("marina", "Марина")],
    },
    irina: {
      label: "Лёгкий пакет",
      installed: false,
      downloading: null,
      sizeNote: "≈80 МБ",
      voices: [voice("irina", "Ирина")],
    },
  },
  prefs: { voice: "maria" },
};

/**
 * The day goes into the date without padding, so it needs two digits: 24 gives
 * 2026-12-24T09:05:00, while 5 would give a date that is not valid ISO.
 */
const backup = (day: number) => ({
  uri: `/backups/qel_backup_${day}.db`,
  fileName: `qel_backup_${day}.db`,
  date: `2026-12-${day}T09:05:00`,
  sizeBytes: 2048,
});

/**
 * The caller's answers are spread last and replace a default of the same name as a whole; nothing
 * inside the two is merged. It returns once the heading of the hub is visible, so tests may act at
 * once.
 */
async function openHub(answers: Record<string, FakeAnswer> = {}) {
  const page = await pages.open("/", {
    answers: {
      authStatus: { data: { groups: [GROUP], hasCookie: true, cachedUser: USER } },
      "theme.get": { data: { theme: "light" } },
      "textSize.get": { data: { textSize: "lg" } },
      "backups.checkRecovery": { data: {} },
      "push.notificationsUnread": { data: {} },
      "updates.getState": { data: {} },
      "docs.countsByGroup": { data: {} },
      "shortcuts.status": { data: {} },
      "backups.list": { data: { dir: "/backups", items: [backup(24), backup(23)] } },
      "backups.signIns": { data: { areReplaced: true, groupsToConnect: ["logistika"] } },
      "sync.settingsGet": { data: SYNC },
      "about.get": { data: { version: "4.2.0", build: 270, platform: "linux", arch: "x64" } },
      ...answers,
    },
  });
  await page.getByRole("heading", { name: "Ваши группы" }).waitFor();
  return page;
}

async function openSettings(answers: Record<string, FakeAnswer> = {}) {
  const page = await openHub(answers);
  await button(page, "Настройки").click();
  return page;
}

/**
 * Changes answers in a page that is already open, for the calls still to come. The void keeps
 * evaluate from sending the whole table of answers back to the test.
 */
const answer = (page: Page, answers: Record<string, FakeAnswer>) =>
  page.evaluate((given) => void Object.assign(window.fakeDesktop.answers, given), answers);
/**
 * Gives the payloads in the order of the calls. The list lives in the page and starts empty with
 * each load, so after a reload it holds just what was asked since.
 */
const payloads = (page: Page, name: string) =>
  page.evaluate(
    (wanted) => window.fakeDesktop.calls.filter((call) => call.name === wanted).map((call) => call.payload),
    name,
  );
/**
 * The name has to match whole and in case, otherwise "Восстановить" or "Удалить" could also find
 * buttons with longer names.
 */
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const dialog = (page: Page, name: string) => page.getByRole("dialog", { name });

test.each(["light", "dark"])("nobody is kept out of the %s settings", async (theme) => {
  const page = await openSettings({
    "theme.get": { data: { theme } },
    "updates.getState": { data: { channel: "windows-win7-x64" } },
  });
  await button(page, "Показать журнал").click();
  expect(await findAccessFaults(page)).toEqual([]);
  // The page is examined again after this click, so that what the deletion brings up is covered in
  // both themes too.
  await button(page, "Удалить").first().click();
  expect(await findAccessFaults(page)).toEqual([]);
});

test("one thing at a time is done to the backups, and they can always be looked at", async () => {
  const page = await openSettings({
    "backups.create": { pending: true },
    "backups.preview": { error: "file is not a database" },
  });
  // The answer to backups.create stays pending, which holds the page in the middle of its work
  // while the other buttons are looked at.
  await button(page, "Создать копию").click();
  await button(page, "Создаём копию…").waitFor();
  expect(await button(page, "Восстановить").first().isDisabled()).toBe(true);
  expect(await button(page, "Удалить").first().isDisabled()).toBe(true);
  // A click waits for the button to be enabled, so that it goes through is itself the proof that
  // previews stay open during the work. The bare database error must arrive as words a user can
  // read.
  await button(page, "Просмотр").first().click();
  await page.getByText("Копия не читается: База данных повреждена").waitFor();
});

test("a failed restore can be tried again; Escape closes the question with the settings", async () => {
  const page = await openSettings({ "backups.restore": { error: "Диск переполнен" } });
  await button(page, "Восстановить").first().click();
  const question = dialog(page, "Восстановить из копии?");
  await question.getByText("Входы в группы тоже станут такими, как в копии.").waitFor();
  // The name comes from groupsToConnect in the default answer to backups.signIns.
  await question.getByText("потом заново: «logistika»").waitFor();
  const confirm = question.getByRole("button", { name: "Восстановить" });
  await confirm.click();
  await page.getByText("Не удалось восстановить: Диск переполнен").waitFor();
  // The second click waits until the button is enabled again after the failure; the two recorded
  // calls show that it did ask once more.
  await confirm.click();
  expect(await payloads(page, "backups.restore")).toHaveLength(2);

  // A disabled button loses the focus; Tab leads back to it, not to the settings below the question.
  await confirm.evaluate((button) => button.blur());
  await page.keyboard.press("Tab");
  expect(await confirm.evaluate((button) => button === document.activeElement)).toBe(true);
  // One Escape has to close both layers: count() looks once without waiting and must find no
  // dialog. The focus then belongs on the button that opened the settings.
  await page.keyboard.press("Escape");
  expect(await page.getByRole("dialog").count()).toBe(0);
  await page.locator(":focus", { hasText: "Настройки" }).waitFor();
});

test("an interval that cannot be stored is not shown as chosen", async () => {
  const page = await openSettings({ "sync.intervalSet": { error: "Диск переполнен" } });
  // A locator is looked up anew at each use, so the poll below sees the buttons as they are then.
  const pressed = page.getByRole("region", { name: "Синхронизация" }).locator("[aria-pressed=true]");
  await button(page, "30 минут").click();
  await page.getByText("Не удалось сохранить интервал: Диск переполнен").waitFor();
  // Exactly one pressed button is expected: 30 minutes has been given up again and the stored 900
  // seconds are back as 15.
  await expect.poll(() => pressed.allTextContents()).toEqual(["15 минут"]);

  await answer(page, {
    "sync.now": { data: { ...SYNC, lastSyncStatus: "ok", result: { skipped: "busy" } } },
  });
  // The answer carries two things that must both be shown: the run was skipped because another is
  // under way, and the status is now "ok" instead of the "partial" known before.
  await button(page, "Синхронизировать сейчас").click();
  await page.getByText("Синхронизация уже идёт").waitFor();
  await page.getByText("Успешно").waitFor();
});

test("the offer of shortcuts creates what is missing, and comes until it is answered", async () => {
  const page = await openHub({
    "shortcuts.status": { data: SHORTCUTS },
    "shortcuts.set": { data: { ok: false, error: "Нет места" } },
  });
  const offer = dialog(page, "Закрепить приложение");
  await offer.getByRole("button", { name: "Закрепить" }).click();
  await offer.getByText("Нет места").waitFor();
  // Just the desktop was asked for. The first refusal ends the round, so menu and taskbar are not
  // tried.
  expect(await payloads(page, "shortcuts.set")).toEqual([{ place: "desktop", action: "create" }]);

  await page.reload();
  await offer.waitFor();
  // Escape is no answer to the offer. The clicks that follow would time out if it had closed the
  // dialog.
  await page.keyboard.press("Escape");
  // These two clicks take the desktop and the menu out of the choice, which leaves the taskbar as
  // the single call expected below.
  await offer.getByText("На рабочем столе").click();
  await offer.getByText("В меню приложений").click();
  // A desktop that refuses the pin does not keep the offer open.
  await offer.getByRole("button", { name: "Закрепить" }).click();
  await offer.waitFor({ state: "detached" });
  expect(await payloads(page, "shortcuts.set")).toEqual([{ place: "taskbar", action: "create" }]);

  await page.reload();
  await page.getByRole("heading", { name: "Ваши группы" }).waitFor();
  // Once the offer was answered, the next load does not even ask for the state of the shortcuts.
  expect(await payloads(page, "shortcuts.status")).toEqual([]);
});

test("where the package has made a menu entry, no other is offered", async () => {
  const menu = { exists: false, isInstalled: true };
  const page = await openHub({ "shortcuts.status": { data: { ...SHORTCUTS, menu } } });
  const offer = dialog(page, "Закрепить приложение");
  // Waiting for a neighbouring entry first matters, since a count of 0 would also hold before the
  // dialog is drawn.
  await offer.getByText("На рабочем столе").waitFor();
  expect(await offer.getByText("В меню приложений").count()).toBe(0);
});

test("what an old build lacks is told until it was read, and stays in the settings", async () => {
  const page = await openSettings({ "updates.getState": { data: { channel: "windows-ia32" } } });
  await page.getByText("Эта версия приложения собрана для 32-битных систем.").waitFor();
  await page.keyboard.press("Escape");
  const banner = page.getByText("32-битная версия: голос и распознавание документов недоступны.");
  await button(page, "Понятно").click();
  expect(await banner.count()).toBe(0);
  // The channel is the same after the reload, so the banner stays away because it was read, and
  // the words in the settings remain.
  await page.reload();
  await button(page, "Настройки").click();
  await page.getByText("Эта версия приложения собрана для 32-битных систем.").waitFor();
  expect(await banner.count()).toBe(0);
});

test("a restore brings every window back to the state of the copy", async () => {
  const service = await startService();
  // Registered before the application starts, so the service is stopped even when that start
  // fails. The application is disposed of as the test function ends, before this hook runs.
  onTestFinished(() => service.stop());
  // Node reads the extra certificates when the process starts, so they have to be in its
  // environment from the beginning.
  await using app = await startApp({ env: { NODE_EXTRA_CA_CERTS: service.caFile } });
  const page = app.mainPage;
  const connect = (name: string) =>
    page.evaluate((account) => window.desktop.domain("connectGroup", account), {
      link: `${service.origin}/g/${name}`,
      email: "anna@example.org",
      password: SAMPLE_PASSWORD,
    });
  await connect("sales");
  await page.reload();
  await button(page, "Не сейчас").click();
  await button(page, "Настройки").click();
  await button(page, "Создать копию").click();
  await page.getByText("Копия создана").waitFor();
  await button(page, "Просмотр").first().click();
  await page.getByText("Ключи входа: в копии").waitFor();

  // This group is connected after the copy was made. The copy knows "sales" alone, so the restore
  // has to cut off the second window, which shows "logistika", and keep the first group.
  await connect("logistika");
  const popout = await app.waitForWindow(() =>
    page.evaluate(() => window.desktop.popOutTab({ name: "users" }, "", "logistika")),
  );
  await button(page, "Настройки").click();
  await button(page, "Восстановить").first().click();
  // The waiting begins before the click and is awaited after it; a reload that came sooner would
  // otherwise be missed.
  const reloads = [page, popout].map((window) => window.waitForEvent("load"));
  await page
    .getByRole("dialog", { name: "Восстановить из копии?" })
    .getByRole("button", { name: "Восстановить" })
    .click();
  await page.getByText("Копия восстановлена — приложение перезагружается…").waitFor();
  await Promise.all(reloads);
  await popout.getByRole("heading", { name: "Группа «logistika» отключена" }).waitFor();
  await page
    .getByRole("button", { name: /Отдел продаж/ })
    .first()
    .waitFor();
});

test("a switch of the notifications moves at once, and what hangs on it comes and goes with it", async () => {
  const page = await openSettings({
    "push.getPrefs": { data: PUSH_PREFS },
    "voice.status": { data: VOICES },
    "push.setConferenceSelfPush": { pending: true },
    "push.setEnabled": { error: "Диск переполнен" },
  });
  const section = page.getByRole("region", { name: "Уведомления" });
  const box = (name: string) => section.getByRole("checkbox", { name });
  expect(await section.getByRole("radio", { name: "Мария" }).isChecked()).toBe(true);
  expect(await findAccessFaults(page)).toEqual([]);

  // The call behind this switch stays pending, and check() throws unless the box is checked after
  // its click. The change must therefore be drawn without an answer.
  await box("В группе «sales»").check();
  await section.getByText("Настройка группы перекрывает общую").waitFor();
  await section.getByRole("button", { name: "Сбросить к общей" }).click();
  await section.getByText("Без отдельной настройки действует общая").waitFor();
  // Resetting sends null, which takes the group's own setting away so that the general one applies
  // again.
  expect(await payloads(page, "push.setConferenceSelfPush")).toEqual([
    { level: "group", key: "sales", enabled: true },
    { level: "group", key: "sales", enabled: null },
  ]);

  await box("Push-уведомления").uncheck();
  await section.getByText("Диск переполнен").waitFor();
  // Only the main switch is left, as the other checkboxes go away with it.
  expect(await section.getByRole("checkbox").count()).toBe(1);
});
