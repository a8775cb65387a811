/*
 * Three tests run the client against a test service and check both what it returns and the body it
 * last sent, read from the end of service.log. The first takes one dialog from creation to
 * deletion, so its steps depend on their order and on the ids returned earlier. The second pins
 * the exact JSON of queued and blocking questions, and the third pauses runs through job scripts
 * before cancelling and resuming them.
 */
import { expect, test } from "vitest";
import type { Script } from "../../../../testing/service/Job.ts";
import { startClient } from "../../../../testing/startClient.ts";

test("a dialog grows, is shared and ends", async () => {
  const { service, savrionClient } = await startClient();
  const { id } = await savrionClient.createDialog({ title: "", mode: "auto" });
  // The empty title is missing because createDialog turns it into undefined, which JSON leaves
  // out; the access level is its default.
  expect(service.log.at(-1)?.body).toBe('{"mode":"auto","access_level":"group_members"}');
  await savrionClient.updateDialog(id, { title: "Сроки" });
  const question = await savrionClient.addDialogMessage(id, { role: "user", content: "Когда?" });
  expect(service.log.at(-1)?.body).toBe('{"role":"user","content":"Когда?"}');
  await savrionClient.updateDialogMessage(id, question.id, { content: "Когда отгрузка?" });
  const extra = await savrionClient.addDialogMessage(id, { role: "assistant", content: "…", sources: [] });
  await savrionClient.deleteDialogMessage(id, extra.id);
  // An array in toMatchObject must have the same length, so this also proves that the deleted
  // message is gone.
  expect(await savrionClient.getDialog(id)).toMatchObject({
    title: "Сроки",
    messages: [{ id: question.id, content: "Когда отгрузка?" }],
  });
  expect((await savrionClient.getDialogs({ limit: 1 })).items).toMatchObject([{ id, message_count: 1 }]);

  const [found] = await savrionClient.searchUsers("соколов");
  // Should the search find nobody, the fallback 0 fails the argument check, as the call with 0
  // below shows.
  await savrionClient.addDialogViewer(id, found?.id ?? 0);
  expect(await savrionClient.getDialogViewers(id)).toMatchObject([{ user_id: found?.id, role: "viewer" }]);
  expect(await savrionClient.removeDialogViewer(id, found?.id ?? 0)).toEqual({ removed: true });
  await expect(savrionClient.addDialogViewer(id, 0)).rejects.toThrow("dialogId/userId required");
  expect((await savrionClient.generateShareLink(id)).share_link_hash).toMatch(/^\w{32}$/);
  await savrionClient.deleteDialog(id);
  await expect(savrionClient.getDialog(id)).rejects.toMatchObject({ status: 404 });
});

test("questions carry exactly what was asked for", async () => {
  const { service, savrionClient } = await startClient();
  // Reads the log when called, so each expectation sees the request made just before it.
  const sent = () => JSON.parse(service.log.at(-1)?.body ?? "");
  const standard = { query: "?", mode: "agent_pattern", max_history_messages: 10 };

  await savrionClient.createQueuedQuery({ query: "?", dialogId: null });
  expect(sent()).toEqual(standard);
  await savrionClient.createQueuedQuery({ query: "?", tagIds: null, maxChapters: 5 });
  // The null tagIds stays null, and maxChapters alone brings in all five split fields, the other
  // four with their defaults.
  expect(sent()).toEqual({
    ...standard,
    tag_ids: null,
    split_subtasks: false,
    max_chapters: 5,
    analyze_doc_ids: [],
    modify_doc_ids: [],
    retrieval_granularity: "off",
  });
  await savrionClient.querySync({ query: "?", mode: "direct", dialogId: 4 });
  // Direct mode drops the mode itself along with the multi_stage and tag fields.
  expect(sent()).toEqual({ query: "?", dialog_id: 4, max_history_messages: 10 });
  const { answer } = await savrionClient.querySync({ query: "Какой срок поставки?" });
  expect(answer).toContain("Договор поставки № 118");
  expect(sent()).toMatchObject({ multi_stage: 1, tag_ids: [], tag_match_mode: "any" });
});

test("runs are stopped and resumed, and the graph is looked into", async () => {
  const { service, savrionClient, logged } = await startClient();
  const pause: Script = (job) => job.pause();
  service.groups.get("sales")?.scripts.push(pause, pause);
  const { job_id } = await savrionClient.createQueuedQuery({ query: "?" });
  await savrionClient.cancelQueuedQuery(job_id);
  const rest = await savrionClient.resumeQueuedRun(job_id);
  await savrionClient.cancelQueuedRun(rest.job_id);
  // The error must reach the caller and also be logged, under the short name cancelRun and not the
  // method's own name.
  await expect(savrionClient.cancelQueuedRun("none")).rejects.toMatchObject({ status: 404 });
  expect(logged()).toContain("[SavrionClient] cancelRun FAILED:,Client 404: Job not found");

  expect(await savrionClient.getTrace("t1")).toMatchObject({ trace_id: "t1" });
  expect(await savrionClient.getGraphTools()).toHaveLength(2);
  expect((await savrionClient.getGraphStats()).nodes).toBeGreaterThan(0);
  expect(await savrionClient.graphSearch({ query: "предоплаты" })).toMatchObject([{ document_id: 1 }]);
  expect((await savrionClient.getDocumentChunks(1)).chunks_count).toBeGreaterThan(2);
});
