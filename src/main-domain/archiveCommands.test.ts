/*
 * Drives the export and import of document archives through dispatch, against a test service in
 * the place of the server. One test takes an archive all the way from one group to another; the
 * others look at archives that can't be renamed, at long lists and at files that are no archive of
 * documents. Unusual answers are staged as entries in service.switches, which a test replaces or
 * empties before its next step.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { startCommands } from "../../testing/startCommands.ts";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { readZipBuffer } from "../domain/services/zip/unzip.ts";

test("the documents of one group can be taken to another", async () => {
  const { dispatch, service, withWindowGroup, documentSync, desktop, events } = await startCommands();
  const documents = service.groups.get("sales")?.documents ?? [];
  // The files are named by the titles of the documents kept here, so these must be pulled before
  // the download.
  await withWindowGroup("sales", () => documentSync.pull());

  const { jobId, count } = await dispatch("docs.exportStart", {});
  expect(count).toBe(documents.length);
  expect(await dispatch("docs.exportStatus", { jobId })).toMatchObject({ status: "done" });
  const download = () => dispatch("docs.exportDownload", { jobId });
  // The path depends on the folder of this run, so it is split off and the rest can be compared
  // exactly.
  const { savedTo, ...archive } = await download();
  expect(archive).toEqual({
    filename: `export-${jobId}.zip`,
    revealed: true,
    renamedCount: count,
    note: `Файлы в архиве названы по названиям документов (${count} шт.)`,
  });
  expect(desktop.shownFiles).toEqual([savedTo]);
  expect([...readZipBuffer(readFileSync(savedTo)).keys()]).toContain("Прайс-лист, первый квартал 2027.txt");
  // The name is taken by the first download, so the second gets a number, and the file at savedTo
  // stays for the import below.
  expect((await download()).filename).toBe(`export-${jobId}.zip`.replace(".zip", " (1).zip"));

  const inLogistics = <Result>(run: () => Promise<Result>) => withWindowGroup("logistika", run);
  const preview = await inLogistics(() => dispatch("docs.importPreview", { path: savedTo }));
  expect(preview).toEqual({ count, filename: archive.filename });
  // Forgets the events so far, so that the poll at the end sees just what the import causes.
  events.length = 0;
  const report = await inLogistics(() => dispatch("docs.importArchive", { path: savedTo }));
  expect(report).toMatchObject({ imported: count, failed: 0 });
  const titles = service.groups.get("logistika")?.documents.map(({ title }) => title);
  // Leaves room for documents that the receiving group had before.
  expect(titles).toEqual(expect.arrayContaining(documents.map(({ title }) => title)));
  // The import doesn't wait for the list to be refreshed, so its event may come after the report.
  await expect.poll(() => events).toMatchObject([{ kind: "docs-updated", group: "logistika" }]);
});

test("an archive whose files can't be named is saved as the server has made it", async () => {
  const { dispatch, service } = await startCommands();
  const download = () => dispatch("docs.exportDownload", { jobId: "1" });
  // The slash becomes an underscore first, giving ".._a:b.zip"; cleaning then drops the leading
  // dots and replaces the colon, which leaves "_a-b.zip".
  const headers = { "Content-Disposition": 'attachment; filename="../a:b.zip"' };
  // These bytes can't be read as a zip, so the renaming falls back to the archive unchanged with a
  // count of 0.
  service.switches.push({ match: "/download", status: 200, body: "no archive", headers });
  const { savedTo, ...answer } = await download();
  expect(answer).toMatchObject({
    filename: "_a-b.zip",
    renamedCount: 0,
    note: "Не удалось переименовать файлы в архиве — имена остались как на сервере",
  });
  expect(readFileSync(savedTo, "utf8")).toBe("no archive");

  // Replaces the earlier switch, as both match the same request.
  service.switches.splice(0, 1, { match: "/download", status: 409 });
  await expect(download()).rejects.toThrow("Архив ещё не готов — попробуйте через минуту");
});

test("every document is exported, however many there are", async () => {
  const { dispatch, service } = await startCommands();
  const group = service.groups.get("sales");
  const [sample] = group?.documents ?? [];
  if (!group || !sample) throw new Error("The sample groups have changed");
  group.documents = Array.from({ length: 230 }, (_, index) => ({ ...sample, id: index + 1 }));
  // One byte more than 64 MiB. When only the page of 200 is that long, all 230 documents are still
  // found; when the first page is too long at other limits as well, the list has gaps and the
  // export refuses to start.
  const tooLong = { status: 200, body: Buffer.alloc(64 * 1024 ** 2 + 1) };
  service.switches.push({ ...tooLong, match: "/api/documents?page=1&limit=200" });
  // An empty choice counts as none, so the whole list is read.
  expect(await dispatch("docs.exportStart", { ids: [], mode: "docs" })).toMatchObject({ count: 230 });
  service.switches.splice(0, 1, { ...tooLong, match: "/api/documents?page=1&" });
  await expect(dispatch("docs.exportStart", {})).rejects.toThrow(
    "Не удалось получить список всех документов",
  );
  service.switches.length = 0;
  // Chosen ids are counted as given, without reading the list.
  expect(await dispatch("docs.exportStart", { ids: [5, 7] })).toMatchObject({ count: 2 });
  group.documents = [];
  await expect(dispatch("docs.exportStart", {})).rejects.toThrow("Нет документов для экспорта");
});

test("only archives of documents are taken for import", async () => {
  const { dispatch } = await startCommands();
  const path = join(temporaryFolder(), "a.zip");
  const preview = (bytes: string | Uint8Array) => {
    writeFileSync(path, bytes);
    return dispatch("docs.importPreview", { path });
  };
  // Fails while the zip is being read, before its entries are looked at.
  await expect(preview("text")).rejects.toThrow("not a zip: EOCD not found");
  const { zipArchives } = await import("./services.ts");
  const other = await zipArchives.writeZipEntries([{ name: "folder/doc_1.zip", data: "" }]);
  // Being a readable zip isn't enough: the preview asks for the manifest and at least one document
  // entry.
  await expect(preview(other)).rejects.toThrow(/^В этом архиве нет документов Korvan — распакуйте его/);
});
