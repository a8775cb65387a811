/*
 * Saves through a real FileSystem into a temporary folder and compares both the returned addresses
 * and the bytes on disk.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "../../../../testing/temporaryFolder.ts";
import { FileSystem } from "../../../platform/FileSystem.ts";
import { DocumentDownloadStorage } from "./DocumentDownloadStorage.ts";

test("a file is saved in the folder of its group under a name that every system takes", async () => {
  const folder = temporaryFolder();
  const downloads = new DocumentDownloadStorage({ files: new FileSystem({ dataFolder: folder }) });
  // The slash inside the name becomes "_", giving one folder a_b instead of b nested in a.
  const groupFolder = await downloads.ensureGroupSubfolderAt(`${folder}/`, "a/b");
  // Both rounds reach the same address, so the second must replace the content, not append to it.
  for (const text of ["old", "new"]) {
    const base64 = Buffer.from(text).toString("base64");
    const address = await downloads.saveOrUpdateBinaryFileAtPath(groupFolder, "a:c*d", base64);
    expect(address).toBe(`file://${folder}/a_b/a_c_d`);
  }
  expect(readFileSync(join(folder, "a_b", "a_c_d"), "utf8")).toBe("new");
  await expect(downloads.saveOrUpdateBinaryFileAtPath(null, "a", "")).rejects.toThrow("Папка не выбрана");
});
