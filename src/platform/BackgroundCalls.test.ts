/*
 * Starts real processes from a small module written to a temporary folder, and checks how
 * `BackgroundCalls` deals with endless, crashing and restricted work. The module's functions exist
 * as text, since the worker needs a file of its own to run. Pairs of trusted and untrusted workers
 * run the same file, so a difference between them comes from the option alone.
 */
import { readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { expect, test } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { BackgroundCalls } from "./BackgroundCalls.ts";

/**
 * Has to be kept in step with the functions in `code` by hand, as the compiler doesn't look into
 * that string.
 */
type Functions = {
  read: (path: string) => string;
  processId: () => number;
  add: (a: number, b: number) => number;
  search: () => never;
  crash: () => void;
};

/**
 * `serveCalls` is imported by its full address, because the module is written to a folder from
 * which a relative path would not lead here.
 */
const code = `
  import { serveCalls } from "${new URL("BackgroundCalls.ts", import.meta.url)}";
  import { readFileSync } from "node:fs";
  serveCalls({
    read: (path) => readFileSync(path, "utf8"),
    processId: () => process.pid,
    add: (a, b) => a + b,
    search() { for (;;); },
    crash() { setImmediate(() => process.exit(1)); return new Promise(() => {}); },
  });`;

test("a call that breaks its process down takes no other with it", async () => {
  const file = join(temporaryFolder(), "functions.mjs");
  writeFileSync(file, code);
  const calls = new BackgroundCalls<Functions>(pathToFileURL(file));

  // The four calls are sent together and queue for one worker. The endless search is killed 50 ms
  // after it was taken up, the crash ends the next worker, and the last sum is done by a third.
  const answers = await Promise.allSettled([
    calls.call(1000, "add", 1, 2),
    calls.call(50, "search"),
    calls.call(1000, "crash"),
    calls.call(1000, "add", 3, 4),
  ]);

  expect(answers).toEqual([
    { status: "fulfilled", value: 3 },
    { status: "rejected", reason: expect.objectContaining({ name: "TimeoutError" }) },
    { status: "rejected", reason: expect.any(Error) },
    { status: "fulfilled", value: 7 },
  ]);
});

test("a process that reads foreign files sees nothing else of the computer", async () => {
  const folder = temporaryFolder();
  const file = join(folder, "functions.mjs");
  // Lies beside the worker's own module, so being in the same folder gives no right to read it.
  const secret = join(folder, "secret.txt");
  writeFileSync(file, code);
  writeFileSync(secret, "key");

  const foreign = new BackgroundCalls<Functions>(pathToFileURL(file));
  const trusted = new BackgroundCalls<Functions>(pathToFileURL(file), { isTrusted: true });

  await expect(foreign.call(1000, "read", secret)).rejects.toThrow("restricted");
  expect(await trusted.call(1000, "read", secret)).toBe("key");
});

test("when memory runs out, what reads foreign files ends before all else", async () => {
  const file = join(temporaryFolder(), "functions.mjs");
  writeFileSync(file, code);
  // Reads from `/proc`, so this test needs Linux.
  const readiness = (id: number | "self") => Number(readFileSync(`/proc/${id}/oom_score_adj`, "utf8"));

  const foreign = new BackgroundCalls<Functions>(pathToFileURL(file));
  const trusted = new BackgroundCalls<Functions>(pathToFileURL(file), { isTrusted: true });

  const foreignId = await foreign.call(1000, "processId");
  // Polled, because the value is written without waiting after the start, and the first answer may
  // come sooner.
  await expect.poll(() => readiness(foreignId)).toBe(1000);
  // A trusted worker keeps the value it inherits from the process that started it.
  expect(readiness(await trusted.call(1000, "processId"))).toBe(readiness("self"));
});

test("no process starts from the files of another build", async () => {
  const file = join(temporaryFolder(), "worker.ts");
  writeFileSync(file, code);
  // Must be created before the exchange, since the constructor remembers which file lies there.
  const calls = new BackgroundCalls<Functions>(pathToFileURL(file));
  writeFileSync(`${file}.new`, code);
  // Renaming puts another file, with an inode of its own, in the same place; writing over the old
  // one would have kept its inode. The content is identical, so the inode alone decides.
  renameSync(`${file}.new`, file);
  await expect(calls.call(60_000, "add", 1, 2)).rejects.toThrow("перезапустите приложение");
});
