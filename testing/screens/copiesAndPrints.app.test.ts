/*
 * Checks what leaves a dialog of the assistant: the text and HTML that reach the clipboard, and
 * the sheets that come out of the printer. Each test writes its messages straight into the sample
 * service and opens the dialog on the page. Copies are then read back through a real paste, and
 * prints through a PDF whose text is extracted line by line.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { extractPdfTextPagesByPhysical } from "../../src/domain/services/textLayer/pdfTextLayer.ts";
import { addDialog, addMessage } from "../service/dialogs.ts";
import { startSignedIn } from "../startSignedIn.ts";

let running: Awaited<ReturnType<typeof startSignedIn>>;
let page: Page;

beforeAll(async () => {
  running = await startSignedIn();
  page = running.page;
});
afterAll(() => running.stop());

/**
 * Adds the messages in turn, the user's at even places and the assistant's at odd ones, then opens
 * the dialog by the beginning of its title. The text "Конец." must appear in exactly one message,
 * as the wait for it shows that the dialog is drawn.
 */
async function openDialog(title: string, messages: string[]) {
  const { group } = running;
  const anna = group.users.find(({ email }) => email === "anna@example.org");
  const dialog = addDialog(group, { user_id: anna?.id ?? 0, title });
  messages.forEach((content, index) => {
    addMessage(group, dialog, { role: index % 2 ? "assistant" : "user", content });
  });
  await page.reload();
  await page.getByRole("button", { name: "AI-помощник" }).first().click();
  await page.getByRole("button", { name: "Обновить список" }).click();
  await page.getByRole("button", { name: new RegExp(`^${title}`) }).click();
  await page.getByText("Конец.").waitFor();
  // It would still be printed while it fades. Before the first screen it may not be there yet.
  await page.locator(".splash-layer").waitFor({ state: "detached" });
}

/**
 * 140 letters without a space, too long to share a line with much else; it must still begin beside
 * its number.
 */
const LONG_WORD = "клапаны".repeat(20);
/**
 * Has one of each kind that is copied in its own way: heading, line break, bullet, number, table
 * with an empty cell, and code with a character that HTML must escape.
 */
const ANSWER = `## Итоги
Срок — **12 мая**
для \`A-1\`

- насосы
10. **${LONG_WORD}**
| Товар | Срок | Цена |
|---|---|---|
| Насос | 3 июня | 15 |
| Вентиль | | 7 |
\`\`\`
if (a < b) {
    stop();
\`\`\`
Конец.`;

test("what is copied from an answer arrives in its lines and tables, without the look of the screen", async () => {
  await openDialog("Копия", ["Первая\nвторая", ANSWER]);
  const boxOf = async (text: string) => {
    const box = await page.getByText(text, { exact: true }).boundingBox();
    if (!box) throw new Error(`${text} is not drawn`);
    return box;
  };
  const number = await boxOf("10.");
  expect(number.height).toBe((await boxOf("•")).height);
  // The top of the word has to lie above the middle of the number; a word pushed to the next line
  // would begin below it.
  expect((await boxOf(LONG_WORD)).y, "beside its number").toBeLessThan(number.y + number.height / 2);

  // Another program sees what a field is offered.
  await page.evaluate(() => {
    // Keeps both clipboard formats in an attribute of the body, where the test can read them after
    // the paste.
    addEventListener("paste", ({ clipboardData }) => {
      const [text, html] = ["text/plain", "text/html"].map((type) => clipboardData?.getData(type));
      document.body.dataset.pasted = JSON.stringify({ text, html });
    });
  });
  const field = page.getByRole("textbox", { name: "Вопрос…" });
  // Copies whatever is selected at the moment, so the selection has to be made before. The field
  // is emptied again to leave nothing for the next paste.
  async function copySelected() {
    await page.keyboard.press("Control+C");
    await field.press("Control+V");
    await field.fill("");
    return JSON.parse((await page.evaluate(() => document.body.dataset.pasted)) ?? "");
  }
  async function copy(from: string, to: string) {
    await page.evaluate(
      ([first = "", last = ""]) => {
        const texts = document.createTreeWalker(
          document.querySelector(".messages") ?? document,
          NodeFilter.SHOW_TEXT,
        );
        const range = document.createRange();
        // The start is set while the range is still empty, and the end moves on to the last node
        // that has `last`. So `last` must not occur in a node before `first`, or the start would
        // stay at the top of the document.
        for (let node = texts.nextNode(); node; node = texts.nextNode()) {
          const text = node.nodeValue ?? "";
          if (range.collapsed && text.includes(first)) range.setStart(node, text.indexOf(first));
          if (text.includes(last)) range.setEnd(node, text.indexOf(last) + last.length);
        }
        getSelection()?.removeAllRanges();
        getSelection()?.addRange(range);
      },
      [from, to],
    );
    return copySelected();
  }

  // In plain text, tabs part the columns and an empty cell keeps its place: "Вентиль", two tabs,
  // "7". Bullets and numbers are written out as characters.
  expect(await copy("Итоги", "Конец.")).toEqual({
    text: `Итоги\nСрок — 12 мая\nдля A-1\n\n• насосы\n10. ${LONG_WORD}\nТовар\tСрок\tЦена\nНасос\t3 июня\t15\nВентиль\t\t7\nif (a < b) {\n    stop();\nКонец.`,
    html:
      "<h2>Итоги</h2><p>Срок — <strong>12 мая</strong><br>для <code>A-1</code></p>" +
      `<div>• насосы<br></div><div>10. <strong>${LONG_WORD}</strong><br></div><table><tbody>` +
      "<tr><td>Товар</td><td>Срок</td><td>Цена</td></tr><tr><td>Насос</td><td>3 июня</td><td>15</td></tr>" +
      "<tr><td>Вентиль</td><td></td><td>7</td></tr></tbody></table>" +
      "<pre>if (a &lt; b) {<br>    stop();</pre><p>Конец.</p>",
  });
  // Cells outside the selection stay as empty ones, so that "3 июня" and 15 keep to their columns.
  expect(await copy("3 июня", "Вентиль")).toMatchObject({
    html: "<table><tbody><tr><td></td><td>3 июня</td><td>15</td></tr><tr><td>Вентиль</td><td></td><td></td></tr></tbody></table>",
  });
  // A piece of a single cell is plain text and brings no table with it. The same holds for a
  // question, which has no formatting.
  expect(await copy("3 июня", "3 июня")).toEqual({ text: "3 июня", html: "" });
  expect(await copy("Первая", "вторая")).toEqual({ text: "Первая\nвторая", html: "" });

  await field.fill("Черновик");
  // Selects the whole page, the question field included, whose draft must not get into the copy.
  await page.evaluate(() => getSelection()?.selectAllChildren(document.body));
  const { html } = await copySelected();
  expect(html).toContain("Конец.");
  expect(html).not.toContain("Черновик");
});

