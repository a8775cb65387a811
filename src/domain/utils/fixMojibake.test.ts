/*
 * Checks that fixMojibake repairs misread Russian and leaves other text alone.
 */
import { expect, test } from "vitest";
import { fixMojibake } from "./fixMojibake.ts";

// The German line comes close to the limit: 4 of its 14 letters are high, a density of 0.29 where
// 0.3 is needed.
test.each([
  { case: "capitals", text: "ÄÎÃÎÂÎÐ ÏÎÑÒÀÂÊÈ № 5", expected: "ДОГОВОР ПОСТАВКИ № 5" },
  { case: "small letters", text: "Ïðèêàç î ïðèåìå íà ðàáîòó", expected: "Приказ о приеме на работу" },
  { case: "one pair only", text: "ÍÀ ÈÞËÜ", expected: "НА ИЮЛЬ" },
  { case: "a real Cyrillic letter", text: "ÄÎÃÎÂÎÐ а", expected: "ÄÎÃÎÂÎÐ а" },
  { case: "French", text: "L'été à la forêt de Rambouillet", expected: "L'été à la forêt de Rambouillet" },
  { case: "German", text: "Größe für Häuser", expected: "Größe für Häuser" },
])("$case", ({ text, expected }) => {
  expect(fixMojibake(text)).toBe(expected);
});
