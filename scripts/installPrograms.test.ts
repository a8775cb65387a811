/*
 * Runs the installation in a process of its own, since it may end that process, and reads the
 * advice from its error output.
 */
import { spawnSync } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "../testing/temporaryFolder.ts";

test.each([
  { has: ["chromium", "locales/en-US.pak", "locales/ru.pak"], advice: undefined },
  { has: ["chromium", "locales/en-US.pak"], advice: "chromium-l10n" },
  // Other browsers keep their texts elsewhere.
  { has: ["chromium"], advice: undefined },
  { has: [], advice: "chromium chromium-l10n" },
])("where $has is here, whoever can't install anything is told to get: $advice", ({ has, advice }) => {
  const folder = temporaryFolder();
  // This `apt-get` fails even for `--version` and comes first in the PATH, so nothing gets
  // installed, not even for root.
  for (const name of [...has, "apt-get"]) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), "#!/bin/sh\nexit 1", { mode: 0o755 });
  }
  const { stderr } = spawnSync(
    process.execPath,
    [
      "--eval",
      `import("${join(import.meta.dirname, "installPrograms.ts")}").then((it) => it.installBrowser())`,
    ],
    {
      encoding: "utf8",
      env: { PATH: `${folder}:${process.env.PATH}`, KORVAN_BROWSER: join(folder, "chromium") },
    },
  );
  // Without advice the pattern finds nothing, and the missing match gives the `undefined` that the
  // rows expect.
  expect(/sudo apt-get install (.*)/.exec(stderr)?.[1]).toBe(advice);
});
