/*
 * Writes a build-info.json, reads it with readBuildInfo, hands the result to setRuntimeFacts and
 * compares three environment variables with what the file allows.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { FakeShell } from "../desktop/FakeShell.ts";
import { readBuildInfo } from "./buildInfo.ts";
import { setRuntimeFacts } from "./runtimeEnvironment.ts";

test.each([
  { file: '{"build":"80","builtAt":"2026-12-31","line":"win7"}', known: ["80", "2026-12-31", "win7"] },
  { file: '{"build":-3,"builtAt":"","line":null}', known: [undefined, undefined, undefined] },
  { file: "{broken", known: [undefined, undefined, undefined] },
])("build information $file replaces what an earlier version left behind", ({ file, known }) => {
  const names = ["KORVAN_APP_BUILD", "KORVAN_APP_BUILT_AT", "KORVAN_LINE"];
  // The old values must vanish, not just be overwritten: -3 is not positive and an empty string is
  // falsy, so both become null, and null deletes the variable. A broken file ends the same way.
  for (const name of names) vi.stubEnv(name, "earlier");
  const shell = new FakeShell({ folder: temporaryFolder() });
  mkdirSync(shell.process.resourcesFolder, { recursive: true });
  writeFileSync(join(shell.process.resourcesFolder, "build-info.json"), file);

  setRuntimeFacts(shell, readBuildInfo(shell.process.resourcesFolder));
  expect(names.map((name) => process.env[name])).toEqual(known);
  vi.unstubAllEnvs();
});
