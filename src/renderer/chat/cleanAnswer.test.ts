/*
 * Checks how an answer is cleaned for reading: citations of chunks and marks of parts go, marks of
 * chapters become headings, and code, in a fence or within a line, stays as it was written.
 */
import { expect, test } from "vitest";
import { showChapters, stripChunkCitations, stripPartMarkers } from "./cleanAnswer.ts";

test.each([
  ["Срок — 14 дней (chunks 3, 5).", "Срок — 14 дней."],
  ["Срок (см. договор, Chunk 3 , 5 и приложение) общий", "Срок общий"],
  ["По chunks 1, 2, 3 срок общий  ", "По срок общий"],
  ["Срок — 14 дней (chunk 7).", "Срок — 14 дней (chunk 7)."],
  ["Итог:  `1  2`  (chunks 3, 5) за  год", "Итог: `1  2` за год"],
  ["```\n  Итог    120 (chunks 3, 5)\n\n ``` \nза  год", "```\n  Итог    120 (chunks 3, 5)\n\n ``` \nза год"],
  ["```ts\n``` 1\n  b   = 1", "```ts\n``` 1\n  b   = 1"],
])("%j without citations is %j", (text, clean) => {
  expect(stripChunkCitations(text)).toBe(clean);
});

test.each([
  ["Начало\n\n## Part 2\n\nКонец", "Начало\n\nКонец"],
  ["Стр. 5 и Part 2", "Стр. 5 и Part 2"],
  ["## Parts 2026\n\n\n\nТекст", "## Parts 2026\n\n\n\nТекст"],
  ["## Part 2\n```\n## Part 3\n\n\n□ свободно\n```", "\n```\n## Part 3\n\n\n□ свободно\n```"],
])("%j without marks of its parts is %j", (text, clean) => {
  expect(stripPartMarkers(text)).toBe(clean);
});

test("a line with the mark of a chapter is a heading, and code stays as it is", () => {
  // The mark counts only at the beginning of a line, where blanks may precede it. The last one
  // stands in a fence and must stay.
  const text = "■ Риски\nЗнак ■ в строке\n  ■ Брак\n```\n■ занято\n```";
  expect(showChapters(text)).toBe("## Риски\nЗнак ■ в строке\n## Брак\n```\n■ занято\n```");
});

test.each([" ", "1"])("%j without end holds nobody up", (unit) => {
  // A bracket that never closes, with 200,000 blanks or digits after it, is the costly case for a
  // pattern that tries again from each place.
  const text = `(chunk 1,${unit.repeat(200_000)}x`;
  const startedAt = performance.now();
  stripChunkCitations(text);
  // Where the time grows with the square, it takes half a minute.
  expect(performance.now() - startedAt).toBeLessThan(3000);
});
