/*
 * Checks that cutting an answer into parts changes neither what its Markdown means nor, while it
 * grows, the parts before the last.
 */
import { expect, test } from "vitest";
import { parseMarkdownBlocks } from "../lib/markdown.ts";
import { cleanAnswer } from "./cleanAnswer.ts";
import { splitAnswer } from "./splitAnswer.ts";

/**
 * The code holds an empty line and a fence in the midst of a line: neither may end its part.
 */
const ANSWER = `Хуже договор № 121:
на приёмку он даёт меньше времени.

- **По количеству** — в день доставки.
- По качеству


\`\`\`ts
const days = 14;

const text = \`\`\`;
\`\`\`

| Срок | Дней |

1. Вернуть пункт 3.2`;

test("an answer read by its parts is the same at every moment of its growth, and only its last part changes", () => {
  let known: string[] = [];
  for (let length = 1; length <= ANSWER.length; length++) {
    const text = ANSWER.slice(0, length);
    const parts = splitAnswer(text);
    expect(parts.flatMap((part) => parseMarkdownBlocks(part))).toEqual(parseMarkdownBlocks(text));
    // The last part known so far is left out, as it may still grow.
    expect(parts.slice(0, known.length - 1)).toEqual(known.slice(0, -1));
    known = parts;
  }
  expect(known).toHaveLength(5);
});

// The empty lines at the start are dropped and four line ends in a row make one cut, so both texts
// have two parts.
test("the parts of a growing answer in chapters keep their places when the stored one takes its place", () => {
  const growing = "\n\n■ Сроки\nСемь дней.\n\n\n\n■ Оплата\nВ срок.";
  const stored = "## Сроки\nСемь дней.\n\n## Оплата\nВ срок.";
  const readParts = (text: string) => splitAnswer(text).map((part) => parseMarkdownBlocks(cleanAnswer(part)));
  expect(readParts(growing)).toEqual(readParts(stored));
});
