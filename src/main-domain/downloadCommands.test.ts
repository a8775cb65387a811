/*
 * Checks what the commands make of a document's file: saved and opened copies, its text, and the
 * way back to a conference. `startWithDocument` creates the document on the server, pulls it here
 * and returns both ids; the download command takes `serverId`, the text and transcript commands
 * `localId`. The tests then look at what `desktop` has recorded as opened or shown, and at the
 * files themselves. Entries in `service.switches` make chosen requests fail, and `inSales` runs
 * direct calls within the group.
 */
import { readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { PDF } from "@libpdf/core";
import { expect, test, vi } from "vitest";
import { makePdf } from "../../testing/makePdf.ts";
import { startCommands } from "../../testing/startCommands.ts";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";

/** The commands, with a document of this file in both places: "sales" and its mirror here. */
async function startWithDocument(file: { name: string; bytes: string | Uint8Array; title: string }) {
  // Stubbed before the commands start, so that temporary files land in a folder of this test; on
  // POSIX systems Node's `tmpdir()` reads TMPDIR.
  vi.stubEnv("TMPDIR", temporaryFolder());
  const domain = await startCommands();
  const inSales = <Result>(run: () => Promise<Result>) => domain.withWindowGroup("sales", run);
  const upload = {
    name: file.name,
    buffer: Buffer.from(file.bytes),
    mimeType: "application/octet-stream",
  };
  const { id } = await inSales(() =>
    domain.savrionClient.createDocument({ file: upload, title: file.title }),
  );
  // Creating goes to the server only; without this pull there is no row here and no local id.
  await inSales(() => domain.documentSync.pull());
  const row = await inSales(() => domain.documents.getByServerId(Number(id)));
  if (!row) throw new Error("The document is not here");
  return { ...domain, inSales, serverId: Number(id), localId: row.id };
}

test("a saved document bears its title, outside and inside; its versions stay as they were", async () => {
  const bytes = makePdf([[{ text: "Akt", y: 700 }]], { title: "scan0001" });
  const title = "Акт: май/июнь.pdf";
  const { dispatch, desktop, serverId } = await startWithDocument({ name: "scan 1.PDF", bytes, title });

  // Two saves at once compete for the same name, and either may finish first, hence the sorting.
  const downloads = await Promise.all(
    [1, 2].map(() => dispatch("docs.downloadFile", { serverId, mode: "save" })),
  );
  const names = downloads.map(({ filename }) => filename).sort();
  // In the file name the colon and the slash become "-", and the title's own ".pdf" isn't doubled.
  // The title inside the PDF keeps both signs and loses the ending.
  expect(names).toEqual(["Акт- май-июнь (1).pdf", "Акт- май-июнь.pdf"]);
  expect(desktop.shownFiles.map((path) => basename(path)).sort()).toEqual(names);
  for (const path of desktop.shownFiles) {
    expect((await PDF.load(readFileSync(path))).getTitle()).toBe("Акт: май/июнь");
  }

  // A version is named after the uploaded file, with its number and a lower-case extension, and
  // its bytes are not touched, so the old inner title stays.
  const version = await dispatch("docs.downloadFile", { serverId, version: 1 });
  expect(version.filename).toBe("scan 1 (v1).pdf");
  expect(readFileSync(join(desktop.downloadsFolder, version.filename))).toEqual(bytes);
});

test("each content of a document opens at a path of its own, and what the user changes there stays", async () => {
  const pdfOf = (pageCount: number) => makePdf(Array.from({ length: pageCount }, () => []));
  const file = { name: "scan.pdf", bytes: pdfOf(1), title: "Акт" };
  const { dispatch, desktop, serverId, inSales, savrionClient } = await startWithDocument(file);
  const open = async () => {
    const { filename } = await dispatch("docs.downloadFile", { serverId, mode: "open" });
    const path = desktop.openedFiles.at(-1) ?? "";
    return { path, filename, pageCount: (await PDF.load(readFileSync(path))).getPageCount() };
  };
  const first = await open();
  expect(first).toMatchObject({ filename: "Акт.pdf", pageCount: 1 });
  // 0o222 holds the write bits of owner, group and others: a mode of 0o444 gives 0, while 0o644
  // gives 0o200 and would fail here.
  const isWritable = Boolean(statSync(first.path).mode & 0o222);
  expect(isWritable).toBe(false);
  expect(await open()).toEqual(first);

  // As a program does that puts a new file in the place of the old one.
  rmSync(first.path);
  writeFileSync(first.path, "Правка");
  const second = await open();
  // The path no longer holds the server's content, so a fresh copy gets the name with "(1)" and
  // the edit survives. Opening again reuses that copy instead of making another.
  expect(second).toMatchObject({ filename: "Акт (1).pdf", pageCount: 1 });
  expect(await open()).toEqual(second);
  expect(readFileSync(first.path, "utf8")).toBe("Правка");

  const newer = { name: "scan.pdf", buffer: Buffer.from(pdfOf(2)), mimeType: "application/pdf" };
  await inSales(() => savrionClient.uploadDocumentFile(serverId, { file: newer }));
  // New bytes under the same file name get the plain "Акт.pdf" back at another path; the copies of
  // the old content are no obstacle.
  const third = await open();
  expect(third).toMatchObject({ filename: "Акт.pdf", pageCount: 2 });
  expect(third.path).not.toBe(first.path);
});

test("the system opens documents only", async () => {
  const file = { name: "Отчёт.sh", bytes: "rm -r ~", title: "Отчёт" };
  const { dispatch, desktop, serverId } = await startWithDocument(file);
  // The current file and a stored version are both refused, but each is still saved and shown, so
  // the user has it despite the error.
  for (const version of [undefined, 1]) {
    const opening = dispatch("docs.downloadFile", { serverId, version, mode: "open" });
    await expect(opening).rejects.toThrow("Не удалось открыть файл: ");
  }
  expect(desktop.openedFiles).toEqual([]);
  expect(desktop.shownFiles.map((path) => basename(path))).toEqual(["Отчёт.sh", "Отчёт (v1).sh"]);
});

test("the system need not say that it has opened a document", async () => {
  const file = { name: "budget.ods", bytes: "…", title: "Смета" };
  const { dispatch, desktop, serverId, installHost } = await startWithDocument(file);
  const open = () => dispatch("docs.downloadFile", { serverId, mode: "open" });
  installHost({ ...desktop, openPath: () => Promise.reject(new Error("нет программы")) });
  await expect(open()).rejects.toThrow("Не удалось открыть файл: нет программы");

  // False is no proof of failure: the command still reports the document as opened, and only a
  // rejection counts as an error.
  installHost({ ...desktop, openPath: async () => false });
  expect(await open()).toEqual({ opened: true, filename: "Смета.ods" });
});

test("a lost document is told from a lost line", async () => {
  const file = { name: "a.txt", bytes: "Текст", title: "Заметка" };
  const { dispatch, service, serverId } = await startWithDocument(file);
  const save = () => dispatch("docs.downloadFile", { serverId });
  service.switches.push({ match: "/download", times: 1, status: 404 });
  await expect(save()).rejects.toThrow("Документ не найден на сервере — возможно, он был удалён.");
  service.switches.push({ match: "/download", times: 1, fault: "drop-in-body" });
  await expect(save()).rejects.toThrow("Нет соединения с сервером");
  await expect(dispatch("docs.downloadFile", {})).rejects.toThrow("serverId required");
});

test("the text of a document comes from the best place that has it", async () => {
  const file = { name: "a.txt", bytes: "Старый текст", title: "Заметка" };
  const { dispatch, service, savrionClient, documentSync, documents, inSales, serverId, localId } =
    await startWithDocument(file);
  const read = () => dispatch("docs.textContent", { id: localId });

  // An empty text from the server counts as an answer; only the 404 set next, which stays on for
  // the rest of the test, sends the command to the file itself.
  expect(await read()).toEqual({ text: "", source: "server" });
  service.switches.push({ match: "/extracted-text", status: 404 });
  expect(await read()).toEqual({ text: "Старый текст", source: "download" });

  await inSales(() => savrionClient.updateDocument(serverId, { content: "Старый текст" }));
  await inSales(() => documentSync.pull());
  expect(await read()).toEqual({ text: "Старый текст", source: "local" });
  // One byte per letter and not valid UTF-8, so the reader has to recognise the older encoding to
  // get "Новый".
  const inWindows1251 = Buffer.from("CDEEE2FBE9", "hex");
  const newer = { name: "a.txt", buffer: inWindows1251, mimeType: "text/plain" };
  await inSales(() => savrionClient.uploadDocumentFile(serverId, { file: newer }));
  expect(await read()).toEqual({ text: "Новый", source: "version" });

  const unsent = await inSales(() => documents.create({ title: "Черновик" }));
  expect(await dispatch("docs.textContent", unsent)).toEqual({ text: "", source: "not-available" });
});

test("without the server a document has the text that came with its row", async () => {
  const file = { name: "a.docx", bytes: "", title: "Договор" };
  const { dispatch, service, savrionClient, documentSync, inSales, serverId, localId } =
    await startWithDocument(file);
  const read = () => dispatch("docs.textContent", { id: localId });
  await service.goAway();
  // No text is stored here yet, so the failure is passed on; once the pulled row has one, the same
  // call needs no server.
  await expect(read()).rejects.toThrow("Нет соединения с сервером");
  await service.comeBack();
  await inSales(() => savrionClient.updateDocument(serverId, { content: "Предмет договора" }));
  await inSales(() => documentSync.pull());
  await service.goAway();
  expect(await read()).toEqual({ text: "Предмет договора", source: "local" });
});

test("a transcript leads back to its conference", async () => {
  const file = { name: "a.txt", bytes: "Запись", title: "Планёрка" };
  const { dispatch, conferences, inSales, serverId, localId } = await startWithDocument(file);
  expect(await dispatch("docs.transcriptSource", { id: localId })).toEqual({ conference: null });
  const { id } = await inSales(() => conferences.create({ title: "Планёрка" }));
  // The recording names the transcript by the server's id, while the command is asked with the
  // local one, so the lookup has to go through the row.
  const recording = { id: 1, started_at: "2026-03-02T09:00:00Z", transcript: { document_id: serverId } };
  await inSales(() => conferences.replaceRecordings(id, [recording]));
  expect(await dispatch("docs.transcriptSource", { id: localId })).toEqual({
    conference: {
      id,
      serverId: null,
      title: "Планёрка",
      status: "upcoming",
      recordingStartedAt: recording.started_at,
    },
  });
});

test("what was sent from this computer is listed, with the document that it became", async () => {
  const { dispatch } = await startCommands();
  const path = join(temporaryFolder(), "Смета.txt");
  writeFileSync(path, "Итого");
  await dispatch("docs.uploadFiles", { files: [{ path, title: "Смета" }] });
  // The numeric `localId` shows that the upload has already been joined to a row here.
  expect(await dispatch("mydocs.list")).toMatchObject({
    rows: [{ kind: "uploaded", title: "Смета", state: "uploaded", localId: expect.any(Number) }],
  });
});
