/*
 * Two tables pin which title is proposed, one for plain text and one for recognised lines with a
 * place and a confidence. Each row runs alone and shares no state. A null expectation means that
 * no line was fit to be a title, which callers get in place of an empty string.
 */
import { describe, expect, test } from "vitest";
import { type ScannedLine, suggestTitle, suggestTitleFromLines } from "./scanTitleHeuristic.ts";

describe("plain text", () => {
  // Lengths decide several rows. The 150 letters are first cut to 120 and then to 99 plus the
  // ellipsis, so that the mark fits within 100. "Договор" has fewer than 10 characters and takes
  // the next line; "Устав. Глава" has 12 and doesn't. A sentence end counts only from index 10, so
  // the point at 3 in "Тов." is passed over.
  test.each([
    {
      case: "an approval mark takes the next line with it",
      text: "УТВЕРЖДАЮ\r\n\r\nДиректор завода\r\nПоложение о складе\r\nготовой продукции",
      expected: "Положение о складе",
    },
    { case: "a long line is cut", text: "я".repeat(150), expected: `${"я".repeat(99)}…` },
    {
      case: "a short first line is joined to the next",
      text: "Договор\nпоставки",
      expected: "Договор поставки",
    },
    { case: "a longer first line stands alone", text: "Устав. Глава\nвторая", expected: "Устав. Глава" },
    {
      case: "a single line is cut to its first sentence",
      text: "Отчёт о работе. Сдан в срок",
      expected: "Отчёт о работе",
    },
    { case: "an early point is an abbreviation", text: "Тов. накладная", expected: "Тов. накладная" },
    {
      case: "a date ends no sentence",
      text: "Договор № 7 от 12.03.2024 г. на поставку. Копия",
      expected: "Договор № 7 от 12.03.2024 г. на поставку",
    },
    {
      case: "an initial ends no sentence",
      text: "Характеристика А. С. Петрова",
      expected: "Характеристика А. С. Петрова",
    },
    { case: "a date is no section start", text: "12.03.2024 Протокол", expected: "12.03.2024 Протокол" },
    { case: "a section start ends the head", text: "1) Общие положения\nУстав", expected: null },
    {
      case: "dates, stamps and numbers",
      text: "12.03.2024 г.\n5 мая 2024 года\nМ.П.\nкопия\n12/7",
      expected: null,
    },
    { case: "nothing", text: "", expected: null },
  ])("$case", ({ text, expected }) => {
    expect(suggestTitle(text)).toBe(expected);
  });
});

describe("recognised lines", () => {
  // A height of 20 lets a line follow if the gap above it is at most 12, which is 0.6 of the
  // height.
  const line = (text: string, y: number, conf: number | null = null, height = 20): ScannedLine => ({
    text,
    frame: { y, height },
    conf,
  });

  // Gaps are measured from the bottom of the line before: 162 - (130 + 20) = 12 still joins, 133 -
  // (100 + 20) = 13 doesn't. The line at 184 is near enough but would be the fourth, and three is
  // the limit. The 121 letters end the title zone, and a line beyond it must beat the zone's 0.6
  // by more than 0.15: 0.76 does, 0.74 doesn't.
  test.each([
    {
      case: "without confidences the tallest line wins, of equal ones the upper",
      lines: [line("Мелкий текст", 0), line("Нижний", 300, null, 40), line("Верхний", 100, null, 40)],
      expected: "Верхний",
    },
    {
      case: "the topmost clear line and what stands right below it",
      lines: [
        line("Неясный штамп", 0, 0.6),
        line("Договор", 100, 0.95),
        line("поставки", 130, 0.9),
        line("оборудования", 162, 0.9),
        line("и материалов", 184, 0.9),
      ],
      expected: "Договор поставки оборудования",
    },
    {
      case: "a line too far below is not joined",
      lines: [line("Договор", 100, 0.95), line("поставки", 133, 0.9)],
      expected: "Договор",
    },
    {
      case: "a line below the title zone wins only when it is much clearer",
      lines: [line("Верхняя", 0, 0.6), line("т".repeat(121), 50, 0.7), line("Нижняя", 500, 0.76)],
      expected: "Нижняя",
    },
    {
      case: "a line below the title zone that is a little clearer",
      lines: [line("Верхняя", 0, 0.6), line("т".repeat(121), 50, 0.7), line("Нижняя", 500, 0.74)],
      expected: "Верхняя",
    },
    {
      case: "approval marks side by side take the lines of both posts with them",
      lines: [
        line("СОГЛАСОВАНО", 0, 0.99),
        line("УТВЕРЖДАЮ", 2, 0.99),
        line("Главный инженер", 30, 0.99),
        line("Директор завода", 32, 0.99),
        line("Положение об утверждении смет", 100, 0.99),
        line("и расчётов", 130, 0.99),
      ],
      expected: "Положение об утверждении смет и расчётов",
    },
    {
      case: "section headings, marks and dates are no titles",
      lines: [line("Статья 5", 0, 0.9), line("УТВЕРЖДАЮ", 30, 0.9), line("12.03.2024", 60, 0.9)],
      expected: null,
    },
  ])("$case", ({ lines, expected }) => {
    expect(suggestTitleFromLines(lines)).toBe(expected);
  });
});
