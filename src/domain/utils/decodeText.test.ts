/*
 * Checks which encoding decodeText settles on for whole files and for a cut-off head.
 */
import { expect, test } from "vitest";
import { decodeText } from "./decodeText.ts";

const utf8 = Buffer.from("\ufeffЗамер: 4 м²");
const windows1251 = Buffer.from("c7e0ece5f03a2034ecb2", "hex");

test.each([
  { file: "UTF-8 with its mark", bytes: utf8, text: "\ufeffЗамер: 4 м²" },
  { file: "windows-1251", bytes: windows1251, text: "Замер: 4мІ" },
  { file: "ASCII that ends in one windows-1251 letter", bytes: Buffer.from("35f0", "hex"), text: "5р" },
  {
    file: "UTF-16 with its mark",
    bytes: Buffer.from("\ufeffЗамер", "utf16le"),
    text: "\ufeffЗамер",
  },
])("$file", ({ bytes, text }) => {
  expect(decodeText(bytes)).toBe(text);
});

// "²" takes two bytes and the last is cut off. In stream mode the decoder holds the other back
// instead of failing over to windows-1251.
test("a head of UTF-8 may end in the midst of a character", () => {
  expect(decodeText(utf8.subarray(0, -1), { isHead: true })).toBe("\ufeffЗамер: 4 м");
});
