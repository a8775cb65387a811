/*
 * Runs createClipboardWriter against a clipboard kept in memory, which can lose writes or fail
 * reads, and compares both the writer's answer and the text left at the end. The returned state
 * object is shared between the fake and the test, so a test can change its text in the middle of a
 * copy to play another program.
 */
import { expect, test } from "vitest";
import { createClipboardWriter } from "./clipboard.ts";

/** A clipboard that drops the first writes. */
function clipboard({ before = "older", drops = 0, failedReads = 0 } = {}) {
  const state = { text: before, writes: 0 };
  const copy = createClipboardWriter({
    write: async (text) => {
      state.writes += 1;
      // A lost write still counts and resolves without an error, so that only reading back can
      // reveal it. With drops at 2 the third write is the first to land, hence three attempts.
      if (state.writes > drops) state.text = text;
    },
    read: async () => {
      // Each read uses up one failure. With failedReads at 1 only the look before any write fails,
      // and that unknown start does not keep the writer from writing.
      if (failedReads-- > 0) throw new Error("no clipboard");
      return state.text;
    },
    delayMs: 1,
  });
  return { state, copy };
}

test.each([
  { text: undefined, options: {}, result: { verified: true, attempts: 0 }, found: "older" },
  {
    text: "a\u00a0b\nc",
    options: { before: "a b\r\nc" },
    result: { verified: true, attempts: 0 },
    found: "a b\r\nc",
  },
  { text: 42, options: {}, result: { verified: true, attempts: 1 }, found: "42" },
  { text: "line\n", options: { drops: 2 }, result: { verified: true, attempts: 3 }, found: "line\n" },
  { text: "x", options: { drops: 9 }, result: { verified: false, attempts: 3 }, found: "older" },
  { text: "x", options: { failedReads: 9 }, result: { verified: false, attempts: 3 }, found: "x" },
  { text: "x", options: { failedReads: 1 }, result: { verified: true, attempts: 1 }, found: "x" },
])("copying $text with $options", async ({ text, options, result, found }) => {
  const { state, copy } = clipboard(options);
  expect(await copy(text)).toEqual({ ok: true, ...result });
  expect(state.text).toBe(found);
});

test("an older copy does not come back over a newer one", async () => {
  const { state, copy } = clipboard({ drops: 1 });
  // Both calls begin before either has finished its first look. The second raises the count of
  // copies to 2, so the first, whose turn is 1, gives up without a write.
  const [older] = await Promise.all([copy("first"), copy("second")]);
  expect(older).toEqual({ ok: true, verified: false, attempts: 0 });
  expect(state.text).toBe("second");
});

test.each([
  { page: "has written its text", before: "first", verified: true },
  { page: "has not written its text yet", before: "older", verified: false },
])("what is copied elsewhere right after stays, when the page $page", async ({ before, verified }) => {
  const { state, copy } = clipboard({ before });
  // The call reads the clipboard before it first yields, so the next line changes the text after
  // that look. Starting from "older", the later look finds "second", which is neither the old text
  // nor the wanted one, and nothing is written.
  const copying = copy("first");
  state.text = "second";
  expect(await copying).toEqual({ ok: true, verified, attempts: 0 });
  expect(state.text).toBe("second");
});

test("a text that would keep all windows waiting is left to the page", async () => {
  const { state, copy } = clipboard();
  expect(await copy("x".repeat(50_000_000))).toEqual({ ok: true, verified: false, attempts: 0 });
  expect(state.writes).toBe(0);
});
