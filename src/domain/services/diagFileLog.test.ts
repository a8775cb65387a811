/*
 * Checks the diagnostic log on real temporary folders; the log folder is module state, so each
 * test sets its own before logging.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "../../../testing/temporaryFolder.ts";
import { diagFileLog, setDiagLogFolder } from "./diagFileLog.ts";

test("lines stand in the order of the calls, in a folder made on demand", () => {
  const folder = join(temporaryFolder(), "logs");
  setDiagLogFolder(folder);
  diagFileLog("lifecycle", "startup");
  diagFileLog("chat", "done\nsecond line");

  // Without the m flag, ^ and $ pin the whole file, so a surplus entry fails; a text's second line
  // carries no time.
  const time = "\\d{4}-\\d\\d-\\d\\dT\\d\\d:\\d\\d:\\d\\d\\.\\d{3}Z";
  expect(readFileSync(join(folder, "korvan-main.log"), "utf8")).toMatch(
    new RegExp(`^${time} \\[lifecycle\\] startup\n${time} \\[chat\\] done\nsecond line\n$`),
  );
});

test("a folder that cannot be made costs the caller nothing", () => {
  const file = join(temporaryFolder(), "file");
  writeFileSync(file, "");
  // A plain file stands where the parent folder should be, so mkdirSync throws.
  setDiagLogFolder(join(file, "logs"));
  expect(() => diagFileLog("lifecycle", "startup")).not.toThrow();
});
