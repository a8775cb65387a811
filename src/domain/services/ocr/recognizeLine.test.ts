/*
 * Feeds `ctcDecode` made-up scores in which one class clearly wins each step.
 */
import { expect, test } from "vitest";
import { ctcDecode } from "./recognizeLine.ts";

/** Classes: 0 blank, then the characters, then the space. */
const CHARACTERS = ["а", "о"];

// Repeats merge unless a blank parts them: 1, 1, 0, 1 reads "аа". Spaces at the ends vanish, and
// two around a blank become one.
test.each([
  { steps: [1, 1, 0, 1, 2], text: "аао" },
  { steps: [3, 1, 3, 0, 3, 2, 3], text: "а о" },
  { steps: [0, 0], text: "" },
])("the classes $steps read $text", ({ steps, text }) => {
  const scores = steps.flatMap((best) => [0, 1, 2, 3].map((index) => (index === best ? 0.9 : 0.1)));

  const line = ctcDecode(Float32Array.from(scores), steps.length, 4, CHARACTERS);

  expect(line).toEqual({ text, conf: text ? expect.closeTo(0.9) : 0 });
});
