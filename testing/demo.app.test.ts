import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { prepareProfile } from "../scripts/demo.ts";
import { startApp } from "./driver/startApp.ts";
import { officeGroup } from "./service/officeGroup.ts";
import { startService } from "./service/startService.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

const QUESTION = "Какой срок поставки по договору с «Фанерным причалом»?";

test("the demo opens with its group, whose assistant answers from the documents", async () => {
  const service = await startService();
  onTestFinished(() => service.stop());
  service.groups.set("verbokray", officeGroup());
  const homeFolder = temporaryFolder();
  prepareProfile(join(homeFolder, ".config"), service.origin);

  await using app = await startApp({ homeFolder, env: { NODE_EXTRA_CA_CERTS: service.caFile } });
  await expect.poll(() => app.mainPage.title()).toBe("Korvan — Мастерская «Вербокрай» — Главная");
  await app.mainPage.getByText("verbokray · anna@example.org").waitFor();

  const button = (name: string) => app.mainPage.getByRole("button", { name, exact: true }).first();
  await button("Не сейчас").click();
  await button("AI-помощник").click();
  await app.mainPage.getByRole("textbox", { name: /^Спросите о документах/ }).fill(QUESTION);
  await button("Отправить").click();
  await button("Трассировка").waitFor();
  await button("Фрагменты диалога").click();
  await app.mainPage.getByText("Срок поставки партии — 7 рабочих дней").waitFor();
});
