/*
 * Merges uploads written by hand with downloads and documents read back from a test database, and
 * compares the whole list, its order included.
 */
import { expect, test } from "vitest";
import { openTestGroupDb } from "../../../../testing/openTestGroupDb.ts";
import { DocumentDownloadRepository } from "../../repositories/DocumentDownloadRepository.ts";
import { createDocumentRepository } from "../../repositories/DocumentRepository.ts";
import { mergeMyDocuments } from "./mergeMyDocuments.ts";

test("each document is listed once, under its newest title and when it was last at hand", async () => {
  const db = await openTestGroupDb();
  const documents = createDocumentRepository(async () => db);
  // This title differs from the "Акт" of both uploads, and has to win over it.
  const localId = await documents.upsertFromServer({ id: 7, uuid: "u7", title: "Акт, подписан" });
  // These times name no zone and count as UTC. Document 7 was opened after it was downloaded, so 5
  // March counts; 8 has no `opened_at` and falls back to its download on 4 March.
  await db.execAsync(`
    INSERT INTO document_downloads (server_document_id, local_uri, filename, downloaded_at, opened_at) VALUES
      (7, 'a', 'a.pdf', '2026-03-02 09:00:00', '2026-03-05 10:00:00'),
      (8, 'b', 'b.pdf', '2026-03-04 10:00:00', NULL)`);
  const upload = {
    state: "uploaded",
    pages: 0,
    has_session: 0,
    created_at: "2026-03-01T10:00:00.000Z",
  } as const;

  // Document 7 comes twice, and the later entry, id 1, gives the row its session and 3 pages. The
  // "?" cannot be read as a time, which makes `ts` 0 and puts that row last.
  const rows = mergeMyDocuments({
    uploads: [
      { ...upload, id: 3, title: "Новый", state: "pending", server_document_id: null, created_at: "?" },
      { ...upload, id: 2, title: "Акт", server_document_id: 7 },
      { ...upload, id: 1, title: "Акт", server_document_id: 7, has_session: 1, pages: 3 },
    ],
    downloads: await new DocumentDownloadRepository(async () => db).allForDisplay(),
    documents: await documents.getAll(),
  });

  // `Date.UTC` counts months from 0, so 2 is March.
  const day = (date: number) => Date.UTC(2026, 2, date, 10);
  expect(rows).toEqual([
    {
      key: "srv-7",
      kind: "scan",
      uploadId: 1,
      serverId: 7,
      title: "Акт, подписан",
      localId,
      state: "uploaded",
      pages: 3,
      ts: day(5),
    },
    { key: "srv-8", kind: "opened", serverId: 8, title: "b.pdf", localId: null, filesize: 0, ts: day(4) },
    {
      key: "up-3",
      kind: "uploaded",
      uploadId: 3,
      serverId: null,
      title: "Новый",
      localId: null,
      state: "pending",
      pages: 0,
      ts: 0,
    },
  ]);
});
