/*
 * Checks how a document gets its title: lines are picked from the top of the page, then metadata
 * and the file name serve as fallbacks, and the result is cut to length. The helpers for cleaning,
 * shortening and spotting broken text are also tested on their own, since several sources share
 * them.
 */
import { describe, expect, test } from "vitest";
import {
  capToSentence,
  cleanFilenameStem,
  cleanMetaTitle,
  collectTitleLines,
  looksGarbled,
  suggestDocumentTitle,
} from "./docTitleHeuristic.ts";

// Lines are either skipped or end the title, and the order of the checks matters. "Директор принял
// 40 заявок" must be seen as a sentence before the word "директор" gets it skipped as part of an
// approval; otherwise "закрыты все. Остатки" would enter the title.
describe("title lines", () => {
  // An approval block swallows lines until a date or a line in capitals. The date closes it and is
  // then dropped by its own check, while the capitals go on into the title. The long line of body
  // text has 129 characters, above the limit of 120.
  test.each([
    {
      case: "an approval block ends with a date, which is not taken",
      lines: [
        "УТВЕРЖДАЮ",
        "Директор ООО «Ромашка»",
        "________ И.И. Иванов",
        "по доверенности",
        "12 марта 2024 г.",
        "Положение о премировании",
      ],
      expected: ["Положение о премировании"],
    },
    {
      case: "an approval block ends with a line in capitals, which is taken",
      lines: ["Утверждаю", "главный технолог завода", "ПОЛОЖЕНИЕ О СКЛАДЕ", "готовой продукции"],
      expected: ["ПОЛОЖЕНИЕ О СКЛАДЕ", "готовой продукции"],
    },
    {
      case: "letterhead, form fields and counters never enter the title",
      lines: [
        "220030, г. Минск, ул. Ленина, 5",
        "Тел.: 8017 200-00-00",
        "e-mail: info@example.by",
        "www.example.by",
        "Page 1 of 12",
        "Иванов И.И.",
        "№ 12-4/7",
        "\\x00\\x01",
        "• Отчёт о проверке",
      ],
      expected: ["Отчёт о проверке"],
    },
    {
      case: "the first line never begins with a small letter, the next one may",
      lines: ["продолжение списка", "Договор поставки", "между двумя сторонами"],
      expected: ["Договор поставки", "между двумя сторонами"],
    },
    {
      case: "a line that the title holds already is not repeated",
      lines: ["ДОГОВОР ПОСТАВКИ", "Договор поставки", "оборудования"],
      expected: ["ДОГОВОР ПОСТАВКИ", "оборудования"],
    },
    {
      case: "the first section ends the title",
      lines: ["Правила приёма", "1. Общие положения", "Настоящие правила"],
      expected: ["Правила приёма"],
    },
    {
      case: "body text ends the title",
      lines: ["Правила приёма", `Настоящие ${"правила ".repeat(15)}`, "Приложение"],
      expected: ["Правила приёма"],
    },
    {
      case: "a sentence ends the title, a heading with a point or an abbreviation does not",
      lines: [
        "Склад",
        "Утверждено директором.",
        "ПОЛОЖЕНИЕ О СКЛАДЕ.",
        "На 2027 г.",
        "Замечаний нет.",
        "Приложение",
      ],
      expected: ["Склад", "ПОЛОЖЕНИЕ О СКЛАДЕ.", "На 2027 г."],
    },
    {
      case: "a sentence that runs on over several lines ends the title",
      lines: [
        "Отчёт склада",
        "за неделю",
        "Директор принял 40 заявок, из них",
        "закрыты все. Остатки",
        "сверены.",
      ],
      expected: ["Отчёт склада", "за неделю"],
    },
    {
      case: "so does the one that all contracts begin with",
      lines: [
        "Договор аренды № 7",
        "ООО «Ромашка» в лице директора",
        "и ИП Рак заключили договор",
        "о нижеследующем:",
      ],
      expected: ["Договор аренды № 7"],
    },
    {
      case: "the head of a table ends the title, the number of a document does not",
      lines: ["ПРИКАЗ", "№ ____", "№ К-31", "О премиях", "№ Фамилия", "Сумма, руб.", "1"],
      expected: ["ПРИКАЗ", "№ К-31", "О премиях"],
    },
    {
      case: "so does that of a table of which each cell is a line",
      lines: ["График отпусков", "№", "Кто", "Дней", "1", "Иванова"],
      expected: ["График отпусков"],
    },
    {
      case: "text stored in windows-1251 is repaired",
      lines: ["ÄÎÃÎÂÎÐ ÏÎÑÒÀÂÊÈ"],
      expected: ["ДОГОВОР ПОСТАВКИ"],
    },
  ])("$case", ({ lines, expected }) => {
    // Table heads are sought in the raw lines. "№ ____" would be cleaned to a lone "№", and with
    // the "1" further down it would end the title too early.
    expect(collectTitleLines(lines)).toEqual(expected);
  });

  // Each line counts 13 characters and one for the blank, so the second reaches 28 and the loop
  // stops after taking it.
  test("stop once the budget is used up", () => {
    const lines = ["Первая строка", "Вторая строка", "Третья строка"];
    expect(collectTitleLines(lines, 28)).toEqual(lines.slice(0, 2));
  });
});

