import { expect, test } from "vitest";
import { EspeakPhonemizer } from "./EspeakPhonemizer.ts";
import { PhonemeChunker } from "./PhonemeChunker.ts";
import { ipaNormalize, reduceAndLengthen } from "./reduceAndLengthen.ts";

test.each([
  ["Оплатить до 12.05.2024.", "<Оплатить до 12.05.2024>."],
  ["Привет , мир — 3,5! (Да)", "<Привет> , <мир> — <3,5>! (<Да>)"],
  ["«Мир», 5.", "“<Мир>”, <5>."],
  ["...", "..."],
])("the marks of %s stay where they are", (sentence, expected) => {
  // The angle brackets show which stretches reach espeak in one call: "12.05.2024" stays whole,
  // while the comma after "Привет" splits.
  expect(new EspeakPhonemizer((words) => `<${words}>`).phonemize(sentence)).toBe(expected);
});

test("phonemes of two signs get one; what only tells of the language is dropped", () => {
  const spoken = " t͡sˈar (en)wˈɜːd(ru)\nd͡ʒ_ a͡ɪ-a ";
  expect(new EspeakPhonemizer(() => spoken).phonemize("царь")).toBe("ʦˈar wˈɜːd ʤ Ia");
});

test.each([
  ["kʌrˈandʌʂ xʌrʌʂˈo", "kɐrˈandəʂ xərɐʂˈo"],
  ["ʌtvʲˈet mʲasnˈoj jazˈyk", "ɐtvʲˈet mʲɪsnˈoj jɪzˈyk"],
  ["ˌavtʌmʌbˈilʲ pˈɛrvˌʌja", "ˌavtəmɐbˈilʲ pˈɛrvəjɪ"],
  ["ʑɭɵ ɕi ɕːi ʧʲ pst", "ʒlə ɕːi ɕːi ʧ pst"],
])("the vowels of %s are spoken as %s", (phonemes, expected) => {
  expect(reduceAndLengthen(ipaNormalize(phonemes))).toBe(expected);
});

test("sentences are joined, and a long one is cut between words", () => {
  const word = "a".repeat(99);
  const chunk = (...sentences: string[]) => new PhonemeChunker().chunk(sentences).map(({ length }) => length);

  // Five words and four spaces make 5 × 99 + 4 = 499; a sixth would make 599.
  expect(chunk(word, word, word, word, word, word)).toEqual([499, 99]);
  expect(chunk("b".repeat(500))).toEqual([500]);
  // The middle sentence has 501 signs, so its "b" is cut off, and neither neighbour is joined to
  // the parts, though 1 and 99 would fit together.
  expect(chunk(word, `${word} ${word} ${word} ${word} ${word} b`, word)).toEqual([99, 499, 1, 99]);
});
