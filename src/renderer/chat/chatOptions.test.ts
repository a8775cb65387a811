/*
 * Checks that options survive being stored as JSON, and that damaged ones fall back to the
 * defaults.
 */
import { expect, test } from "vitest";
import { DEFAULT_CHAT_OPTIONS, readChatOptions } from "./chatOptions.ts";

test("options come back as they were stored", () => {
  // All but `maxChapters` differ from the defaults, so a lost field is noticed. A `multiStage` of
  // 0 must not be taken for a missing one.
  const options = {
    ...DEFAULT_CHAT_OPTIONS,
    ...({ strategy: "manual", useGraphRag: false, graphMode: "cypher", tagMatchMode: "all" } as const),
    multiStage: 0,
    splitSubtasks: true,
    analyzeDocs: [{ id: 7, title: "Договор", format: null }],
    selectedTags: [{ id: 1, name: "Акции" }],
  };
  expect(readChatOptions(JSON.stringify(options))).toEqual(options);
});

test.each([
  null,
  "{",
  "[]",
  "null",
  JSON.stringify({ strategy: "on", useGraphRag: 0, graphMode: "old", multiStage: 2.5, splitSubtasks: 1 }),
  JSON.stringify({ analyzeDocs: [null, { id: 7 }], selectedTags: "Акции", maxChapters: "4" }),
])("%s gives the usual options", (json) => {
  expect(readChatOptions(json)).toEqual(DEFAULT_CHAT_OPTIONS);
});
