/*
 * Checks which chat options reach the send request: none with the automatic strategy, the search
 * options with the manual one, and those for chapters and documents only while `useGraphRag` is
 * on.
 */
import { expect, test } from "vitest";
import { buildSendRequest } from "./buildSendRequest.ts";
import { DEFAULT_CHAT_OPTIONS } from "./chatOptions.ts";

const question = { dialogId: 7, text: "Какие риски?" };
const options = {
  ...DEFAULT_CHAT_OPTIONS,
  maxChapters: 4,
  analyzeDocs: [{ id: 12, title: "Договор", format: "pdf" }],
};
const manual = { ...options, strategy: "manual" } as const;
/**
 * The tag ids come from the third argument of the call, not from `selectedTags`.
 */
const search = {
  ...question,
  ...{ strategy: "manual", useGraphRag: true, graphMode: "hybrid", multiStage: 6 },
  ...{ tagIds: [3], tagMatchMode: "any" },
};

test.each([
  { how: "by itself", chosen: options, request: question },
  {
    how: "without documents",
    chosen: { ...manual, useGraphRag: false },
    request: { ...search, useGraphRag: false },
  },
  {
    how: "in one piece",
    chosen: manual,
    request: { ...search, splitSubtasks: false, maxChapters: 10, analyzeDocIds: [12] },
  },
  {
    how: "in chapters",
    chosen: { ...manual, splitSubtasks: true },
    request: { ...search, splitSubtasks: true, maxChapters: 4, analyzeDocIds: [12] },
  },
])("a question that is answered $how asks for nothing else", ({ chosen, request }) => {
  // The whole request is compared, so an additional option with a value fails the case, too.
  expect(buildSendRequest(question, chosen, [3])).toEqual(request);
});
