import { expect, test } from "vitest";
import { correctLines } from "./correctLines.ts";

const lookup = async (words: string[]) =>
  new Set(words.filter((word) => ["захаровн", "договор", "город"].includes(word)));

test.each([
  { case: "a surname that was read surely", read: ["Захарова"], conf: 0.98, corrected: ["Захарова"] },
  { case: "a doubtful word", read: ["Договщр"], conf: 0.97, corrected: ["Договор"] },
  { case: "a line without a confidence", read: ["Договщр"], conf: null, corrected: ["Договор"] },
  {
    case: "a doubtful line of a Belarusian page",
    read: ["Горад", "Мінск і вёскі"],
    conf: 0.9,
    corrected: ["Горад", "Мінск і вёскі"],
  },
  {
    case: "Latin letters and a stray sign",
    read: ["Дoговоp поставки PDF", "|", "№"],
    conf: 1,
    corrected: ["Договор поставки PDF"],
  },
])("$case", async ({ read, conf, corrected }) => {
  const frame = { x: 0, y: 0, width: 100, height: 20 };
  const lines = await correctLines(
    read.map((text) => ({ text, conf, frame })),
    lookup,
  );
  expect(lines.map(({ text }) => text)).toEqual(corrected);
});
