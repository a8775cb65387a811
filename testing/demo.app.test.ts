/*
 * Goes through the demo in one window, as a visitor would: uploads a text file, waits until it is
 * processed, asks about it, reads the notice, and then asks about the documents that were there
 * before. The steps build on each other, since the question needs the processed file and the one
 * unread notice comes from it. The service and its processing run beside the application and are
 * stopped by the hooks.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { demoVariables, prepareProfile } from "../scripts/demo.ts";
import { chooseFiles } from "./chooseFiles.ts";
import { startApp } from "./driver/startApp.ts";
import { officeGroup } from "./service/officeGroup.ts";
import { startProcessing } from "./service/startProcessing.ts";
import { startService } from "./service/startService.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

const QUESTION = "Какой срок поставки по договору с «Фанерным причалом»?";

test("whoever opens the demo asks about its documents and about a file of his own, once that was read", async () => {
  const service = await startService();
  onTestFinished(() => service.stop());
  service.groups.set("verbokray", officeGroup());
  onTestFinished(startProcessing(service));
  const homeFolder = temporaryFolder();
  // The profile has to be in the home folder before the start, because the application is expected
  // to open with the group already connected.
  prepareProfile(join(homeFolder, ".config"), service.origin);

  await using app = await startApp({ homeFolder, env: demoVariables(service) });
  const page = app.mainPage;
  // `exact` keeps "Загрузить" from also matching "Загрузить файлы". It has no effect on a regular
  // expression, which sets its own bounds.
  const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true }).first();
  await expect.poll(() => page.title()).toBe("Korvan — Мастерская «Вербокрай» — Главная");
  await page.getByText("verbokray · anna@example.org").waitFor();

  await button("Документы").click();
  const path = join(homeFolder, "Парковка.txt");
  // The list is searched for the first line of the text, not for the name of the file.
  writeFileSync(path, "Парковка у мастерской\n\nКлюч от шлагбаума лежит у вахтёра.");
  await chooseFiles(page, [path], () => button("Загрузить файлы").click());
  await button("Загрузить").click();
  const row = page.locator(".documents .list-row", { hasText: "Парковка у мастерской" });
  // This mark shows that the file was processed; a question asked earlier could not be answered
  // from it.
  await row.getByText("в графе").waitFor();
  await row.getByText("Парковка у мастерской").click();
  await button("Спросить о документе").click();
  const question = page.getByRole("textbox", { name: "Вопрос…" });
  // The application fills in a reference that ends like "(документ 12). ". Typing has to wait for
  // it and go on behind it, so the text is typed key by key: `fill` would replace the reference.
  await expect.poll(() => question.inputValue()).toMatch(/\(документ \d+\)\. $/);
  await question.press("End");
  await question.pressSequentially("Где ключ?");
  await button("Отправить").click();
  await page.getByRole("main").getByText("Ключ от шлагбаума лежит у вахтёра").waitFor();

  await button("На главную").click();
  // The name must end in 1: the uploaded file gives one notice, and the documents of the group
  // give none.
  await button(/непрочитанных: 1$/).click();
  await page.getByRole("dialog").getByText("Документ обработан").waitFor();
  await page.keyboard.press("Escape");

  await button("AI-помощник").click();
  await page.getByRole("textbox", { name: /^Спросите о документах/ }).fill(QUESTION);
  await button("Отправить").click();
  await button("Трассировка").waitFor();
  await button("Фрагменты диалога").click();
  await page.getByText("Срок поставки партии — 7 рабочих дней").waitFor();
});
