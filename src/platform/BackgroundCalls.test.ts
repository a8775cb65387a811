import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { expect, test } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { BackgroundCalls } from "./BackgroundCalls.ts";

type Functions = { add: (a: number, b: number) => number; search: () => never; crash: () => void };

const code = `
  import { serveCalls } from "${new URL("BackgroundCalls.ts", import.meta.url)}";
  serveCalls({
    add: (a, b) => a + b,
    search() { for (;;); },
    crash() { setImmediate(() => process.exit(1)); return new Promise(() => {}); },
  });`;

test("a call that breaks its process down takes no other with it", async () => {
  const file = join(temporaryFolder(), "functions.mjs");
  writeFileSync(file, code);
  const calls = new BackgroundCalls<Functions>(pathToFileURL(file));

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
