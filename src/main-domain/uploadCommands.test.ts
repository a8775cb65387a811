/*
 * Runs the upload commands against a test service that can go away, answer late or break off, and
 * compares what has arrived there with what is left in the queue. Files reach the queue in two
 * ways: through docs.uploadFiles, as from the window, or by a row that the test enqueues itself to
 * set up a certain state. A pass over the queue then sends them, and each test looks at the titles
 * on the server, the rows that still wait and, in some, the events.
 */
import { randomUUID } from "node:crypto";
import { existsSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { startCommands } from "../../testing/startCommands.ts";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";

/** Both groups on their service, and a folder of the user with some files. */
async function startUploads() {
  const domain = await startCommands();
  const { dispatch, service, withWindowGroup, uploadsQueue, uploads } = domain;
  const folder = temporaryFolder();
  const file = (name: string) => {
    const path = join(folder, name);
    // The content names its file, so the bytes that arrive can be matched with it.
    writeFileSync(path, `Содержание ${name}`);
    return { path, name };
  };
  // Only what has come since the start: as many documents as the group had then are cut off the
  // front.
  const titles = (group = "sales") =>
    service.groups
      .get(group)
      ?.documents.map(({ title }) => title)
      .slice(titlesBefore.get(group)) ?? [];
  const titlesBefore = new Map([...service.groups].map(([name, { documents }]) => [name, documents.length]));
  const inSales = <Result>(task: () => Promise<Result>) => withWindowGroup("sales", task);
  // Asks for the active group, without inSales, so a test that has switched the group must switch
  // back first. The newest row comes first.
  const waiting = async () =>
    (await dispatch("docs.uploadsState")).rows.map(({ state, title }) => [title, state]);
  // Puts a row straight into the queue, past docs.uploadFiles. Its file name is made from the
  // title, not from the path.
  const enqueue = (path: string, title: string) =>
    inSales(() =>
      uploads.enqueue({ uuid: randomUUID(), title, pdfFilename: `${title}.pdf`, pdfCacheUri: path }),
    );
  return {
    ...domain,
    folder,
    file,
    titles,
    inSales,
    waiting,
    enqueue,
    pass: () => inSales(() => uploadsQueue.processAll()),
  };
}

const isUpload = ({ method, path }: { method: string; path: string }) =>
  method === "POST" && path.endsWith("/api/documents");

test("each chosen file is sent or says why not, in its place", async () => {
  const { dispatch, file, titles, service, events, documents, inSales, waiting, folder } =
    await startUploads();
  const empty = join(folder, "скан.pdf");
  writeFileSync(empty, "");
  // The fifth file has the title of the first, which is there by then, and is refused. The last
  // has neither name nor title, and gets both from its path.
  const results = await dispatch("docs.uploadFiles", {
    files: [
      { ...file("счёт.doc"), title: "Счёт за март" },
      { name: "без пути.pdf" },
      { path: join(folder, "исчез.pdf") },
      { path: empty },
      { ...file("копия.txt"), title: "Счёт за март" },
      { path: file("смета.pdf").path },
    ],
  });

  // Without a path even a given name is not shown: the second answer says "(без пути)".
  expect(results).toEqual([
    { name: "счёт.doc", ok: true, serverId: expect.any(Number) },
    { name: "(без пути)", ok: false, error: "не указан путь файла" },
    { name: "исчез.pdf", ok: false, error: expect.stringContaining("ENOENT") },
    { name: "скан.pdf", ok: false, error: expect.stringContaining("Файл пуст") },
    {
      name: "копия.txt",
      ok: false,
      error: expect.stringContaining("уже есть документ с названием «Счёт за март»"),
    },
    { name: "смета.pdf", ok: true, serverId: expect.any(Number) },
  ]);
  expect(titles()).toEqual(["Счёт за март", "смета.pdf"]);
  // Two documents have arrived, so the last but one is the first file.
  const sent = service.groups.get("sales")?.documents.at(-2)?.versions[0];
  expect(sent).toMatchObject({ type: "application/ms-word", filename: "счёт.doc" });
  expect(sent?.bytes.toString()).toBe("Содержание счёт.doc");
  expect(await inSales(() => documents.search("Счёт за март"))).toHaveLength(1);
  // The refused files were answered to a page that is still there, so no rows are kept for them.
  expect(await waiting()).toEqual([]);
  // The queue has changed, then the list.
  const event = { kind: "docs-updated", payload: {}, group: "sales" };
  expect(events.splice(0)).toEqual([event, event]);
  // Nothing is sent this time, so the list is not refreshed and only the event of the queue comes.
  await dispatch("docs.uploadFiles", { files: [{ path: join(folder, "исчез.pdf") }] });
  expect(events).toEqual([event]);
  expect(await dispatch("docs.uploadFiles", {})).toEqual([]);
});

test("of each chosen file is told whether the group has it, under which title, or another one with its title", async () => {
  const { dispatch, folder, service } = await startUploads();
  const columns = "Материал;Остаток";
  const suggest = async (name: string) => {
    const path = join(folder, name);
    // All files get the same bytes: their first line gives them the same title, and their size is
    // equal, so only the file name can tell them apart.
    writeFileSync(path, `${columns}\nФанера;36`);
    return (await dispatch("docs.suggestNames", { files: [{ path }] }))[0];
  };
  const first = await suggest("Остатки 29 декабря.csv");
  expect(first).toMatchObject({ title: columns, inGroup: null });
  const second = await suggest("Остатки 5 января.csv");
  // Under the suggested title the second file would clash with the first, so it gets one of its
  // own, which later suggestions for it have to repeat.
  const files = [first, { ...second, title: "Остатки в январе" }].map((file) => ({ ...file }));

  const expectKnown = async () => {
    expect(await suggest("Остатки 29 декабря.csv")).toMatchObject({ title: columns, inGroup: "file" });
    const other = { title: "Остатки в январе", inGroup: "file" };
    expect(await suggest("Остатки 5 января.csv")).toMatchObject(other);
    // This file is in neither place, but its title is that of the first one.
    expect(await suggest("Остатки 12 января.csv")).toMatchObject({ title: columns, inGroup: "title" });
  };
  // While the service is away both files are known from the queue alone. After the retry the same
  // answers have to come from the group's documents.
  await service.goAway();
  await dispatch("docs.uploadFiles", { files });
  await expectKnown();
  await service.comeBack();
  await dispatch("docs.retryFailedUploads");
  await expectKnown();
});

test("what was refused stays in the queue when the window has been loaded anew meanwhile", async () => {
  const { dispatch, file, waiting } = await startUploads();
  const half = { ...file("половина.jpg"), isDamaged: true };
  const files = [file("а.txt"), { ...file("б.txt"), title: "а.txt" }, half, file("в.txt")];
  // The page that asked is gone and would not see the answers, so the refusals have to be kept as
  // failed rows.
  const caller = { pageId: 1, isGone: () => true };
  const [, refusal, damage] = (await dispatch("docs.uploadFiles", { files }, caller)) as { error: string }[];
  expect(await waiting()).toEqual([
    ["половина.jpg", "failed"],
    ["а.txt", "failed"],
  ]);
  const { rows } = await dispatch("docs.uploadsState");
  // The answers come in the order of the files, the rows with the newest first, hence the damaged
  // photo before the refused title.
  expect(rows.map(({ error }) => error)).toEqual([damage?.error, refusal?.error]);
  expect(damage?.error).toContain("Фото повреждено");
});

test("without a connection files wait, and go to the group that they were chosen for", async () => {
  const domain = await startUploads();
  const { dispatch, file, titles, service, preferences, waiting, uploadsQueue, events, documents } = domain;
  const files = ["а.txt", "б.txt", "в.txt"].map(file);
  await service.goAway();
  // A file that waits counts as ok, with `queued` in place of a server id.
  const queued = files.map(({ name }) => ({ name, ok: true, queued: true }));
  expect(await dispatch("docs.uploadFiles", { files })).toEqual(queued);
  // However often it is tried.
  for (const _ of files) await expect.poll(domain.pass).toEqual({ done: true });
  // A missing connection does not use up attempts: after three passes the rows are still pending,
  // where three broken answers would have made them failed.
  await expect.poll(waiting).toEqual([
    ["в.txt", "pending"],
    ["б.txt", "pending"],
    ["а.txt", "pending"],
  ]);

  // Its row stays in the queue, so the loss shows only when its turn comes, and must not hold up
  // the file after it.
  rmSync(files[1]?.path ?? "");
  await service.comeBack();
  // The files were chosen in "sales", and have to go there although another group is active when
  // they are sent.
  await preferences.save({ activeGroupId: "logistika" });
  events.length = 0;
  uploadsQueue.stop();
  // No pass is called from here on: the started queue has to send what waits by itself.
  uploadsQueue.start();
  onTestFinished(() => uploadsQueue.stop());
  await expect.poll(() => titles()).toEqual(["а.txt", "в.txt"]);
  expect(titles("logistika")).toEqual([]);
  await preferences.save({ activeGroupId: "sales" });
  await expect.poll(waiting).toEqual([["б.txt", "failed"]]);
  expect(await domain.inSales(() => documents.search("в.txt"))).toHaveLength(1);
  expect((await dispatch("docs.uploadsState")).rows[0]?.error).toBe("файл больше не читается: б.txt");
  // A sent file of the user stays on the disk.
  expect(existsSync(files[0]?.path ?? "")).toBe(true);
  // The events name the group of the files, not the one that was active meanwhile.
  expect(new Set(events.map(({ group }) => group))).toEqual(new Set(["sales"]));
});

test("files that a killed application has left are sent once; those that are being sent are left alone", async () => {
  const { dispatch, file, titles, service, uploads, inSales, pass, waiting, events } = await startUploads();
  const { path } = file("старый.txt");
  const left = { uuid: randomUUID(), title: "Старый", pdfFilename: "старый.txt", pdfCacheUri: path };
  // A row marked as being sent that nobody is sending, as a killed application leaves it.
  await inSales(() => uploads.enqueue(left, { isBeingSent: true }));

  // Holds up one upload for 300 ms, so that the retry below falls in the middle of the sending.
  service.switches.push({ match: "POST /g/sales/api/documents", times: 1, delayMs: 300 });
  const half = { ...file("половина.jpg"), isDamaged: true };
  const sending = dispatch("docs.uploadFiles", { files: [file("1.txt"), half, file("2.txt")] });
  // The row left behind and the three files just chosen.
  await expect.poll(waiting).toHaveLength(4);
  // Has to take up the row left behind, but not the three that the other call is still sending; a
  // second sending would show in the titles at the end.
  await dispatch("docs.retryFailedUploads");
  expect(titles()).toContain("Старый");
  await sending;
  // The application was killed before the answer came.
  await inSales(() => uploads.enqueue({ ...left, uuid: randomUUID() }, { isBeingSent: true }));
  // The server has this file from the first row. The new row has to go without a second document
  // and without being refused for its title.
  await pass();
  expect(await waiting()).toEqual([]);
  // It was killed before anybody heard why this one would be refused.
  const refused = { ...left, uuid: randomUUID(), title: "Половина" };
  // The reason is stored with the row, so the pass can make it a failed one that the user gets to
  // see.
  await inSales(() => uploads.enqueue(refused, { isBeingSent: true, refusal: "Фото повреждено" }));
  events.length = 0;
  await pass();
  expect(events).toHaveLength(1);
  expect(await waiting()).toEqual([["Половина", "failed"]]);
  expect(titles().toSorted()).toEqual(["1.txt", "2.txt", "Старый"]);
});

test("what waits after a restore is left alone by the files that were on their way before", async () => {
  const { dispatch, file, service, enqueue, pass, waiting, backupsCreate, backupsRestore } =
    await startUploads();
  expect(await waiting()).toEqual([]);
  // The backup holds an empty queue, so restoring it removes the rows of the files that are on
  // their way.
  const { uri } = await backupsCreate();
  // Without `times` the delay holds for each upload, so both are still unanswered when the backup
  // is restored.
  service.switches.push({ match: "POST /g/sales/api/documents", delayMs: 1500 });
  await enqueue(file("1.txt").path, "1");
  const half = { ...file("половина.jpg"), isDamaged: true };
  const sending = [pass(), dispatch("docs.uploadFiles", { files: [file("2.txt"), half] })];
  // Restoring any earlier could catch a file before its request went out, and the case would not
  // be tested.
  await expect.poll(() => service.log.filter(isUpload)).toHaveLength(2);
  await backupsRestore({ uri });
  // They get the numbers of the others.
  for (const title of ["а", "б", "в"]) await enqueue(file(title).path, title);
  await Promise.all(sending);
  // An old upload that settled its row by number alone would now remove or fail one of these
  // three.
  expect(await waiting()).toEqual(["в", "б", "а"].map((title) => [title, "pending"]));
});

test.each([
  { fate: "that the server never answers", fault: { fault: "silence" }, waitedMs: 120_000 },
  // Some proxies take a file that is too large for them, and then hang up.
  { fate: "that is cut off each time", fault: { status: 502, fault: "drop-in-header" }, waitedMs: 0 },
] as const)("a file $fate lets the others go, and fails in the end", async ({ fault, waitedMs }) => {
  const { titles, service, file, enqueue, pass, waiting } = await startUploads();
  await enqueue(file("a.pdf").path, "Большой");
  await enqueue(file("b.pdf").path, "Малый");
  // Only these two are faked, so that two minutes can be skipped while files and connections keep
  // their own pace.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  // The first two failures leave the file pending, the third makes it failed.
  for (const state of ["pending", "pending", "failed"]) {
    // The fault hits one request. In the first pass that is the large file, queued first, and the
    // small one behind it gets through.
    service.switches.push({ match: "POST /g/sales/api/documents", times: 1, ...fault });
    const asked = service.log.filter(isUpload).length;
    const passing = pass();
    // The clock may only be moved once the request has arrived; before that, the timer that gives
    // it up might not be set yet.
    await expect.poll(() => service.log.filter(isUpload).length).toBeGreaterThan(asked);
    vi.advanceTimersByTime(waitedMs);
    await passing;
    expect(titles()).toEqual(["Малый"]);
    expect(await waiting()).toEqual([["Большой", state]]);
  }
});

test("a refused upload can be renamed, tried again and deleted; only our own file goes with it", async () => {
  const { dispatch, titles, file, enqueue, pass, waiting, documentFolders } = await startUploads();
  const own = join(documentFolders.ownUploadsDir, "merged-1.pdf");
  mkdirSync(documentFolders.ownUploadsDir, { recursive: true });
  writeFileSync(own, "%PDF-");
  // Its path begins like that of our folder.
  const beside = `${documentFolders.ownUploadsDir}-мои`;
  writeFileSync(beside, "файл пользователя");
  await enqueue(file("a.pdf").path, "Договор");
  // Three different files share one title: the first takes it, and the other two are refused.
  const ownId = await enqueue(own, "Договор");
  const besideId = await enqueue(beside, "Договор");
  await pass();
  expect(await waiting()).toEqual([
    ["Договор", "failed"],
    ["Договор", "failed"],
  ]);

  // Deleting the upload removes its row but leaves the file, which lies beside our folder and not
  // in it.
  await dispatch("docs.deleteUpload", { uploadId: besideId });
  expect(existsSync(beside)).toBe(true);
  // The title is stored without the spaces around it. It changes nothing on the server until the
  // retry sends the file.
  await dispatch("docs.updateUploadTitle", { uploadId: ownId, title: " Договор 2 " });
  await dispatch("docs.retryFailedUploads");
  expect(titles()).toEqual(["Договор", "Договор 2"]);
  // Our own file is no longer needed once it has been sent.
  expect(existsSync(own)).toBe(false);
  expect(await waiting()).toEqual([]);
  await expect(dispatch("docs.updateUploadTitle", { title: "х" })).rejects.toThrow("Не указана загрузка");
});
