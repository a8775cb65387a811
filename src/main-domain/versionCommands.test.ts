/*
 * Runs the version and processing commands against the sample service and looks at both sides
 * afterwards. The tests begin with a synced sales group whose first document has two versions.
 * Commands mostly take local ids, while the service keeps its own, so the setup hands out both.
 * The service's request log, its switched failures and the collected events show what a command
 * did besides its answer.
 */
import { expect, test } from "vitest";
import { addVersion } from "../../testing/service/documents.ts";
import { tagsOf } from "../../testing/service/tags.ts";
import { startCommands } from "../../testing/startCommands.ts";

/** The sales group, synced, with a second version of its first document. */
async function startVersions() {
  const domain = await startCommands();
  const { documents, documentSync, withWindowGroup, service } = domain;
  const group = service.groups.get("sales");
  const [document, other] = group?.documents ?? [];
  if (!group || !document || !other) throw new Error("The sample groups have changed");
  // "Смета" in windows-1251.
  const bytes = Buffer.from([0xd1, 0xec, 0xe5, 0xf2, 0xe0]);
  addVersion(document, { filename: "смета.txt", type: "text/plain", bytes }, "upload", null);
  // The local documents belong to the group of the window, so pulling and looking up must run
  // inside it.
  const inSales = <Result>(task: () => Promise<Result>) => withWindowGroup("sales", task);
  await inSales(documentSync.pull);
  // Works only after the pull, which brings the local rows. A missing row gives 0, which
  // `docs.versionText` refuses as no id.
  const idOf = async ({ id }: { id: number }) => (await inSales(() => documents.getByServerId(id)))?.id ?? 0;
  return { ...domain, group, document, inSales, id: await idOf(document), otherId: await idOf(other) };
}

test("earlier files of a document can be read, compared, brought back and deleted", async () => {
  const { dispatch, document, id, events, service } = await startVersions();
  expect(await dispatch("docs.versions", { id })).toMatchObject({
    total: 2,
    items: [{ is_current: true }, {}],
  });
  expect(await dispatch("docs.versionText", { id, version: 2 })).toEqual({
    text: "Смета",
    filename: "смета.txt",
  });
  expect(await dispatch("docs.versionDiff", { id, from: 1, to: 2 })).toMatchObject({ added: 1 });
  // The download takes the server's id, unlike its neighbours, which take the local one.
  const download = { serverId: document.id, version: 2 };
  expect(await dispatch("docs.versionDownload", download)).toMatchObject({
    filename: "смета (v2).txt",
    revealed: true,
  });
  // Reading, comparing and downloading change nothing, so no window is told of anything.
  expect(events).toEqual([]);

  // Kept for the comparison below: restoring adds version 1 once more at the end, as version 3.
  const [first] = document.versions;
  // The file is back; that its row could not be read is no failure of this.
  service.switches.push({ match: `GET /g/sales/api/documents/${document.id}`, times: 1, status: 500 });
  await dispatch("docs.versionRestore", { id, version: 1 });
  expect(document.versions.at(-1)?.bytes).toEqual(first?.bytes);
  // `splice(0)` also empties the list, so the count at the end of the test covers just the
  // commands that follow.
  expect(events.splice(0)).toEqual([{ kind: "docs-updated", payload: {}, group: "sales" }]);

  // Of versions 1, 2 and 3 two remain. The newest one, 3, is then refused by the service.
  expect(await dispatch("docs.versionDelete", { id, version: 2 })).toEqual({ deleted: 2, remaining: 2 });
  await expect(dispatch("docs.versionDelete", { id, version: 3 })).rejects.toThrow("Нельзя удалить версию");
  const refs = [{ file_version: 1, edit_index: 0 }];
  expect(await dispatch("docs.undoEdits", { id, refs })).toMatchObject({ skipped: refs });
  // The one event comes from `docs.undoEdits`, which refreshes the document even though its edit
  // was skipped; deleting a version announces nothing.
  expect(events).toHaveLength(1);
});

test("a version without a text, a document that is only here and none at all are refused in words", async () => {
  const { dispatch, documents, inSales, document, id } = await startVersions();
  // This becomes version 3: it has bytes, but a byte order mark and white space leave nothing
  // after trimming.
  addVersion(
    document,
    { filename: "пусто.txt", type: "text/plain", bytes: Buffer.from("\uFEFF \n") },
    "upload",
    null,
  );
  // Turns a rejection into its message. Should the command succeed, its result object comes
  // through and fails the comparison with a string.
  const refusal = (version: { id: number; version: number }) =>
    dispatch("docs.versionText", version).catch(({ message }) => message);
  expect(await refusal({ id, version: 3 })).toBe("Файл версии не содержит текста");
  const { id: unsentId } = await inSales(() => documents.create({ title: "Черновик" }));
  expect(await refusal({ id: unsentId, version: 1 })).toBe("Документ не синхронизирован с сервером");
  expect(await refusal({ id: 999, version: 1 })).toBe("Документ не найден");
  // One document was never sent and the other doesn't exist, so no server id is left to cancel.
  expect(await dispatch("docs.cancelProcessingMany", { ids: [unsentId, 999] })).toMatchObject({
    noServerDocs: true,
  });
});

test("processing is started and stopped for one document and for many at once", async () => {
  const { dispatch, documents, inSales, group, document, id, otherId, service } = await startVersions();
  await dispatch("docs.reprocess", { id });
  await dispatch("docs.fastReprocess", { id: otherId });
  // Both documents must go to the server in a single request, hence exactly one more entry in the
  // log.
  const asked = service.log.length;
  expect(await dispatch("docs.cancelProcessingMany", { ids: [otherId, id] })).toMatchObject({
    documents: 2,
    jobs_cancelled: 2,
  });
  expect(service.log).toHaveLength(asked + 1);

  const [tag] = group.tags;
  // The text names an existing tag, so that the service has something to find.
  document.content = `О чём: ${tag?.name}`;
  await dispatch("docs.autoTag", { id });
  // Read from the local store, then compared with the service's own tags in sorted order, since
  // the order of either list doesn't matter.
  const names = (await inSales(() => documents.getTags(id))).map(({ name }) => name);
  expect(names.toSorted()).toEqual(
    tagsOf(group, "documents", document.id)
      .map(({ name }) => name)
      .toSorted(),
  );
  expect(names).toContain(tag?.name);
});
