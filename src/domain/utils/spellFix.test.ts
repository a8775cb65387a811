/*
 * Checks the correction of misread words against a small made-up dictionary, given anew in each
 * row.
 */
import { expect, test } from "vitest";
import { spellFixLines } from "./spellFix.ts";

// In "зашита" both known words are one letter away, but ш and щ are a confused pair and are tried
// before other letters. "закита" has no such pair, so two matches remain and nothing is chosen.
// Capitalised words with a surname's ending are skipped; "поставкс" in small letters is not.
test.each([
  {
    rule: "the only existing word one letter away",
    known: ["договор"],
    line: "Договщр № 5",
    fixed: "Договор № 5",
  },
  {
    rule: "a letter often confused goes first",
    known: ["защита", "забита"],
    line: "зашита",
    fixed: "защита",
  },
  { rule: "a choice of two changes nothing", known: ["защита", "забита"], line: "закита", fixed: "закита" },
  {
    rule: "two words run together",
    known: ["договор", "поставки"],
    line: "ДОГОВОРПОСТАВКИ",
    fixed: "Договор поставки",
  },
  { rule: "short words are left alone", known: ["сума"], line: "сумщ", fixed: "сумщ" },
  {
    rule: "parts of a word are judged apart",
    known: ["северо", "западный"],
    line: "Северо-запащный",
    fixed: "Северо-западный",
  },
  {
    rule: "surnames are in no list",
    known: ["михайловн", "терентиев", "волхове", "ленинским", "поставке"],
    line: "Михайлова и ТЕРЕНТЬЕВ с Волковой-Лещинским о поставкс",
    fixed: "Михайлова и ТЕРЕНТЬЕВ с Волковой-Лещинским о поставке",
  },
  { rule: "ё counts as е", known: ["расчет"], line: "расчёт", fixed: "расчёт" },
])("$rule: $line", async ({ known, line, fixed }) => {
  // Asked twice: for the words of the text, then for the candidates.
  const lookup = async (words: string[]) => new Set(words.filter((word) => known.includes(word)));

  // The "7" shows that lines keep their number and order.
  expect(await spellFixLines([line, "7"], lookup)).toEqual([fixed, "7"]);
});

test("a check that breaks down leaves the text as it was", async () => {
  const lookup = async () => {
    throw new Error("no dictionary");
  };

  expect(await spellFixLines(["Договщр"], lookup)).toEqual(["Договщр"]);
});