describe("the sources of a title", () => {
  // The phone and e-mail labels are two form markers, enough to pass over the page, although
  // "Анкета" alone would make a title.
  const form = ["Анкета", "Тел.: 200-00-00", "e-mail: a@example.by"];
  test.each([
    { from: "the first page with lines", pages: [[], ["Устав общества"]], expected: "Устав общества" },
    { from: "the metadata when the page is a form", pages: [form], expected: "План работ" },
    { from: "the file name", pages: [], metaTitle: "Untitled", expected: "Смета на ремонт" },
    { from: "nowhere", pages: [], metaTitle: "", name: "IMG_0012 (1).pdf", expected: "" },
  ])(
    "$from",
    ({ pages, metaTitle = "План работ.docx", name = "C:\\docs\\Смета_на_ремонт.pdf", expected }) => {
      expect(suggestDocumentTitle(pages, { name, metaTitle })).toBe(expected);
    },
  );
});

// Without brackets and blanks the second title is 12 hexadecimal digits, and 8 are enough to
// reject it. Junk prefixes are removed in a row.
test.each([
  { metaTitle: "UNTITLED", expected: "" },
  { metaTitle: "<0A1B2C3D 4E5F>", expected: "" },
  { metaTitle: "Ошибка! Источник ссылки не найден", expected: "" },
  { metaTitle: "Скачать: копия - Отчёт.docx", expected: "Отчёт" },
])("metadata title $metaTitle", ({ metaTitle, expected }) => {
  expect(cleanMetaTitle(metaTitle)).toBe(expected);
});

// "%__" is no valid escape, so decoding fails and the name is kept as it stands.
test.each([
  { name: "%D0%9F%D0%BB%D0%B0%D0%BD%20%D1%80%D0%B0%D0%B1%D0%BE%D1%82 (2).pdf", expected: "План работ" },
  { name: "/tmp/Рост 15%__год.xlsx", expected: "Рост 15% год" },
])("file name $name", ({ name, expected }) => {
  expect(cleanFilenameStem(name)).toBe(expected);
});

// With a cap of 200 a sentence mark counts from position 80 on. The point at 150 gives 151
// characters; the one at 50 is too early, so the cut falls on the last blank, at 197. In the
// invoice the cap splits the date, whose points stand before digits and end no sentence, so the
// whole date goes.
test("a long text ends at a late sentence mark, else at a blank", () => {
  const words = "слово ".repeat(50);
  const withPointAt = (position: number) => `${words.slice(0, position)}.${words.slice(position + 1)}`;
  expect(capToSentence(withPointAt(150))).toHaveLength(151);
  expect(capToSentence(withPointAt(50))).toHaveLength(197);
  const invoice = `${"Вега-Канц ".repeat(17)}Счёт № 19 от 21.12.2026 г.`;
  expect(capToSentence(invoice, 192)).toMatch(/ Счёт № 19 от$/);
});

// The last text has 5 odd signs among 10 characters, far above the share of 0.15.
test.each([
  { text: "Приказ № 5 «О премии» (копия)", garbled: false },
  { text: "tab\tseparated", garbled: true },
  { text: "§±¤ ¶® текст", garbled: true },
])("garbled $text: $garbled", ({ text, garbled }) => {
  expect(looksGarbled(text)).toBe(garbled);
});
