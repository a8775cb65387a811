/*
 * Renames a real file in a temporary folder and checks both the folder and the path that the
 * database keeps.
 */
import { readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { openTestGroupDb } from "../../../../testing/openTestGroupDb.ts";
import { temporaryFolder } from "../../../../testing/temporaryFolder.ts";
import { createDocumentRepository } from "../../repositories/DocumentRepository.ts";
import { renameLocalFileCache } from "./renameLocalFileCache.ts";

test("the copy of a document here follows its title and displaces no other file", async () => {
  const db = await openTestGroupDb();
  const documents = createDocumentRepository(async () => db);
  const folder = temporaryFolder();
  // "Акт.pdf" already holds the name that the copy should get, so the copy has to become "Акт
  // (2).pdf".
  for (const name of ["old.pdf", "Акт.pdf"]) writeFileSync(join(folder, name), name);
  const { id } = await documents.create({ title: "Акт" });
  await documents.setLocalFileUri(id, `file://${folder}/old.pdf`);

  await renameLocalFileCache(documents, id);
  expect(readdirSync(folder).sort()).toEqual(["Акт (2).pdf", "Акт.pdf"]);
  expect(await documents.getLocalFileUri(id)).toBe(join(folder, "Акт (2).pdf"));

  // No such file is in the folder, so the stored path must stay as it is.
  await documents.setLocalFileUri(id, `${folder}/gone.pdf`);
  await renameLocalFileCache(documents, id);
  expect(await documents.getLocalFileUri(id)).toBe(`${folder}/gone.pdf`);
});
