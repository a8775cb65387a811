/*
 * Checks the way from written text to what is handed on for speaking: one function strips the
 * markup and spells numbers, the other cuts the result into sentences. The table test runs both in
 * that order, while the rest feed one of them alone.
 */
import { expect, test } from "vitest";
import { sanitizeTtsText } from "./sanitizeTtsText.ts";
import { splitSentences } from "./splitSentences.ts";

test("Markdown is read as people would read it", () => {
  const text = `## Договор № 5
> **Важно:** _срок_ - ***3 дня***

1. Откройте [страницу](https://korvan.example/a_b)
  - нажмите \`OK\` ![кнопку](x.png) * 2
\`\`\`js
let a = 1;
\`\`\`
• snake_case_name`;
  expect(sanitizeTtsText(text)).toBe(
    "Договор № 5. Важно: срок - 3 дня. Откройте страницу. нажмите OK кнопку 2. snakecasename",
  );
  expect(sanitizeTtsText("```\nlet a = 1;\n``` **")).toBe("");
});

test("cells and rows of a table are told apart, and the lines of an address", () => {
  const table = `Остатки:

| Материал | Сумма, руб. | |
|---|---:|:-:|
| Кромка, 22 мм | **1 850,00** | есть |
| Масло | −3 | — |

ООО «Фанерный причал»
**Адрес:** Липогорск,
Заречная, 5
склад 2`;
  // The empty header cell and the cell with only a dash leave no trace, and each row ends as a
  // sentence of its own. Address lines that end in a comma run on into the next line.
  expect(splitSentences(sanitizeTtsText(table))).toEqual([
    "Остатки: Материал, Сумма, рублей.",
    "Кромка, 22 мм, одна тысяча 850, есть.",
    "Масло, минус 3.",
    "ООО «Фанерный причал».",
    "Адрес: Липогорск, Заречная, 5 склад 2",
  ]);
});

// The engines turn the figures that are left into words.
test.each([
  ["6 765,44 рубля", "6 тысяч 765 рублей 44 копейки"],
  ["310\u00a0000, 1000000 и 2\u202f001\u202f021", "310 тысяч, 1 миллион и 2 миллиона одна тысяча 21"],
  [
    "21₽, 42 000 ₽, 11 ₽, 0,5 ₽ и 8 560,00 рубля",
    "21 рубль, 40 две тысячи рублей, 11 рублей, 0 рублей 50 копеек и 8 тысяч 560 рублей",
  ],
  [
    "2,35 млн ₽, 500 тыс. руб. в год (20 руб.), 3 руб. Всё",
    "две целых 35 сотых миллиона рублей, 500 тысяч рублей в год (20 рублей), 3 рубля. Всё",
  ],
  [
    "1%, 22 %, 1.5% и 0,15 %",
    "1 процент, 22 процента, одна целая 5 десятых процента и 0 целых 15 сотых процента",
  ],
  ["-500, (–3) и 320 − 20 = 300", "минус 500, (минус 3) и 320 минус 20 равно 300"],
  ["Итого - 500, с 5-7 до 25–27 января, 10 -12 дней", "Итого - 500, с 5-7 до 25–27 января, 10 -12 дней"],
  ["1 000–2 000 и 10 000-12 000", "одна тысяча–две тысячи и 10 тысяч-12 тысяч"],
  ["900 × 600 мм", "900 на 600 мм"],
  ["+7 912 345-67-89, 8 800 555 35 35", "+7 912 345-67-89, 8 800 555 35 35"],
  ["14.12.2026, 2026-12-14, 8:00, пункт 3.1", "14.12.2026, 2026-12-14, 8:00, пункт 3.1"],
])("%s is spoken as a number", (written, spoken) => {
  // In «42 000 ₽» the thousands are feminine, so 42 becomes «40 две» and only the round part stays
  // a figure. In «0,5 ₽» the decimals are padded to two places, which gives 50 kopecks and not 5.
  expect(sanitizeTtsText(written)).toBe(spoken);
});

test.each([
  ["А. С. Пушкин", ["А.", "С.", "Пушкин"]],
  ["Он сказал: «Да!» Число 3.14… Всё?", ["Он сказал: «Да!»", "Число 3.14…", "Всё?"]],
])("%s is cut behind its sentences", (text, sentences) => {
  // A cut needs a blank behind the mark, so 3.14 stays whole, while each initial becomes a piece
  // of its own.
  expect(splitSentences(text)).toEqual(sentences);
});

test.each([
  { found: "nothing", text: "а".repeat(500), lengths: [401, 99] },
  { found: "a comma", text: `${"а".repeat(300)}, ${"а ".repeat(148)}аа`, lengths: [301, 298] },
  { found: "words", text: "слово ".repeat(100).trim(), lengths: [395, 203] },
])("a long sentence with $found to cut at", ({ text, lengths }) => {
  // Without any blank the cut falls behind index 400, which leaves 401 and 99 characters. The
  // comma at index 300 stays with the first part, and the blank after it is trimmed. Among the
  // words, the last blank up to 400 is at 395.
  expect(splitSentences(text).map(({ length }) => length)).toEqual(lengths);
});
