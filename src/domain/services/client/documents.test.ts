/*
 * One test takes a document of the test service through listing, editing, tagging, processing and
 * deletion, then reads the feed and checks two refused calls. Each step builds on the state left
 * by the one before, and the last log entry shows the exact address or body sent.
 */
import { expect, test } from "vitest";
import { startClient } from "../../../../testing/startClient.ts";

test("documents are listed, changed, tagged and processed", async () => {
  const { service, savrionClient } = await startClient();
  const last = () => service.log.at(-1);
  const page = await savrionClient.listDocuments({
    search: "отчёт по",
    status: "processed,failed",
    sortOrder: "asc",
  });
  expect(page).toMatchObject({
    total: 1,
    items: [{ id: 2, title: "Отчёт по воронке продаж за ноябрь 2026" }],
  });
  // The sort_by key is absent because sortBy was not given; an unset option never reaches the
  // address.
  expect(last()?.path).toBe(
    "/g/sales/api/documents?page=1&limit=50&search=%D0%BE%D1%82%D1%87%D1%91%D1%82+%D0%BF%D0%BE&status=processed%2Cfailed&sort_order=asc",
  );

  await savrionClient.updateDocument(2, { title: "Воронка", description: null });
  // The null description is sent, while content, not mentioned in the call, is left out.
  expect(last()?.body).toBe('{"title":"Воронка","description":null}');
  expect(await savrionClient.getDocument(2)).toMatchObject({ title: "Воронка", description: null });
  await savrionClient.addDocumentTags(2, [7]);
  await savrionClient.removeDocumentTag(2, 5);
  expect((await savrionClient.getDocumentTags(2)).items).toMatchObject([{ name: "Цены" }]);

  await savrionClient.reprocessDocument(2);
  await savrionClient.fastReprocessDocument(2);
  await savrionClient.autoTagDocument(2);
  // Three processing requests for the same document show up as a single pending entry.
  expect((await savrionClient.listDocuments()).processing_status).toEqual({ 2: [{ status: "pending" }] });
  expect(await savrionClient.cancelDocumentsProcessing(["2", "x"])).toMatchObject({ jobs_cancelled: 1 });
  // "x" is not a number and was dropped, and "2" went out as a number.
  expect(last()?.body).toBe('{"document_ids":[2]}');

  expect((await savrionClient.getDocumentTrace(2)).steps[0]?.status).toBe("success");
  expect((await savrionClient.getDocumentExtractedText(2)).text).toContain("Воронка продаж, ноябрь 2026");
  await savrionClient.deleteDocument(2);
  await expect(savrionClient.getDocument(2)).rejects.toMatchObject({ status: 404 });

  const feed = await savrionClient.getFeed();
  expect(new Set(feed.items.map((item) => item.content_type)).size).toBe(3);
  expect(last()?.path).toBe("/g/sales/api/feed?type=all&sort_by=created&sort_order=desc&page=1&limit=30");

  // Both refusals carry the wording of the argument check, without the "Client 400:" prefix.
  const refused = { name: "ClientError", status: 400 };
  await expect(savrionClient.addDocumentTags(1, [])).rejects.toMatchObject({
    ...refused,
    message: "tag_ids[] required",
  });
  await expect(savrionClient.updateDocument("", {})).rejects.toMatchObject({
    ...refused,
    message: "serverId required",
  });
});
