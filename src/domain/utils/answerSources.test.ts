/*
 * Runs the accepted forms of sources, and some that hold none, through one function. Items that
 * are no objects drop out, an empty object stays, and a list left with nothing gives null.
 */
import { expect, test } from "vitest";
import { normalizeSources } from "./answerSources.ts";

const source = { title: "Договор" };

test.each([
  { form: "a list as JSON", value: `[5, {}, null, {"title": "Договор"}]`, expected: [{}, source] },
  { form: "an object around it", value: { graphSources: [], sources: [source] }, expected: [source] },
  { form: "a list of numbers", value: [5], expected: null },
  { form: "no JSON", value: "Договор", expected: null },
  { form: "nothing", value: undefined, expected: null },
])("sources given as $form", ({ value, expected }) => {
  expect(normalizeSources(value)).toEqual(expected);
});
