/*
 * Ages the folders of three working copies by hand and checks which of them outlive the next
 * write.
 */
import { existsSync, utimesSync } from "node:fs";
import { dirname } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "../../../../testing/temporaryFolder.ts";
import { withWindowGroup } from "../groups/WindowGroupContext.ts";
import { WorkingCopies } from "./WorkingCopies.ts";

test("a copy stays over a long weekend and goes after a week, unless its pages were opened again", async () => {
  const copies = new WorkingCopies({ ownUploadsDir: temporaryFolder() });
  const write = (id: number) => withWindowGroup("sales", () => copies.write(id, Buffer.from(`file ${id}`)));
  const paths = [await write(1), await write(2), await write(3)];
  for (const [index, days] of [8, 8, 4].entries()) {
    const time = new Date(Date.now() - days * 24 * 60 * 60 * 1000);
    // The age is read from the folder around each PDF, so that folder gets the old time.
    utimesSync(dirname(paths[index] ?? ""), time, time);
  }
  // Removes the folders of 1 and 2, 8 days old against a limit of 7, then writes 2 anew under the
  // same digest.
  await write(2);
  expect(paths.map((path) => existsSync(path))).toEqual([false, true, true]);
});