/** The lines of each sheet. */
async function print() {
  // Prints through the browser's own protocol, which hands the PDF over as base64. The limits
  // below are set high so that no sheet or line is cut off.
  const session = await page.context().newCDPSession(page);
  const { data } = await session.send("Page.printToPDF");
  const pages = await extractPdfTextPagesByPhysical(Buffer.from(data, "base64"), {
    maxGroups: 99,
    physLimit: 99,
    maxLinesPerPage: 999,
  });
  return pages.map(({ lines }) => lines);
}

test("a printed dialog has all columns, and a long answer begins below its question", async () => {
  // Five columns of long text need more width than a sheet has, unless the cells wrap.
  const cells = (row: number) =>
    [1, 2, 3, 4, 5].map((column) => `согласование условий поставки ${row}-${column}`).join(" | ");
  // Each point ends in "конец", which marks at the foot of a sheet that the point was not divided.
  const points = Array.from(
    { length: 30 },
    (_, index) => `## Раздел ${index}\n- начало ${"слово ".repeat(40)}конец`,
  );
  await openDialog("Печать", [
    "Сколько?",
    `| ${cells(1)} |\n| ${cells(2)} |`,
    "Подробно",
    `${points.join("\n")}\nКонец.`,
  ]);
  const sheets = await print();
  const first = sheets[0]?.join(" ");
  expect(first, "last column").toMatch(/ 1-5 .* 2-5 /);
  expect(first, "question and answer").toContain("Подробно Раздел 0 ");
  // No heading stands alone, and no point is divided.
  const feet = sheets.map((lines) => lines.slice(-2).join(", "));
  // Takes the last sheet out first, as it ends with "Конец." and not with a point.
  const last = feet.pop();
  // The last two lines of a sheet are the end of a point and the sheet's number: "конец, 1" on the
  // first, "конец, 2" on the second. A heading left alone at the foot would break the pattern.
  expect(feet).toEqual(feet.map((_, index) => expect.stringMatching(`конец, ${index + 1}$`)));
  expect(last).toBe(`Конец., ${sheets.length}`);
});

test("an answer that fits a sheet is printed whole, also after a long question", async () => {
  const answer = Array.from({ length: 24 }, (_, index) => `Строка ${index}.`).join("\n\n");
  // 250 words of question leave too little room for the answer on the first sheet, though it would
  // fit an empty one.
  await openDialog("Целиком", ["вопрос ".repeat(250), `${answer}\n\nКонец.`]);
  const [question, ...others] = await print();
  expect(question?.join(" ")).not.toContain("Строка");
  // One more sheet with 26 lines: 24 numbered ones, "Конец." and the number of the sheet.
  expect(others.map((lines) => lines.length)).toEqual([26]);
});
