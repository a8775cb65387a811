/*
 * These tests cover document versions, export and import of archives, and downloads to memory and
 * to disk. Most run against the test service, whose switches force a status, a header or a broken
 * connection. The last one needs control over single pieces of a body, so it starts its own HTTP
 * server and moves a fake clock by hand.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, onTestFinished, test, vi } from "vitest";
import { connectClient } from "../../../../testing/connectClient.ts";
import { startClient } from "../../../../testing/startClient.ts";
import { temporaryFolder } from "../../../../testing/temporaryFolder.ts";

test("a document has a history that can be read, compared and taken back", async () => {
  const { service, savrionClient } = await startClient();
  const fileOf = (text: string) => ({ name: "План.txt", buffer: Buffer.from(text), mimeType: "text/plain" });
  const { id } = await savrionClient.createDocument({ file: fileOf("раз\nдва") });
  await savrionClient.uploadDocumentFile(id, { file: fileOf("раз\nтри") });
  // The two texts share their first line, so one line counts as added and one as removed.
  expect(await savrionClient.getDocumentVersionDiff(id, 1, 2)).toMatchObject({ added: 1, removed: 1 });
  await savrionClient.restoreDocumentVersion(id, 1);
  expect(service.log.at(-1)?.body).toBe('{"scope":"version","version":1}');
  // Restoring version 1 does not rewind the history but adds version 3 as the current one. The two
  // empty objects only demand that there are three entries in all.
  expect(await savrionClient.getDocumentVersions(id)).toMatchObject({
    items: [{ file_version: 3, reason: "after_restore", is_current: true }, {}, {}],
  });
  // Version 3 is the current state, which the service refuses to delete.
  await expect(savrionClient.deleteDocumentVersion(id, 3)).rejects.toThrow(
    "Client 400: Нельзя удалить версию текущего состояния",
  );
  const old = await savrionClient.downloadDocumentVersionBuffer(id, 2);
  expect(old.buffer.toString()).toBe("раз\nтри");
  // Versions 1 and 3 are left.
  expect(await savrionClient.deleteDocumentVersion(id, 2)).toEqual({ deleted: 2, remaining: 2 });
  const refs = [{ file_version: 1, edit_index: 0 }];
  expect(await savrionClient.undoDocumentEdits(id, refs)).toMatchObject({ undone: [], skipped: refs });
  // Versions count from 1, so 0 is treated as missing.
  await expect(savrionClient.downloadDocumentVersionBuffer(id, 0)).rejects.toThrow("version required");
});

test("documents leave as an archive and come back", async () => {
  const { service, savrionClient } = await startClient();
  const { job_id } = await savrionClient.exportDocuments([1, 2]);
  expect(service.log.at(-1)?.body).toBe('{"document_ids":[1,2],"mode":"all"}');
  expect(await savrionClient.getExportStatus(job_id)).toMatchObject({ status: "done" });
  const archive = await savrionClient.downloadExportBuffer(job_id);
  expect(archive).toMatchObject({ filename: `export-${job_id}.zip`, mimeType: "application/zip" });
  expect(await savrionClient.importArchiveBuffer(archive.buffer, "Архив.zip")).toMatchObject({ imported: 2 });
  // The name is not ASCII, so it is sent percent-encoded in the filename* form.
  expect(service.log.at(-1)?.body).toContain(
    `name="file"; filename*=UTF-8''${encodeURIComponent("Архив.zip")}\r\nContent-Type: application/zip\r\n`,
  );

  await expect(savrionClient.importArchiveBuffer(Buffer.from("no"), "x.zip")).rejects.toMatchObject({
    name: "ClientError",
    status: 400,
    message: "Нужен ZIP-архив, экспортированный из Korvan",
  });
  await expect(savrionClient.exportDocuments([])).rejects.toThrow("document_ids[] required");
});

test("each transfer fails in its own words, after one new sign-in", async () => {
  const { service, savrionClient } = await startClient();
  // Functions rather than promises, so that each row of the table below starts a fresh transfer.
  const transfers = {
    file: () => savrionClient.downloadDocumentBuffer(1),
    toDisk: () => savrionClient.downloadDocument(1),
    archive: () => savrionClient.downloadExportBuffer("j"),
    import: () => savrionClient.importArchiveBuffer(Buffer.from(""), "x.zip"),
  };
  for (const [transfer, status, name, message] of [
    ["file", 401, "AuthError", "Download failed after re-login"],
    ["toDisk", 401, "AuthError", "Download failed after re-login"],
    ["archive", 401, "AuthError", "Export download failed after re-login"],
    ["import", 401, "AuthError", "Import failed after re-login"],
    ["file", 500, "ClientError", "Download 500"],
    ["toDisk", 404, "ClientError", "Download 404"],
    ["archive", 409, "ClientError", "Архив ещё не готов — попробуйте через минуту"],
    ["archive", 500, "ClientError", "Export download 500"],
    ["import", 500, "ClientError", "Импорт не удался (500): full"],
  ] as const) {
    // Replaces the switch of the previous row, so only one is in force at a time.
    service.switches.splice(0, 1, { match: "/api/documents", status, body: '{"detail":"full"}' });
    // Emptied so that the count at the end of the loop covers this row alone.
    service.log.length = 0;
    await expect(transfers[transfer]()).rejects.toMatchObject({
      name,
      status: name === "AuthError" ? undefined : status,
      message,
    });
    // After a 401 there are three requests: the first try, the sign-in and the second try. Any
    // other status fails at once with one.
    expect(service.log).toHaveLength(status === 401 ? 3 : 1);
  }
});

// The rows show in turn that the first name in the header wins, that double encoding is undone,
// that a third layer stays ("я" encoded three times ends as %D1%8F), that a name with a broken
// escape is kept whole, and that a header without a name gives the default.
test.each([
  [`attachment; filename="plain.pdf"; filename*=UTF-8''${encodeURIComponent("Имя.pdf")}`, "plain.pdf"],
  [`attachment; filename*=utf-8''${encodeURIComponent(encodeURIComponent("Имя.pdf"))}`, "Имя.pdf"],
  [`attachment; FILENAME=${encodeURIComponent(encodeURIComponent(encodeURIComponent("я")))}`, "%D1%8F"],
  ["attachment; filename=100%25%zz.pdf", "100%25%zz.pdf"],
  ["attachment", "document-1"],
])("the header %s names the file %s", async (disposition, filename) => {
  const { service, savrionClient } = await startClient();
  const headers = { "Content-Disposition": disposition, "Set-Cookie": "other=1" };
  service.switches.push({ match: "/download", status: 200, body: "x", headers });
  expect(await savrionClient.downloadDocumentBuffer(1)).toMatchObject({
    filename,
    mimeType: "application/octet-stream",
  });
  // The cookie other=1 from the answer was not stored, because downloads are sent with keepsCookie
  // set to false.
  expect(await savrionClient.activeSessionCookie()).toBeNull();
});

test("a download to disk leaves a file only when it succeeds", async () => {
  const { service, savrionClient, files } = await startClient();
  const { uri, filename, size } = await savrionClient.downloadDocument(3);
  expect(filename).toBe("Прайс 2027-1.txt");
  expect(await files.readAsStringAsync(uri)).toContain("Анкер клиновой");
  // The size is the text of the content-length header, hence the conversion.
  expect((await files.getInfoAsync(uri)).size).toBe(Number(size));

  service.switches.push({ match: "/download", fault: "drop-in-body" });
  await expect(savrionClient.downloadDocument(3)).rejects.toMatchObject({
    name: "NetworkError",
    message: "Download failed: terminated",
  });
  // Only the file of the first download is there; what the broken one had written was deleted.
  expect(await files.readDirectoryAsync(files.cacheDirectory)).toHaveLength(1);

  service.switches.splice(0, 1, { match: "/download", status: 200, body: "x" });
  await savrionClient.downloadDocument("../../../outside");
  // The slashes in the id are encoded in the file name, so the second file also lands in the cache
  // folder.
  expect(await files.readDirectoryAsync(files.cacheDirectory)).toHaveLength(2);
  // The refusal reads "id required", which is not the "serverId required" of the first check.
  await expect(savrionClient.downloadDocument("..")).rejects.toThrow("id required");
});

test("a slow download that moves on is not cut, one that stands still is", async () => {
  // Only these two functions are faked, so the network and the disk keep working while the clock
  // moves by hand.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const server = createServer(async (request, response) => {
    for (let piece = 1; piece <= 3; piece++) {
      response.write("piece");
      // Waits until the piece is on disk before time moves on; otherwise the 40 seconds could pass
      // before the download had noticed its progress.
      await expect.poll(sizeOnDisk, { timeout: 20_000 }).toBe(piece * "piece".length);
      // Three steps make 120 seconds in all, twice the limit, but never more than 40 without a new
      // piece.
      vi.advanceTimersByTime(40_000);
    }
    // Document 1 ends here. For any other the clock moves another 40 seconds, which makes 80
    // without a byte and exceeds the 60 allowed.
    if (request.url?.includes("/documents/1/")) response.end();
    else vi.advanceTimersByTime(40_000);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => {
    // The answer for document 2 is never ended, so its connection has to be cut for the server to
    // close.
    server.closeAllConnections();
    server.close();
  });
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const { savrionClient, files } = await connectClient({ origin, dataFolder: temporaryFolder() });
  // Looks at the first file in the cache folder only, and gives undefined while there is none.
  async function sizeOnDisk() {
    const [name] = await files.readDirectoryAsync(files.cacheDirectory);
    return name && (await files.getInfoAsync(files.cacheDirectory + name)).size;
  }

  const { uri } = await savrionClient.downloadDocument(1);
  expect(await files.readAsStringAsync(uri)).toBe("piece".repeat(3));
  // Without this, sizeOnDisk could measure the finished file during the second download.
  await files.deleteAsync(uri);
  await expect(savrionClient.downloadDocument(2)).rejects.toThrow("Превышено время загрузки файла (60 с)");
});
