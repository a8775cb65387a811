/*
 * Plays a user who uploads, merges and rearranges documents in the running application, then
 * compares what the screen says with what the service holds. One application and one page, started
 * before the first test, serve all the tests here, and nothing empties the group between them, so
 * a check on titles looks for its own documents among the others. Before a test the page is
 * reloaded and the documents are opened, which clears away dialogs left behind. Files go in
 * through the page's own file chooser, while some documents are put straight into the group and
 * need another reload to be seen.
 */
import { copyFileSync, readFileSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { chooseFiles } from "../chooseFiles.ts";
import { drawPage } from "../drawPage.ts";
import { makePdf } from "../makePdf.ts";
import { addDocument } from "../service/documents.ts";
import { findAccessFaults } from "../startPages.ts";
import { startSignedIn } from "../startSignedIn.ts";
import { temporaryFolder } from "../temporaryFolder.ts";

/**
 * The path starts at this file's folder, so it holds whatever directory the tests are started
 * from.
 */
const office = (name: string) => join(import.meta.dirname, "../service/office/documents", name);
const SCAN = office("Накладная № 1187, скан.pdf");
const CONTRACT = office("Договор № 14-М с библиотекой.pdf");
const PRICES = office("Прайс-лист с 4 января 2027.xlsx");

/**
 * Filled by beforeAll, so the helpers below may read these only when a hook or a test calls them,
 * not while the file is loading.
 */
let running: Awaited<ReturnType<typeof startSignedIn>>;
let page: Page;
beforeAll(async () => {
  running = await startSignedIn();
  page = running.page;
});
afterAll(() => running.stop());

beforeEach(openDocuments);

/**
 * Besides running before the tests, this is called inside them: after a document was added behind
 * the page's back, and to leave an unanswered question while keeping the draft.
 */
async function openDocuments() {
  await page.reload();
  await button("Документы").click();
}

/**
 * Without exact, a string would also match as part of a longer name, such as «Удалить» in «Удалить
 * черновик». It has no effect on a regular expression, which is why those carry their own ^.
 */
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
/**
 * The click is handed over as a function, so that chooseFiles can be ready for the chooser before
 * it opens.
 */
const choose = (files: string[], opener: string) => chooseFiles(page, files, () => button(opener).click());
/**
 * Reads the service's own data in the test process, so it shows what has arrived and not what the
 * page claims.
 */
const titles = () => running.group.documents.map(({ title }) => title);

async function takePhoto() {
  // The name counts: the merging test recognises the sheet by «Фото.png» in its caption.
  const photo = join(temporaryFolder(), "Фото.png");
  await drawPage(["Фотография страницы"], { dpi: 50 }).png().toFile(photo);
  return photo;
}

// Three files take two ways: the scan waits for its recognised title, while the copy and the note
// get theirs by hand.
test("a scan is called what stands on it, another file what the user writes, and both arrive", async () => {
  const note = join(temporaryFolder(), "Заметка.txt");
  writeFileSync(note, "Позвонить на склад");
  // The same scan under a second name makes two files to recognise, hence the 2 below; the text
  // note is not counted.
  const copy = join(temporaryFolder(), "Копия.pdf");
  copyFileSync(SCAN, copy);
  await choose([SCAN, copy, note], "Загрузить файлы");
  await button(/^Распознать и озаглавить/).click();
  // Whoever sends them now sends the names of the files.
  await expect.poll(() => page.getByText("· распознаём…").count()).toBe(2);
  const noteTitle = page.getByLabel("Заметка.txt");
  // The sentence has 54 characters, so three of them make 162, more than the field can show, and
  // it would stay scrolled to its end if nothing brought it back.
  await noteTitle.fill("Позвонить на склад и спросить, когда привезут фанеру, ".repeat(3));
  await page.getByLabel("Копия.pdf").fill("Копия накладной");
  await page.keyboard.press("Enter");
  // One reads how it begins before one writes another.
  expect(await noteTitle.evaluate(({ scrollLeft }) => scrollLeft)).toBe(0);
  // Typed without clicking anywhere. The title arrives as just «Склад, звонок», so Enter must have
  // led from the copy to the note and selected the long text there for replacing.
  await page.keyboard.type("Склад, звонок");
  expect(await findAccessFaults(page)).toEqual([]);
  const scanTitle = () => page.getByLabel(/скан\.pdf/).inputValue();
  // The field is read again until recognition has put its title there. The limit lies below that
  // of the test, so a failure names this step.
  await expect.poll(scanTitle, { timeout: 60_000 }).toMatch(/^товарная накладная/i);
  // The same key that led to the next field before now sends, since the note is the last of the
  // three.
  await page.keyboard.press("Enter");
  // There it moves no row, neither when it comes nor when it goes.
  await page.locator(".rows-head").getByText("Загружено: 3 документов.").waitFor();
  // Neither the order nor the documents already in the group matter to this check.
  expect(titles()).toEqual(expect.arrayContaining(["Склад, звонок", expect.stringMatching(/^товарная/i)]));
}, 120_000);

test("a file that is refused while its screen is loaded anew stays, and says why", async () => {
  const isUpload = "POST /g/sales/api/documents";
  const body = '{"detail":"Файл заражён"}';
  // The refusal is held back for a second, so that the reload falls between the request and its
  // answer.
  running.service.switches.push({ match: isUpload, times: 1, delayMs: 1000, status: 400, body });
  const scan = join(temporaryFolder(), "Накладная за март.pdf");
  copyFileSync(SCAN, scan);
  await choose([scan], "Загрузить файлы");
  await button(/^Загрузить быстро/).click();
  // Reloading before the upload is under way would test nothing, so the button has to show it
  // first.
  await button("Загрузка…").waitFor();
  await page.keyboard.press("F5");
  // Half of the word is typed before the refusal appears and half after it, to see whether the
  // dialog takes the keys away.
  await page.getByPlaceholder("Поиск документов…").fill("doc");
  await page.getByRole("dialog").getByText("Файл заражён").waitFor();
  // Whoever was writing goes on without looking.
  await page.keyboard.type("ument");
  // Had the dialog taken the cursor, "ument" would stand in this title.
  expect(await page.getByLabel(/март\.pdf/).inputValue()).toBe("Накладная № 1187, скан");
}, 60_000);

test("pages of several files are put in order, kept as a draft, and sent as one document", async () => {
  const sheets = () => page.locator(".page-sheet-caption").allInnerTexts();
  // The price list is a spreadsheet and gives no pages: the contract and the photo make the two
  // sheets, and one file is reported as left out.
  await choose([CONTRACT, await takePhoto(), PRICES], "Загрузить файлы");
  await button("→ Объединить все файлы в один документ").click();
  await expect.poll(() => page.locator(".page-sheet img").count()).toBe(2);
  // With two sheets one move swaps them: contract, photo becomes photo, contract, the order
  // expected when the draft is taken up again.
  await button("Сдвинуть вперёд").first().press("Enter");
  await button("Повернуть").first().click();
  await button("Из текста").click();
  // The line break shows up as a space wherever the title is displayed later.
  await page.getByPlaceholder("Название документа").fill("Мебель\nдля библиотеки");
  await button("Переименовать").click();
  // A place that isn't drawn gives NaN, which is neither less than a number nor equal to 0, so
  // both checks using it fail instead of passing by accident.
  const heightOf = async (place: Locator) => (await place.boundingBox())?.y ?? Number.NaN;
  expect(await heightOf(page.getByText("Не вошло в документ: 1"))).toBeLessThan(
    await heightOf(page.locator(".page-sheet").first()),
  );
  // In half of a screen the two buttons stay side by side.
  await page.setViewportSize({ width: 683, height: 768 });
  const apart = async () =>
    (await heightOf(button("Загрузить (2 стр.)"))) - (await heightOf(button("Отмена")));
  await expect.poll(apart).toBe(0);
  // The size belongs to the page that all tests share and would outlast a reload.
  await page.setViewportSize({ width: 1280, height: 800 });

  await button("Страница 2").click();
  await page.getByText("Стр. 2 из 2").waitFor();
  expect(await findAccessFaults(page)).toEqual([]);
  // From the second of two pages the arrow goes round to the first. After Escape the focus is on
  // the sheet seen last, not on the one that was opened.
  await page.keyboard.press("ArrowRight");
  await page.getByAltText("Страница 1").waitFor();
  await page.keyboard.press("Escape");
  await expect.poll(() => button("Страница 1").evaluate((sheet) => sheet.matches(":focus"))).toBe(true);

  await button("Отмена").click();
  await page
    .getByRole("dialog", { name: "Закрыть объединение?" })
    .getByText("Закрыть", { exact: true })
    .click();
  await page.getByText("Незаконченное объединение: 2 стр., «Мебель для библиотеки».").waitFor();
  // It lies where files are chosen when there is no draft, so it is pressed by mistake.
  await button("Удалить черновик").click();
  await page.getByText("«Мебель для библиотеки» (2 стр.) пропадёт навсегда").waitFor();
  // Enter must not delete here: the next merge still warns that this same draft would be lost.
  await page.keyboard.press("Enter");
  await choose([CONTRACT], "Загрузить файлы");
  await button("→ Объединить все файлы в один документ").click();
  await page.getByText("«Мебель для библиотеки» (2 стр.) пропадёт").waitFor();
  // Leaves by a reload without answering the warning, so the draft has to survive that as well
  // before it is continued.
  await openDocuments();
  await button("Продолжить").click();
  // The turn made before closing came back with the draft, and the next check shows that the order
  // did too.
  await page.getByText("90°").waitFor();
  expect(await sheets()).toEqual([expect.stringContaining("Фото.png"), expect.stringContaining("14-М")]);
  await button("Загрузить (2 стр.)").click();
  await page.getByText(/^Загружен документ «Мебель для библиотеки · /).waitFor();
  expect(titles()).toContainEqual(expect.stringMatching(/^Мебель для библиотеки · /));
  expect(await page.getByText("Незаконченное объединение").count()).toBe(0);
}, 120_000);

test("a page that can't be drawn is given up or says why, and half a photo keeps the document back", async () => {
  // A page that takes forever, a file too large, a good contract and half a photo become pages 1
  // to 4 in this order.
  const endless = join(import.meta.dirname, "../fixtures/pdf/endlessShading.pdf");
  const large = join(temporaryFolder(), "Архив.pdf");
  writeFileSync(large, makePdf([[{ text: "Archive", y: 700 }]]));
  const half = join(temporaryFolder(), "Половина.jpg");
  const photo = readFileSync(office("Акт о недостатках, фото.jpg"));
  // The beginning stays, so it still looks like a JPEG, but the picture breaks off in the middle.
  writeFileSync(half, photo.subarray(0, photo.length / 2));
  await choose([endless, large, CONTRACT, half], "Загрузить файлы");
  await button(/^Распознать и озаглавить/).click();
  // Despite its name the call lengthens the small file, to 104,857,601 bytes, one more than 100
  // MB. It comes after the choosing, so the file was small when it was taken in.
  truncateSync(large, 100 * 1024 ** 2 + 1);
  await button("→ Объединить все файлы в один документ").click();
  await page.locator(".page-sheet", { hasText: "14-М" }).locator("img").waitFor({ timeout: 40_000 });
  expect(await page.locator(".page-sheet img").count()).toBe(1);
  await button("Страница 2").getByText("файл слишком большой для просмотра (более 100 МБ)").click();
  await page.getByText("Не удалось показать страницу").waitFor();
  await page.keyboard.press("Escape");

  await button("Страница 4").getByText("фото повреждено").waitFor();
  await button("Загрузить (4 стр.)").click();
  // However far the pages reach, the reason stands where one has just clicked.
  await page.locator(".modal-actions").getByText("Фото на странице 4 повреждено").waitFor();
  // Only the photo has to go. The pages that could not be shown still count, so 4 becomes 3.
  await button("Убрать").last().click();
  await button("Загрузить (3 стр.)").waitFor();
}, 90_000);

test("a PDF loses a page and gets a photo, but one page always stays", async () => {
  const bytes = makePdf(["One", "Two"].map((text) => [{ text, y: 700 }]));
  const file = { filename: "Акт.pdf", type: "application/pdf", bytes };
  // This array is held from before the rebuilding, so the length checked below relies on the
  // service adding to it in place.
  const { versions } = addDocument(running.group, { title: "Акт о переезде" }, file, null);
  await openDocuments();
  await page.getByText("Акт о переезде").click();
  await button("Изменить").click();
  await page.getByLabel("Описание").fill("Подписан обеими сторонами");
  await button("Переставить или удалить страницы…").click();
  const wizard = page.getByRole("dialog", { name: "Страницы документа" });
  // As long as nothing is changed, nothing is asked.
  await wizard.getByText("Отмена").click();
  await button("Изменить").click();
  await button("Переставить или удалить страницы…").click();
  await button("Убрать").first().click();
  await wizard.getByLabel("Закрыть").click();
  await page.getByText("Изменения страниц пропадут").waitFor();
  await page.keyboard.press("Enter");
  // The locator must match a single button, so one page is left after the first removal. Enter on
  // it removes nothing: with the photo there are 1 + 1 = 2 pages, as the next button says.
  await button("Убрать").press("Enter");
  await choose([await takePhoto()], "Добавить фото или PDF");
  await button("Собрать заново (2 стр.)").click();
  await page.getByText("станет 2 (было 2)").waitFor();
  await button("Собрать заново").click();
  await page.getByText("Страниц стало 2.").first().waitFor();
  expect(versions).toHaveLength(2);

  // The form would have covered the document, with the text of its old file.
  expect(await page.getByRole("dialog").count()).toBe(0);
  await button("Изменить").click();
  await page.getByText("Здесь то, что вы не успели сохранить").waitFor();
  // The description was typed before the pages were rebuilt and never saved, yet it is offered
  // again.
  expect(await page.getByLabel("Описание").inputValue()).toBe("Подписан обеими сторонами");
}, 120_000);

test("a hand that rests takes out one page after another, wherever the desk is scrolled to", async () => {
  const bytes = makePdf(Array.from({ length: 29 }, () => [{ text: "Page", y: 700 }]));
  const file = { filename: "Опись.pdf", type: "application/pdf", bytes };
  addDocument(running.group, { title: "Опись архива" }, file, null);
  await openDocuments();
  await page.getByText("Опись архива").click();
  await button("Изменить").click();
  await button("Переставить или удалить страницы…").click();

  // By key nothing can slide under the hand, and no empty place stays at the end of the desk.
  for (let press = 0; press < 6; press++) await button("Убрать").last().press("Enter");
  // 29 pages less the 6 presses.
  await button("Собрать заново (23 стр.)").waitFor();
  const bottomOf = (element: Locator) => element.evaluate((it) => it.getBoundingClientRect().bottom);
  const end = await bottomOf(page.locator(".pages-desk"));
  expect(end - (await bottomOf(button("Добавить фото или PDF")))).toBeLessThan(50);

  // Measures the bin once and then clicks the same spot count times, so a click counts only if the
  // next sheet has slid under the pointer. The index is that of the bin before the first click.
  const takeOut = async (index: number, count: number, { scrolledTo }: { scrolledTo: "start" | "end" }) => {
    await page.mouse.move(0, 0);
    const bin = button("Убрать").nth(index);
    await bin.evaluate((element, block) => element.scrollIntoView({ block }), scrolledTo);
    // The box is measured after scrolling, since mouse positions count from the corner of the
    // window.
    const { x = 0, y = 0 } = (await bin.boundingBox()) ?? {};
    for (let press = 0; press < count; press++) {
      await page.mouse.click(x + 10, y + 10);
      // So quickly, the next would be the second half of a double click.
      await page.keyboard.press("Shift");
    }
  };
  // Of 23 sheets, index 16 is the 17th. Six clicks there use up the sheets from that place on but
  // one group of 17 remains, so the last click falls near the end of the desk.
  await takeOut(16, 6, { scrolledTo: "start" });
  await button("Собрать заново (17 стр.)").waitFor();
  // Of these sheets only the commands are in sight.
  await takeOut(6, 3, { scrolledTo: "start" });
  await button("Собрать заново (14 стр.)").waitFor();
  // Twelve clicks on the second sheet leave 14 - 12 = 2.
  await takeOut(1, 12, { scrolledTo: "end" });
  await button("Собрать заново (2 стр.)").waitFor();
}, 60_000);
