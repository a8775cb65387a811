import { setTimeout } from "node:timers/promises";
import { expect, test } from "vitest";
import { currentWindowGroup, withWindowGroup } from "./WindowGroupContext.ts";

test("a call keeps its group through timers and beside other calls; an empty group hides the outer one", async () => {
  const seen = await Promise.all([
    withWindowGroup("abc", async () => {
      const inner = withWindowGroup("", currentWindowGroup);
      return [inner, await setTimeout(2).then(currentWindowGroup)];
    }),
    withWindowGroup("xyz", () => setTimeout(1).then(currentWindowGroup)),
    currentWindowGroup(),
  ]);
  expect(seen).toEqual([[null, "abc"], "xyz", null]);
});
