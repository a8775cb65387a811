/*
 * Goes through the profile screen of a signed-in user and compares what it shows with what the
 * sample group holds. One app and one group serve all the tests, and each test starts with a
 * reload and a freshly opened profile. What a test changes in the group stays for those after it,
 * so the order counts: the change of login near the end isn't undone, and the last tests go on
 * from there.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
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

// Only the page starts anew before each test; the group's data stays as the test before left it.
beforeEach(openProfile);

async function openProfile() {
  await page.reload();
  await page.getByTitle("Мой профиль").click();
  await page.getByText("В системе с").waitFor();
}

const section = (name: string) => page.getByRole("region", { name });
const passwordForm = () => section("Сменить пароль");

test("a new e-mail keeps the user signed in", async () => {
  const account = section("Информация о пользователе");
  await account.getByRole("button", { name: "Изменить" }).click();
  await account.getByLabel("Имя").fill("Анна Петрова");
  await account.getByLabel("Email").fill("anna.petrova@example.org");
  await page.keyboard.press("Enter");
  await account.getByText("Сохранено").waitFor();

  // Without its sessions the group no longer knows the user, so the profile can come back only
  // through another sign-in, by now under the new e-mail.
  running.group.sessions.clear();
  await openProfile();
  await account.getByText("anna.petrova@example.org").waitFor();
});

test("a new password is checked before it is sent", async () => {
  await passwordForm().getByRole("button").click();
  const type = async (label: string, text: string) => {
    await page.getByLabel(label, { exact: true }).fill(text);
    await page.keyboard.press("Enter");
  };
  // Each of the next three entries ends with Enter and so tries to send the form: first without
  // the current password, then with a new one of 7 characters, then with 8 but no confirmation.
  // The log must be as long afterwards as it is here, or one of them got through.
  const before = running.service.log.length;
  await type("Новый пароль", "1234567");
  await passwordForm().getByText("Введите текущий пароль").waitFor();
  await type("Текущий пароль", "wrong");
  await passwordForm().getByText("Пароль должен быть не короче 8 символов").waitFor();
  await type("Новый пароль", "12345678");
  await passwordForm().getByText("Новые пароли не совпадают").waitFor();
  expect(running.service.log).toHaveLength(before);

  // Now everything the form can check by itself is right, and only the service can tell that the
  // current password is "wrong".
  await type("Подтвердите новый пароль", "12345678");
  await passwordForm().getByText("Текущий пароль неверен").waitFor();
  await type("Текущий пароль", SAMPLE_PASSWORD);
  await passwordForm().getByText("Пароль успешно изменён!").waitFor();
  expect(running.group.passwords.get(1)).toBe("12345678");
  // The group is shared, and a later test signs in with the sample password, so the first user
  // gets it back.
  running.group.passwords.set(1, SAMPLE_PASSWORD);
});

test("a new key is shown once", async () => {
  // The keys are switched off in the group itself, behind the screen's back, so the profile has to
  // be opened again before it can say that none is active.
  running.group.apiKeys = running.group.apiKeys.map((key) => ({ ...key, is_active: false }));
  await openProfile();
  const keys = section("API ключи");
  await keys.getByText("Нет активного ключа").waitFor();
  await keys.getByRole("button", { name: "Сгенерировать API ключ" }).click();
  await keys.getByText("Активный ключ").waitFor();
  await keys.getByText(/^kv_\w{32}$/).waitFor();
  await openProfile();
  expect(await keys.getByText(/kv_/).count()).toBe(0);
});

test("a deleted fact is gone", async () => {
  const facts = section("Мои сведения");
  await facts.getByText("Записей: 3").waitFor();
  await facts.getByRole("button", { name: "Удалить" }).first().click();
  // The fact and the question about it both have a button of this name, so the second one is
  // looked for inside the dialog.
  await page.getByRole("dialog").getByRole("button", { name: "Удалить" }).click();
  await facts.getByText("Записей: 2").waitFor();
  expect(running.group.facts).toHaveLength(2);
});

test("another login shows another account", async () => {
  await page.getByRole("button", { name: "Сменить вход" }).click();
  await page.getByRole("dialog").getByLabel("Email").fill("d.sokolov@example.org");
  await page.getByRole("dialog").getByLabel("Пароль", { exact: true }).fill(SAMPLE_PASSWORD);
  await page.keyboard.press("Enter");
  // Nothing of the user before stays on view.
  await page.getByTitle("Мой профиль").click();
  await section("Информация о пользователе").getByText("Дмитрий Соколов").waitFor();
  await section("Мои сведения").getByText("Пока нет сохранённых сведений").waitFor();
});

test.each(["light", "dark"])("nobody is kept out of the %s profile", async (theme) => {
  // Set on the root element directly and not through the settings, so the next reload takes it
  // away again.
  await page.evaluate((name) => document.documentElement.setAttribute("data-theme", name), theme);
  // The password form and the new key are brought onto the screen first, so that the check covers
  // them as well.
  await passwordForm().getByRole("button").click();
  await page.getByRole("button", { name: "Сгенерировать API ключ" }).click();
  await page.getByText("Ваш API ключ сгенерирован.").waitFor();
  expect(await findAccessFaults(page)).toEqual([]);
});
