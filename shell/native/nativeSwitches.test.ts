/*
 * Starts a background process with the switches from switchesFor and lets it load modules that do
 * not exist. The error names the path that was really tried, which shows whether the replacement
 * took place.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { expect, test } from "vitest";
import { BackgroundCalls } from "../../src/platform/BackgroundCalls.ts";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { switchesFor } from "./nativeSwitches.ts";

test("a process that may write nothing loads native modules from their copies", async () => {
  const file = join(temporaryFolder(), "functions.mjs");
  const platform = new URL("../../src/platform/BackgroundCalls.ts", import.meta.url);
  writeFileSync(
    file,
    `import { serveCalls } from "${platform}";
     serveCalls({ load: (path) => process.dlopen({ exports: {} }, path) });`,
  );
  // The plus sign and the space would change places or get lost if the path were not encoded
  // properly in the address's query.
  const copies = { "/Анна/module.node": "/copies/a+b c/module.node" };
  const calls = new BackgroundCalls<{ load: (path: string) => void }>(pathToFileURL(file), {
    nativeSwitches: async () => switchesFor(copies),
  });

  await expect(calls.call(60_000, "load", "/Анна/module.node")).rejects.toThrow("/copies/a+b c/module.node");
  // A module without an entry keeps its own path.
  await expect(calls.call(60_000, "load", "/Анна/other.node")).rejects.toThrow("/Анна/other.node");
});
