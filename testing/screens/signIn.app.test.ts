/*
 * Takes a newly started application through its first connection and what may follow: a sign-in,
 * another login, forgetting the group, registering and founding a group. Every test gets a service
 * and an application of its own, so nothing carries over between them, while the steps within a
 * test build on each other. The test also reaches into the service directly, to make it refuse a
 * request, to change how a group admits people and to count the requests it has received.
 */
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { startApp } from "../driver/startApp.ts";
import { SAMPLE_PASSWORD } from "../service/sampleGroups.ts";
import { startService } from "../service/startService.ts";

/**
 * With a regular expression Playwright ignores exact, so a pattern may match just a part of the
 * name.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });
const field = (page: Page, label: string) => page.getByLabel(label, { exact: true });

/**
 * Each stop is registered as soon as its part runs, so a failed start leaves nothing behind. The
 * hooks run in reverse order: the application goes before the service it talks to.
 */
async function startFresh() {
  const service = await startService();
  onTestFinished(() => service.stop());
  const app = await startApp({ env: { NODE_EXTRA_CA_CERTS: service.caFile } });
  onTestFinished(() => app.stop());
  await app.mainPage.getByRole("heading", { name: "Первое подключение" }).waitFor();
  return { page: app.mainPage, service };
}

/**
 * Fits only the first arrival at the hub; where the offer does not come, the click would time out.
 */
async function waitForHub(page: Page) {
  await page.getByRole("heading", { name: "Ваши группы" }).waitFor();
  // The offer to pin the application comes with the first hub.
  await button(page, "Не сейчас").click();
}

test("a group is connected, gets a new login and is forgotten", async () => {
  const { page, service } = await startFresh();
  const alert = page.getByRole("alert");
  await page.keyboard.press("Enter");
  await alert.filter({ hasText: "Укажите имя группы (например, dunmara)" }).waitFor();
  // What an administrator has sent to whoever has no password.
  await field(page, "Ссылка группы или имя").fill(`${service.origin}/g/sales/login/9f27`);
  await page.getByText("Это ссылка для входа, она открывается в браузере.").waitFor();
  // The name is misspelt, so that the refusal is about the group. With the right name and the same
  // wrong password the next one is about the login.
  await field(page, "Ссылка группы или имя").fill(`${service.origin}/g/sails`);
  await field(page, "Email").fill("anna@example.org");
  await field(page, "Пароль").fill("forgotten");
  await page.keyboard.press("Enter");
  await alert.filter({ hasText: "Такой группы на сервере нет" }).waitFor();
  await field(page, "Ссылка группы или имя").fill(`${service.origin}/g/sales`);
  await page.keyboard.press("Enter");
  await alert.filter({ hasText: "Неверный email или пароль" }).waitFor();
  // A refusal must leave the link as it was typed, so that only the password has to be entered
  // again.
  expect(await field(page, "Ссылка группы или имя").inputValue()).toBe(`${service.origin}/g/sales`);
  await field(page, "Пароль").fill(SAMPLE_PASSWORD);
  await page.keyboard.press("Enter");
  await waitForHub(page);

  const question = page.getByPlaceholder("Спросите о документах");
  await button(page, "AI-помощник").click();
  // Left unsent on purpose: after the change of login the same field has to be empty.
  await question.fill("Половина вопроса");
  await button(page, "Вкладка: Главная").click();
  // The service turns the tag down with 503. The save must succeed all the same, since evaluate
  // would throw on a rejected call. So the change has not reached the service when the login is
  // replaced, and "Забыть" has to be pressed before the new login takes over.
  service.switches.push({ match: "POST /g/sales/api/tags", status: 503 });
  await page.evaluate(() => window.desktop.domain("tags.save", { name: "Скидки" }));

  await button(page, "Сменить вход").click();
  await field(page, "Email").fill("d.sokolov@example.org");
  await field(page, "Пароль").fill(SAMPLE_PASSWORD);
  await page.keyboard.press("Enter");
  await page.getByText("вместо anna@example.org").waitFor();
  await button(page, "Забыть").click();
  // One pattern ties the group, its active mark and the new login together.
  await button(page, /Отдел продаж ● активная sales · d\.sokolov@example\.org/).waitFor();
  await page.getByTitle("Мой профиль").filter({ hasText: "Дмитрий Соколов" }).waitFor();
  await button(page, "AI-помощник").click();
  expect(await question.inputValue()).toBe("");
  await button(page, "Вкладка: Главная").click();

  await button(page, "Забыть группу").click();
  await button(page, "Забыть").click();
  await page.getByRole("heading", { name: "Первое подключение" }).waitFor();
});

