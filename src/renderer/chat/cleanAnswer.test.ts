import { expect, test } from "vitest";
import { stripChunkCitations, stripPartMarkers } from "./cleanAnswer.ts";

test.each([
  ["Срок — 14 дней (chunks 3, 5).", "Срок — 14 дней."],
  ["Срок (см. договор, Chunk 3 , 5 и приложение) общий", "Срок общий"],
  ["По chunks 1, 2, 3 срок общий  ", "По срок общий"],
  ["Срок — 14 дней (chunk 7).", "Срок — 14 дней (chunk 7)."],
  ["```\nif a:\n    b  = 1\n```", "```\nif a:\n    b = 1\n```"],
])("%j without citations is %j", (text, clean) => {
  expect(stripChunkCitations(text)).toBe(clean);
});

test.each([
  ["■ Риски\nТекст", "\nТекст"],
  ["Начало\n\n## Part 2\n\nКонец", "Начало\n\nКонец"],
  ["Знак ■ в строке и Part 2", "Знак ■ в строке и Part 2"],
  ["## Parts 2026\n\n\n\nТекст", "## Parts 2026\n\n\n\nТекст"],
])("%j without marks of its parts is %j", (text, clean) => {
  expect(stripPartMarkers(text)).toBe(clean);
});
