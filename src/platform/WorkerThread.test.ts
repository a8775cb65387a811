/*
 * Sends one `WorkerThread` a mix of calls that succeed, hang and crash, and checks that each
 * failure hits only its own call.
 */
import { expect, test } from "vitest";
import { WorkerThread } from "./WorkerThread.ts";

type Functions = { add: (a: number, b: number) => number; search: () => never; crash: () => void };

/**
 * The import needs an absolute address, since a module from a `data:` URL has no folder to resolve
 * a relative one against.
 */
const code = `
  import { serveCalls } from "${new URL("WorkerThread.ts", import.meta.url)}";
  serveCalls({
    add: (a, b) => a + b,
    search() { for (;;); },
    crash() { setImmediate(() => { throw new Error("crashed"); }); return new Promise(() => {}); },
  });`;

test("a call that breaks the thread down takes no other with it", async () => {
  const thread = new WorkerThread<Functions>(new URL(`data:text/javascript,${encodeURIComponent(code)}`));

  // The first thread answers 3 and is ended in "search"; a second takes "crash" and dies; a third
  // answers 7.
  const answers = await Promise.allSettled([
    thread.call(1000, "add", 1, 2),
    thread.call(50, "search"),
    thread.call(1000, "crash"),
    thread.call(1000, "add", 3, 4),
  ]);

  expect(answers).toEqual([
    { status: "fulfilled", value: 3 },
    { status: "rejected", reason: expect.objectContaining({ name: "TimeoutError" }) },
    { status: "rejected", reason: expect.objectContaining({ message: "crashed" }) },
    { status: "fulfilled", value: 7 },
  ]);
});
