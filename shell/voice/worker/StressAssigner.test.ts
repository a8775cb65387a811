/*
 * Builds a small dictionary in a temporary folder, in the same three files and formats that the
 * real reader expects, and checks whole sentences after stress and respelling. The folder is
 * written anew before each test, so a test may damage it.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import { beforeEach, expect, test } from "vitest";
import { temporaryFolder } from "../../../testing/temporaryFolder.ts";
import { fromDictDir } from "./StressAssigner.ts";

const UNMARKED = 255;
/**
 * The index of the stressed letter, counted in letters and not in bytes: 3 in "вода" puts the
 * stress on its last vowel.
 */
const ACCENTS = {
  его: 2,
  дней: 2,
  замок: 3,
  красного: 2,
  много: 2,
  дорого: 1,
  счастливого: 6,
  слово: 2,
  договор: 5,
  кот: UNMARKED,
  вода: 3,
  водами: 3,
  ель: 0,
  все: 2,
};
/**
 * The order matters: the first variant is taken unless the word is among those that prefer the
 * second, as "договор" is.
 */
const OMOGRAPHS = { замок: ["з+амок", "зам+ок"], договор: ["д+оговор", "догов+ор"], мука: ["м+ука"] };
const YO_WORDS = { еще: "ещё", елка: "ёлка" };

function record([word, stress]: [string, number]) {
  // The length counts bytes, and a Cyrillic letter takes two: "вода" becomes 8, 0, its eight bytes
  // and the stress.
  const key = Buffer.from(word);
  return Buffer.from([key.length % 256, key.length >> 8, ...key, stress]);
}

let folder: string;

beforeEach(() => {
  folder = temporaryFolder();
  // The dictionary is searched by halves and compares bytes, so the records must lie in that
  // order.
  const sorted = Object.entries(ACCENTS).sort(([a], [b]) => Buffer.from(a).compare(Buffer.from(b)));
  writeFileSync(join(folder, "accents.bin"), Buffer.concat(sorted.map(record)));
  writeFileSync(join(folder, "omographs.json.gz"), gzipSync(JSON.stringify(OMOGRAPHS)));
  writeFileSync(join(folder, "yo_words.json.gz"), gzipSync(JSON.stringify(YO_WORDS)));
});

test.each([
  ["Вода, водами; ель!", "вода́, вода́ми; е́ль!"],
  ["Кот и constructor", "кот и constructor"],
  ["ВСЕ слово", "все сло́во"],
  ["Еще ЕЛКА", "ещё ёлка"],
  // Only the written form tells a word with two stresses; a capital letter hides it.
  ["замок, Замок", "за́мок, замо́к"],
  ["договор, мука", "догово́р, му́ка"],
  ["его красного много", "ево́ кра́сново мно́го"],
  ["дорого, конечно, счастливого", "до́рога, конешно, счасли́вово"],
  ["слово - слово , кот-кот ( вода )", "сло́во- сло́во, кот-кот( вода́)"],
  ["5–7 дней, и/или", "5 7 дне́й, и или"],
  ["во́да, сло\u00adво, д’Артаньян, и\u0306од", "вода́, сло́во, дартаньян, йод"],
  ["— «…» ! 😀", ""],
])("%s is read as %s", (sentence, expected) => {
  expect(fromDictDir(folder)?.accentRespell(sentence)).toBe(expected);
});

test("a dictionary that was cut off is not used", () => {
  const file = join(folder, "accents.bin");
  // The two records take 11 and 13 bytes. With 23 of the 24 left, the last record runs past the
  // end, which the reader notices.
  writeFileSync(file, Buffer.concat([record(["вода", 3]), record(["слово", 2])]).subarray(0, -1));
  expect(fromDictDir(folder)).toBeNull();
});
