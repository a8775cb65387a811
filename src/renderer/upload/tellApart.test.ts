/*
 * Checks how files with the same proposed title get different ones: from a line of their own, from
 * the file name, or not at all where the user or the group has settled it. The files are built by
 * `fileWith`, all of one firm unless a test says otherwise, so their proposed titles collide by
 * default.
 */
import { expect, test } from "vitest";
import { tellApart } from "./tellApart.ts";
import type { NamedFile } from "./uploadState.ts";

const FIRM = "АО «Вега-Канц»";

/**
 * The last line also names the file, so files with different last lines have different names.
 */
const fileWith = (lines: string[], fields: Partial<NamedFile> = {}): NamedFile => {
  const name = `${lines.at(-1)}.pdf`;
  return { path: name, name, title: FIRM, proposedTitle: FIRM, error: null, textPages: [lines], ...fields };
};

test("invoices of one firm are told apart by what only one of them says, also when they are read one after another", () => {
  const first = fileWith([FIRM, "г. Тверь", "Счёт № 7", "от 03.01.2026"]);
  const files = [
    first,
    fileWith([`${FIRM}, г. Тверь`, "1", "Счёт № 72", "от 03.01.2026"]),
    fileWith([FIRM, "г. Тверь", "Счёт № 73 от 03.01.2026"], { title: "Картон", isTitleTyped: true }),
    // Recognition reads some signs now so, now so.
    fileWith(["АО Вега-Канц", "г Тверь", "Акт сверки"]),
    fileWith(["Приказ № 1"], { title: "Приказ", proposedTitle: "Приказ" }),
  ];
  // Lines are compared as whole words: " счёт 7 " isn't part of " счёт 72 ", so the first file
  // keeps it. The town stands in other files too, and the lone "1" is too short to count.
  const titles = [`Счёт № 7, ${FIRM}`, `Счёт № 72, ${FIRM}`, "Картон", `Акт сверки, ${FIRM}`, "Приказ"];
  expect(tellApart(files).map(({ title }) => title)).toEqual(titles);

  expect(tellApart([first])).toEqual([first]);
  // Files are grouped by the proposed title, which stays as it was when `title` changes. So a file
  // named in an earlier round is still compared with the later ones.
  let inTurn: NamedFile[] = [];
  for (const file of files) inTurn = tellApart(inTurn.concat(file));
  expect(inTurn.map(({ title }) => title)).toEqual(titles);
});

test("a long line of its own makes no longer title than others have", () => {
  // 300 and 240 characters before the cut.
  const [one, other] = tellApart(["один", "два"].map((word) => fileWith([`${word} `.repeat(60)])));
  expect(one?.title).not.toBe(other?.title);
  expect(one?.title.length).toBeLessThanOrEqual(200);
});

test.each([
  { of: "reports", lines: ["Принято 40 заявок, из них", "закрыты все."], others: ["Заявок не было."] },
  { of: "tables", lines: ["Фанера;36"], others: ["Фанера;12"] },
])("$of with the same heading are called by their files, unless these say nothing", ({ lines, others }) => {
  const one = fileWith([FIRM, ...lines], { name: "Неделя 1.docx" });
  const other = fileWith([FIRM, ...others], { name: "Скан 2.docx" });
  const titles = tellApart([one, other]).map(({ title }) => title);
  // Both own lines are a sentence or a row, so the file name is asked first. "Скан 2" gives no
  // title, and the line is used after all.
  expect(titles).toEqual(["Неделя 1", `${others[0]}, ${FIRM}`]);
});

test("where the group has the title already, a file is called by its name, if that says anything", () => {
  const lines = [FIRM, "Счёт № 7"];
  // Without a namesake there is no line to compare, so only the file name can help; otherwise the
  // proposed title stays.
  const titleOf = (name: string) => tellApart([fileWith(lines, { name, inGroup: "title" })])[0]?.title;
  expect(titleOf("Счёт_за_март (1).pdf")).toBe("Счёт за март");
  expect(titleOf("Скан 1.pdf")).toBe(FIRM);

  // The server is to refuse it once more, whatever is chosen beside it.
  const files = [fileWith(lines, { inGroup: "file" }), fileWith([FIRM, "Счёт № 8"], { inGroup: "title" })];
  // The refused file keeps its title but still counts as a namesake, so the second finds the line
  // that sets it apart.
  expect(tellApart(files).map(({ title }) => title)).toEqual([FIRM, `Счёт № 8, ${FIRM}`]);
});
