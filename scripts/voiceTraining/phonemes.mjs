// Russian text to the phoneme symbols that the main voice reads, by way of espeak-ng.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { gunzipSync } from "node:zlib";
import koffi from "koffi";

const IPA_WITH_TIES = 0x36182;
const TIES = [
  ["t^s", "ʦ"],
  ["t^ʃ", "ʧ"],
  ["d^z", "ʣ"],
  ["d^ʒ", "ʤ"],
  ["s^s", "S"],
  ["a^ɪ", "I"],
  ["a^ʊ", "W"],
  ["e^ɪ", "A"],
  ["o^ʊ", "O"],
  ["ɔ^ɪ", "Y"],
  ["ə^ʊ", "Q"],
  ["^", ""],
];
const NEAR = [
  ['u"', "u"],
  ["ɭ", "l"],
  ["ɵ", "o"],
  ["ʑ", "ʒ"],
  ["ʐ", "ʒ"],
  ["ʧʲ", "ʧ"],
];
const replaceAll = (text, pairs) => pairs.reduce((t, [from, to]) => t.replaceAll(from, to), text);

export function espeak(library, data) {
  const lib = koffi.load(library);
  if (lib.func("int espeak_Initialize(int, int, str, int)")(2, 0, data, 0) <= 0)
    throw new Error(`espeak-ng does not read ${data}`);
  if (lib.func("int espeak_SetVoiceByName(str)")("ru") !== 0) throw new Error('espeak-ng has no voice "ru"');
  const next = lib.func("str espeak_TextToPhonemes(_Inout_ void **, int, int)");
  return (text, mode = IPA_WITH_TIES) => {
    const bytes = Buffer.from(`${text}\0`),
      at = [bytes],
      out = [];
    while (at[0]) out.push(next(at, 1, mode));
    return out.filter(Boolean).join(" ");
  };
}

export function stresses(folder) {
  const file = readFileSync(join(folder, "accents.bin")),
    accents = new Map();
  for (let at = 0; at < file.length; ) {
    const end = at + 2 + file.readUInt16LE(at);
    accents.set(file.toString("utf8", at + 2, end), file[end]);
    at = end + 1;
  }
  const yo = new Map(Object.entries(JSON.parse(gunzipSync(readFileSync(join(folder, "yo_words.json.gz"))))));
  return (text) =>
    text.toLowerCase().replace(/[а-яё]+/g, (word) => {
      word = yo.get(word) ?? word;
      const at = accents.get(word);
      return at === undefined || at === 255 || word.includes("ё")
        ? word
        : `${word.slice(0, at + 1)}\u0301${word.slice(at + 1)}`;
    });
}

/** Unstressed a and o lose their colour: ɪ after a soft consonant, ɐ before the stress or at the start, else ə. */
function reduce(word) {
  const at = [...word.matchAll(/[aɑoeiuyʌəɪɐɛɨ]/g)].map((m) => m.index);
  const stressed = new Set([...word.matchAll(/ˈ/g)].map((m) => at.find((i) => i > m.index)));
  return [...word]
    .map((c, i) => {
      if (!"aɑoʌə".includes(c) || stressed.has(i)) return c;
      if ("ʲj".includes(word[i - 1] ?? "-")) return "ɪ";
      const n = at.indexOf(i);
      return (n === 0 && i === 0) || stressed.has(at[n + 1]) ? "ɐ" : "ə";
    })
    .join("");
}

export const phonemes = (speak, text) =>
  text
    .split(/([,.!?;:—…]+\s*)/)
    .map((part, i) =>
      i % 2 || !part
        ? part
        : replaceAll(
            replaceAll(
              speak(part)
                .replace(/\([^)]+\)/g, "")
                .replaceAll("\u0361", "^"),
              TIES,
            ),
            NEAR,
          ),
    )
    .join("")
    .split(" ")
    .map(reduce)
    .join(" ")
    .replace(/ɕ(?!ː)/g, "ɕː");
