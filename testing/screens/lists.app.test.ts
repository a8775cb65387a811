/*
 * Checks how the lists of a group behave when the service fails, disappears, refuses a login or
 * changes behind the app's back. One service, one app and one page serve the whole file, so stored
 * lists and failure rules carry over between tests. Failures are steered by pushing rules into
 * service.switches, and the tests begin by emptying that array. Emptying it in place matters,
 * because the running service holds the same array.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { addArticle } from "../service/articles.ts";
import { addConference } from "../service/conferences.ts";
import { addDialog } from "../service/dialogs.ts";
import { addDocument } from "../service/documents.ts";
import type { Group } from "../service/Group.ts";
import { SAMPLE_PASSWORD } from "../service/sampleGroups.ts";
import { startService } from "../service/startService.ts";
import { addTag } from "../service/tags.ts";
import { signIn } from "../startSignedIn.ts";

// The group is new on this computer: nothing of it is stored until a test brings it.
let service: Awaited<ReturnType<typeof startService>>;
let app: Awaited<ReturnType<typeof signIn>>["app"];
let page: Page;
const LISTS = ["tags", "articles", "conferences", "documents", "dialogs"];
/**
 * Adds one rule per list, with a match such as «/tags?» that takes in the start of the query.
 * Rules pile up with every call, so callers empty the switches first.
 */
const failLists = () => {
  for (const list of LISTS) service.switches.push({ match: `/${list}?`, status: 502 });
};
// Without a window the browser takes itself for one without a mouse, and shows what else comes with the pointer.
const MOUSE = "--blink-settings=primaryHoverType=2,availableHoverTypes=2";
beforeAll(async () => {
  service = await startService();
  // The lists have to fail before the sign-in, or the app could store them while starting, and the
  // first test needs an app that has none.
  failLists();
  ({ app, page } = await signIn({ ...service, browserSwitch: `${service.browserSwitch} ${MOUSE}` }));
});
afterAll(async () => {
  await app.stop();
  await service.stop();
});

const NO_FILE = { filename: "a.txt", type: "text/plain", bytes: Buffer.from("") };
const button = (name: string) => page.getByRole("button", { name, exact: true });

// Both halves meet the same 502. At first nothing is stored, so the section must show an error
// instead of an empty list; after a successful retry the rows are stored, and the second failure
// has to show them with a note. The first half therefore needs a list that was never read before.
test.each(["Теги", "Статьи", "Видеоконференции", "Документы", "AI-помощник"])(
  "«%s» never takes a server that fails for an empty group",
  async (section) => {
    service.switches.length = 0;
    failLists();
    await page.reload();
    await button(section).click();
    await page.getByText("Сервер недоступен или ошибся").waitFor();
    service.switches.length = 0;
    await button("Попробовать ещё раз").click();
    await page.locator(".list-row").first().waitFor();

    failLists();
    await page.reload();
    await button(section).click();
    await page.getByText("Сервер ответил ошибкой — показаны сохранённые данные").waitFor();
    expect(await page.locator(".list-row").count()).toBeGreaterThan(0);
  },
);

test.each<[string, (group: Group, title: string) => unknown]>([
  ["Теги", (group, name) => addTag(group, { name })],
  ["Статьи", (group, title) => addArticle(group, { title })],
  ["Видеоконференции", (group, title) => addConference(group, { title, owner_id: 1 })],
  ["Документы", (group, title) => addDocument(group, { title }, NO_FILE, null)],
  ["AI-помощник", (group, title) => addDialog(group, { title, user_id: 1 })],
])("a search in «%s» finds what somebody has just made elsewhere", async (section, add) => {
  service.switches.length = 0;
  await page.reload();
  await button(section).click();
  await page.locator(".list-row").first().waitFor();
  const search = page.getByRole("searchbox");
  await search.fill("Ромашка");
  await page.getByRole("region").getByText("Ничего не найдено").waitFor();
  // The title is added straight into the service, without the app being told. It goes into every
  // group, so the active one is sure to have it.
  for (const group of service.groups.values()) add(group, "Счета Ромашки");
  // The word differs from the first search, so the earlier empty result cannot answer it. The
  // small first letter also shows that case does not matter.
  await search.fill("ромашки");
  await page.locator(".list-row").getByText("Счета Ромашки").waitFor();
});

test("a reload by hand asks a server that was not reached a moment ago", async () => {
  service.switches.length = 0;
  await page.reload();
  await button("Статьи").click();
  await page.locator(".list-row").first().waitFor();
  const lost = page.getByText("Нет связи с сервером — показаны сохранённые данные");
  await service.goAway();
  await page.keyboard.press("Control+R");
  await lost.waitFor();
  await service.comeBack();
  // This second reload follows closely on a failed one; the note goes only if the app asks the
  // service again in spite of that.
  await page.keyboard.press("Control+R");
  await lost.waitFor({ state: "detached" });
});

test("a list that wants a new sign-in is content with one that was made elsewhere", async () => {
  service.switches.length = 0;
  const sales = service.groups.get("sales");
  // Both steps are needed: without its session the app has to sign in again, and the stored
  // password no longer fits.
  sales?.passwords.set(1, "changed elsewhere");
  sales?.sessions.clear();
  await page.reload();
  await button("Статьи").click();
  const wish = page.getByRole("alert").getByText("Нажмите «Сменить вход»");
  await wish.waitFor();
  sales?.passwords.set(1, SAMPLE_PASSWORD);
  const account = {
    link: `${service.origin}/g/sales`,
    email: "anna@example.org",
    password: SAMPLE_PASSWORD,
  };
  // The sign-in goes through the desktop bridge and not through the list, which has to notice it
  // without a reload.
  await page.evaluate((request) => window.desktop.domain("connectGroup", request), account);
  await wish.waitFor({ state: "detached" });
});

test("the last error of a list takes the place of an older one, and goes when the list has been read again", async () => {
  service.switches.length = 0;
  // The refusal of DELETE stays in force, while the 500 for PATCH is used up by one request, so
  // the second change of access succeeds.
  service.switches.push(
    { match: "DELETE /g/sales/api/v1/dialogs", status: 403 },
    { match: "PATCH /g/sales/api/v1/dialogs", status: 500, times: 1 },
  );
  await page.reload();
  await button("AI-помощник").click();
  const line = page.getByRole("complementary", { name: "Диалоги" }).getByRole("alert");
  const row = page.locator(".dialogs-list .list-row").first();
  const removal = row.getByRole("button", { name: /^Удалить диалог/ });
  await row.locator(".row-main").focus();
  // Two tabs lead from the row to its removal button, Enter opens the question and Escape closes
  // it. The focus then has to be back on that button.
  for (const key of ["Tab", "Tab", "Enter", "Escape"]) await page.keyboard.press(key);
  await removal.and(page.locator(":focus")).waitFor();
  await removal.click();
  await page.getByRole("dialog").getByRole("button", { name: "Удалить" }).click();
  await line.getByText("Недостаточно прав").waitFor();

  const choose = async (access: string) => {
    await row.hover();
    await row.getByRole("button", { name: /^Доступ/ }).click();
    await page.getByRole("menuitemradio", { name: access }).click();
  };
  await choose("Только по приглашению");
  await line.getByText("Сервер недоступен").waitFor();
  // The same choice now gets through, the list is read again, and the error line disappears.
  await choose("Только по приглашению");
  await line.waitFor({ state: "detached" });
});
