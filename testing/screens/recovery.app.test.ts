/*
 * Plays the loss and the damage of stored data on pages whose desktop side is a fake with prepared
 * answers, and follows the dialogs that come of it as far as the restore. The answers can be
 * replaced while a page runs, which is how a restore that failed can succeed later. Each test
 * opens a page of its own, so nothing carries over but the browser behind them.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { startPages } from "../startPages.ts";

let pages: Awaited<ReturnType<typeof startPages>>;
beforeAll(async () => {
  pages = await startPages();
});
afterAll(() => pages.close());

/**
 * The common ground: no group is connected, a backup is on offer, and restoring it fails. A test
 * that needs something else replaces single entries.
 */
const answers = {
  authStatus: { data: { groups: [], hasCookie: false, cachedUser: null } },
  "theme.get": { data: { theme: "light" } },
  "textSize.get": { data: { textSize: "lg" } },
  "push.notificationsUnread": { data: {} },
  "backups.checkRecovery": { data: { recovery: { backup: { uri: "/backup.db", created_at: 0 } } } },
  "backups.list": { data: { dir: "/backups", items: [] } },
  "backups.restore": { error: "Файл повреждён" },
};

test("the offer to restore stays until it is taken or declined, and the restored data comes with a new page", async () => {
  const page = await pages.open("/", { answers });
  const offer = page.getByRole("dialog", { name: "Обнаружена потеря данных" });
  const restore = offer.getByRole("button", { name: "Восстановить" });
  await restore.click();
  // The failed restore gives the button back. Neither Escape nor a click beside the dialog may
  // then dismiss the offer, or it would be lost without a decision.
  await expect.poll(() => restore.isEnabled()).toBe(true);
  await page.keyboard.press("Escape");
  await page.mouse.click(5, 5);
  expect(await offer.count()).toBe(1);

  await page.evaluate(
    () => void Object.assign(window.fakeDesktop.answers, { "backups.restore": { data: {} } }),
  );
  // The wait is set up before the click but awaited only at the end, so the two buttons can be
  // checked in between, while the old page is still there.
  const newPage = page.waitForEvent("load");
  await restore.click();
  expect(await offer.getByRole("button", { name: "Восстанавливаем…" }).isDisabled()).toBe(true);
  expect(await offer.getByRole("button", { name: "Начать заново" }).isDisabled()).toBe(true);
  await newPage;
});

test("each damage and loss is told of until the user has read it, and leads to the backups", async () => {
  // With an empty result the window starts without any offer, and the news comes only through the
  // event.
  const page = await pages.open("/", { answers: { ...answers, "backups.checkRecovery": { data: {} } } });
  await page.getByRole("heading", { name: "Первое подключение" }).waitFor();
  const sales = { shortName: "sales", group: "Отдел продаж" };
  const damage = { place: "data", databases: [{ shortName: "dunmara", group: null }, sales] };
  // The time is given as local time, where month 2 is March. The text expected below, 14.03.2026,
  // 09:30, therefore fits in every time zone.
  const savedAt = new Date(2026, 2, 14, 9, 30).toISOString();
  const loss = { place: "lost", databases: [{ shortName: "store", group: "Склад" }], savedAt };
  // The newer copy, made after the loss, comes first, and the one of savedAt second. That is why
  // items[1] has to be the one restored.
  const items = [new Date(2026, 2, 15, 10).toISOString(), savedAt].map((date) => {
    const fileName = `qel_backup_${date}.db`;
    return { uri: `/backups/${fileName}`, fileName, date, sizeBytes: 4096 };
  });
  // The event itself carries nothing, so the answers have to be in place before it is emitted.
  const tell = (damages: unknown[]) =>
    page.evaluate(
      ([damages, items]) => {
        window.fakeDesktop.answers["backups.checkRecovery"] = { data: { damages } };
        window.fakeDesktop.answers["backups.list"] = { data: { dir: "/backups", items } };
        window.fakeDesktop.emit("onChatEvent", { kind: "data-damaged", payload: {} });
      },
      [damages, items],
    );
  await tell([damage]);
  const news = page.getByRole("dialog", { name: "Данные повреждены" });
  // The database without a group appears in the text as the common data of the app, the other one
  // under its group's name.
  await news.getByText("повреждены общие данные приложения и данные группы «Отдел продаж».").waitFor();
  // Typed on before it was seen.
  await page.keyboard.type("sales \n");
  await tell([damage, loss]);
  // The second half of the double click must not reach the dialog that follows, which would then
  // be gone before it was read.
  await news.getByRole("button", { name: "Не сейчас" }).dblclick();

  const other = page.getByRole("dialog", { name: "Данные не найдены" });
  await other.getByText("пропали данные группы «Склад»").waitFor();
  await other.getByText("из резервной копии от 14.03.2026, 09:30.").waitFor();
  await other.getByRole("button", { name: "Открыть резервные копии" }).dblclick();
  const backups = page.getByRole("dialog", { name: "Восстановление данных" });
  // Of the two copies only the one that has the lost data.
  await backups.getByRole("button", { name: "Восстановить" }).click();
  const question = page.getByRole("dialog", { name: "Восстановить из копии?" });
  const replaced =
    "Будут заменены только данные группы «Склад», включая то, что вы написали там после пропажи";
  await question.getByText(replaced).waitFor();
  await question.getByRole("button", { name: "Восстановить" }).click();
  await backups.getByText("Не удалось восстановить: Файл повреждён").waitFor();
  const calls = await page.evaluate(() => window.fakeDesktop.calls);
  // Only the lost database is named. Without that limit a restore for one group could reach the
  // data of the others.
  expect(calls).toContainEqual(
    expect.objectContaining({ name: "backups.restore", payload: { uri: items[1]?.uri, only: ["store"] } }),
  );
  await question.getByRole("button", { name: "Отмена" }).click();
  await page.keyboard.press("Escape");
  await page.mouse.click(5, 5);
  await backups.getByRole("button", { name: "Закрыть" }).last().click();
  expect(await page.getByRole("dialog").count()).toBe(0);
  // Whoever was writing goes on, however many dialogs have followed each other.
  await page.locator("input:focus").waitFor();
});

test("a window of its own never asks", async () => {
  const page = await pages.open("/#korvan-tab=%7B%22name%22%3A%22hub%22%7D", { answers });
  // The heading shows that the window has started. Before that, a missing call would prove
  // nothing.
  await page.getByRole("heading", { name: "Первое подключение" }).waitFor();
  expect(await page.evaluate(() => window.fakeDesktop.calls.map(({ name }) => name))).not.toContain(
    "backups.checkRecovery",
  );
});
