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
    "Договор № 5 Важно: срок - 3 дня Откройте страницу нажмите OK кнопку 2 snakecasename",
  );
  expect(sanitizeTtsText("```\nlet a = 1;\n``` **")).toBe("");
});

test.each([
  ["А. С. Пушкин", ["А.", "С.", "Пушкин"]],
  ["Он сказал: «Да!» Число 3.14… Всё?", ["Он сказал: «Да!»", "Число 3.14…", "Всё?"]],
])("%s is cut behind its sentences", (text, sentences) => {
  expect(splitSentences(text)).toEqual(sentences);
});

test.each([
  { found: "nothing", text: "а".repeat(500), lengths: [401, 99] },
  { found: "a comma", text: `${"а".repeat(300)}, ${"а ".repeat(148)}аа`, lengths: [301, 298] },
  { found: "words", text: "слово ".repeat(100).trim(), lengths: [395, 203] },
])("a long sentence with $found to cut at", ({ text, lengths }) => {
  expect(splitSentences(text).map(({ length }) => length)).toEqual(lengths);
});
