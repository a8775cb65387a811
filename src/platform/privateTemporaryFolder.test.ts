/*
 * Asks for three folders in a shared place where one name is free, one is an open folder and one
 * is a link.
 */
import { chmodSync, mkdirSync, statSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { privateTemporaryFolder } from "./privateTemporaryFolder.ts";

test("temporary files lie where nobody else can read them, whoever took the name before", async () => {
  const shared = temporaryFolder();
  vi.stubEnv("TMPDIR", shared);
  const elsewhere = join(shared, "elsewhere");
  mkdirSync(elsewhere);
  // The link itself is examined, not its target, so this name counts as taken and the folder gets
  // a suffix.
  symlinkSync(elsewhere, join(shared, "taken"));
  mkdirSync(join(shared, "open"));
  // The umask may narrow the mode given to mkdir, but not that of chmod.
  chmodSync(join(shared, "open"), 0o777);

  const folders = await Promise.all(["new", "open", "taken"].map(privateTemporaryFolder));
  expect(folders.slice(0, 2)).toEqual([join(shared, "new"), join(shared, "open")]);
  expect(folders[2]).toMatch(/taken-/);
  for (const folder of folders) expect(statSync(folder).mode & 0o777).toBe(0o700);
});
