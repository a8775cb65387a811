/*
 * Signs in, moves one tab into a window of its own and then changes the main window under it,
 * first its theme and then its group. The popped-out window has to follow the theme but keep its
 * group, also after a reload. Once it is closed, its tab must be back among those of the group it
 * came from, so the test ends by going back there.
 */
import { expect, onTestFinished, test } from "vitest";
import { SAMPLE_PASSWORD } from "../service/sampleGroups.ts";
import { startSignedIn } from "../startSignedIn.ts";

test("a window of its own stays with its group, where its tab waits once it is closed", async () => {
  const { page, service, stop } = await startSignedIn();
  onTestFinished(stop);
  await page.getByRole("button", { name: "Пользователи", exact: true }).click();
  await page.getByRole("button", { name: "Вкладка: Пользователи" }).click({ button: "right" });
  // The wait starts before the click that opens the window, because a page that opens while nobody
  // listens would be missed.
  const opening = page.context().waitForEvent("page");
  await page.getByRole("menuitem", { name: "Открыть в отдельном окне" }).click();
  const popout = await opening;
  await popout.getByText("Дмитрий Соколов").waitFor();

  await page.getByRole("button", { name: "Настройки" }).click();
  await page.getByRole("radio", { name: /Тёмная/ }).check({ force: true });
  await expect.poll(() => popout.locator("html").getAttribute("data-theme")).toBe("dark");
  await page.keyboard.press("Escape");

  const other = {
    link: `${service.origin}/g/logistika`,
    email: "anna@example.org",
    password: SAMPLE_PASSWORD,
  };
  await page.evaluate((request) => window.desktop.domain("connectGroup", request), other);
  await expect.poll(() => page.title()).toBe("Korvan — Логистика — Главная");
  // The reload makes the window find its group again while the main one is already in the other
  // group.
  await popout.reload();
  await popout.getByText("Дмитрий Соколов").waitFor();
  expect(await popout.title()).toBe("Korvan — Отдел продаж — Пользователи");

  // With runBeforeUnload the call doesn't wait until the page has closed, hence the poll after it.
  await popout.close({ runBeforeUnload: true });
  await expect.poll(() => page.context().pages()).not.toContain(popout);
  await page.getByRole("button", { name: "logistika", exact: true }).click();
  await page.getByRole("menuitem", { name: "sales" }).click();
  await page.getByRole("button", { name: "Вкладка: Пользователи" }).click();
  await page.getByText("Дмитрий Соколов").waitFor();
});
