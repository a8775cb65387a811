import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { findAccessFaults } from "../startPages.ts";
import { startSignedIn } from "../startSignedIn.ts";

let running: Awaited<ReturnType<typeof startSignedIn>>;
let page: Page;
beforeAll(async () => {
  running = await startSignedIn();
  page = running.page;
  await page.evaluate(async () => {
    await window.desktop.domain("docs.list", { refresh: true });
    await window.desktop.domain("tags.list", { refresh: true });
  });
  await button("AI-помощник").click();
});
afterAll(() => running.stop());

const button = (name: string) => page.getByRole("button", { name, exact: true });
const dialog = (name: string) => page.getByRole("dialog", { name });
const question = () => page.getByPlaceholder("Спросите о документах");

test("documents become part of the question where the caret stands", async () => {
  await question().fill("Сравни вместе");
  for (let letters = "вместе".length; letters > 0; letters -= 1) await question().press("ArrowLeft");
  await button("Документы для анализа").click();
  const picker = dialog("Документы для анализа");
  await picker.getByRole("checkbox", { name: /^Прайс-лист/ }).check();
  expect(await findAccessFaults(page)).toEqual([]);
  await button("Вставить в сообщение").click();

  await expect.poll(() => question().inputValue()).toMatch(/^Сравни Прайс-лист.* \(документ \d+\)\. вместе$/);
  await page.keyboard.type(" — кратко");
  expect(await question().inputValue()).toContain("). — кратко вместе");

  await button("Документы для анализа").click();
  await picker.getByRole("checkbox", { name: /^Прайс-лист/ }).check();
  await button("Вставить в сообщение").click();
  await picker.getByText("Эти документы уже вставлены в сообщение.").waitFor();
  await picker.getByRole("button", { name: "Готово" }).click();
});

test("a question goes with its options, and comes back when no dialog can be created", async () => {
  await button("Вручную").click();
  await page.getByLabel("Режим", { exact: true }).selectOption("Только вектор");
  await page.getByPlaceholder("Поиск тегов…").fill("регл");
  await button("Регламенты").click();
  expect(await findAccessFaults(page)).toEqual([]);

  await question().fill("Что со скидками?");
  running.service.switches.push({ match: "POST /g/sales/api/v1/dialogs", status: 500, times: 1 });
  await question().press("Enter");
  await page.getByRole("alert").waitFor();
  expect(await question().inputValue()).toBe("Что со скидками?");

  await question().press("Enter");
  await expect
    .poll(() => running.group.jobs.at(-1)?.request)
    .toMatchObject({
      query: "Что со скидками?",
      analyze_doc_ids: [expect.any(Number)],
      tag_ids: [running.group.tags.find(({ name }) => name === "Регламенты")?.id],
    });

  // How to answer is kept for the next question; what this one was about is not.
  await button("Новый диалог").click();
  expect(await question().inputValue()).toBe("");
  await expect.poll(() => page.getByLabel("Режим", { exact: true }).inputValue()).toBe("vector");
  expect(await page.getByRole("button", { name: /^Убрать / }).count()).toBe(0);
});
