/*
 * Follows one dictation through a corrected word, an edit by hand and the sending of the text;
 * each write passes the whole phrase heard so far.
 */
import { expect, test } from "vitest";
import { DictatedText } from "./DictatedText.ts";

test("dictated words follow the text, and leave alone what people do to it", () => {
  const text = new DictatedText("Нужно:");
  expect(text.write("создай конфер")).toBe("Нужно: создай конфер");
  expect(text.write("создай конференцию")).toBe("Нужно: создай конференцию");
  // Somebody types in between.
  text.settle("Нужно: создай встречу\n");
  // Two words were settled by the edit, so only the last two of four are added; the line break
  // makes a blank needless.
  expect(text.write("создай конференцию на завтра")).toBe("Нужно: создай встречу\nна завтра");
  // The question was sent.
  text.settle("");
  expect(text.write("создай конференцию на завтра")).toBe("");
  // Four words were settled when the question was sent, which leaves the fifth and sixth.
  expect(text.write("создай конференцию на завтра в десять")).toBe("в десять");
});