test("someone without a login registers in a group, someone without a group founds one", async () => {
  const { page, service } = await startFresh();
  // Has to be set before the registration is sent: the group now takes only people with this code,
  // and the form learns that from the reply.
  Object.assign(service.groups.get("sales") ?? {}, { registration: "invite", inviteCode: "prodazhi-2026" });
  await field(page, "Ссылка группы или имя").fill(`${service.origin}/g/sales`);
  await button(page, /Зарегистрироваться в ней/).click();
  // Typed without choosing a field, so the form must have put the focus on the name. The value is
  // checked after going to the sign-in and back.
  await page.keyboard.type("Вера Новая");
  await field(page, "Email").fill("vera@example.org");
  await field(page, "Пароль").fill("a long password");
  await button(page, "Уже есть логин? Войти").click();
  expect(await field(page, "Ваше имя").count()).toBe(0);
  await button(page, /Зарегистрироваться в ней/).dblclick();
  expect(await field(page, "Ваше имя").inputValue()).toBe("Вера Новая");
  expect(await field(page, "Код приглашения").count()).toBe(0);
  // Sent without a code, as nothing has asked for one yet. The reply brings up the field that the
  // next line waits for and fills.
  await button(page, "Зарегистрироваться и войти").click();
  await field(page, "Код приглашения").fill("prodazhi-2025");
  // The button lies where the double click on the way to the form was.
  expect(service.log.filter(({ path }) => path.endsWith("/auth/register"))).toHaveLength(1);
  await page.keyboard.press("Enter");
  await page.getByRole("alert").filter({ hasText: "Код приглашения не подошёл" }).waitFor();
  // Typing a character and erasing it leaves the same link, yet the question for the code must go,
  // since it belonged to the answer for the former text. The next Enter goes without a code and is
  // asked for one again.
  await field(page, "Ссылка группы или имя").press("End");
  await page.keyboard.type("2");
  await page.keyboard.press("Backspace");
  expect(await field(page, "Код приглашения").count()).toBe(0);
  await page.keyboard.press("Enter");
  await field(page, "Код приглашения").fill("prodazhi-2026");
  await page.keyboard.press("Enter");
  await waitForHub(page);
  await page.getByTitle("Мой профиль").filter({ hasText: "Вера Новая" }).waitFor();

  await button(page, "Создать новую группу").click();
  // Two characters are below the minimum of three. The refusal must keep the other fields, so
  // correcting the short name is enough.
  await field(page, "Короткое имя группы").fill("ab");
  await field(page, "Отображаемое имя").fill("Мастерская");
  await field(page, "Сервер").fill(service.origin);
  await field(page, "Email").fill("vera@example.org");
  await field(page, "Пароль").fill("secret");
  await page.keyboard.press("Enter");
  await page.getByRole("alert").filter({ hasText: "Короткое имя: 3-50 латинских букв и цифр" }).waitFor();
  expect(await field(page, "Отображаемое имя").inputValue()).toBe("Мастерская");
  await field(page, "Короткое имя группы").fill("workshop");
  await page.keyboard.press("Enter");
  await button(page, /Мастерская ● активная/).waitFor();
  // The group joined before stays in the list beside the new, active one.
  await button(page, /Отдел продаж/).waitFor();
});
