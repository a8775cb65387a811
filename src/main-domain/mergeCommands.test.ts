/*
 * Runs the merge commands from end to end: real photos and PDFs are written to temporary folders,
 * sent through dispatch, and checked both in the answers and in the documents that the sample
 * group holds afterwards. Each test begins with startMerge, which makes its own domain and files,
 * so no draft or queue carries over. A lost connection is played by service.goAway and
 * service.comeBack around the commands. What the queue does after that is polled for, since it
 * sends at its own pace. Messages are compared in Russian, as the commands answer them.
 */
import {
  copyFileSync,
  existsSync,
  readdirSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import sharp from "sharp";
import { expect, test, vi } from "vitest";
import { CONTRACT, drawPage } from "../../testing/drawPage.ts";
import { makePdf } from "../../testing/makePdf.ts";
import { startCommands } from "../../testing/startCommands.ts";
import { startDomain } from "../../testing/startDomain.ts";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";

const PHOTO_TEXT = CONTRACT.slice(0, 3);

/** A photo that lies on its side, and a PDF of two pages whose second has text. */
async function startMerge() {
  // Set before the domain starts, so that what asks for the system's temporary folder gets one of
  // this test's own.
  vi.stubEnv("TMPDIR", temporaryFolder());
  const domain = await startCommands();
  const folder = temporaryFolder();
  const photo = join(folder, "фото.JPEG");
  const upright = await drawPage(PHOTO_TEXT, { dpi: 100 }).png().toBuffer();
  // The pixels themselves are turned a quarter counterclockwise, so a page rotation of 90, or of
  // -270, sets the photo upright again.
  await sharp(upright).rotate(-90).jpeg().toFile(photo);
  const pdf = join(folder, "scan.pdf");
  writeFileSync(pdf, makePdf([[], [{ text: "Second page", y: 700 }]]));
  const group = domain.service.groups.get("sales");
  if (!group) throw new Error("The sample groups have changed");
  // A service called directly, past dispatch, still needs a window group around it.
  const inSales = <Result>(task: () => Promise<Result>) => domain.withWindowGroup("sales", task);
  return { ...domain, folder, photo, pdf, upright, group, inSales };
}

test("every page of the chosen files is shown, and every file without pages says why", async () => {
  const { dispatch, folder, photo, pdf } = await startMerge();
  const broken = join(folder, "broken.pdf");
  // A PDF header with nothing behind it: the extension passes, and only opening the file fails.
  writeFileSync(broken, "%PDF-1.4");
  const items = await dispatch("docs.previewMerge", {
    files: [
      { path: photo },
      { path: pdf },
      { path: "/x.heic" },
      { path: "/notes" },
      {},
      { path: broken },
      { path: "/gone.jpg" },
    ],
  });

  // File ids count from 1 in the order of choosing, and every page of a file shares its id: the
  // photo is 1, both PDF pages are 2.
  const page = { kind: "pdf", fileId: 2, path: pdf, name: "scan.pdf", totalPages: 2, thumb: null };
  const refusal = (fileId: number, error: string) =>
    expect.objectContaining({ kind: "error", fileId, error });
  // Seven files make eight items: one for the photo, two for the PDF and one for each of the five
  // refusals. The extension .JPEG comes back as jpg.
  expect(items).toEqual([
    expect.objectContaining({ kind: "image", fileId: 1, ext: "jpg", pageNumber: 1, totalPages: 1 }),
    { ...page, pageNumber: 1 },
    { ...page, pageNumber: 2, textHead: ["Second page"] },
    refusal(3, "формат .heic не поддерживается для объединения (нужен PNG, JPG или PDF)"),
    refusal(4, "формат .без расширения не поддерживается для объединения"),
    refusal(5, "не указан путь файла"),
    refusal(6, expect.stringMatching(/^не удалось открыть PDF: [а-я]/)),
    refusal(7, "файл больше не читается"),
  ]);
  // PDF pages have a null thumb, so the only one found is the photo's. It is a data URL, whose
  // picture begins after the comma.
  const [thumb] = items.flatMap((item) => ("thumb" in item && item.thumb ? [item.thumb] : []));
  const { width } = await sharp(Buffer.from(thumb?.split(",")[1] ?? "", "base64")).metadata();
  expect(width).toBe(200);
});

test("turned photos and PDF pages become one document, which remembers what it was made of", async () => {
  const { dispatch, photo, pdf, group, inSales, scanSessions, pdfWriter, events } = await startMerge();
  // Only Date is faked. With fake timers as well, whatever waits on a timer during the upload
  // would hang. Month 2 is March, hence 05.03.2026.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(2026, 2, 5) });
  const items = [
    { kind: "pdf", path: pdf, pageNumber: 2, rotation: 0 },
    { kind: "image", path: photo, ext: "jpg", rotation: 90 },
  ];
  // The spaces around the title go and the date is added. The title keeps its colon and slash,
  // while the file name has them replaced: "Договор: 7/1" becomes "Договор 7 1".
  const title = "Договор: 7/1 · 05.03.2026";
  const answer = await dispatch("docs.uploadMerged", { items, title: " Договор: 7/1 " });
  vi.useRealTimers();

  const document = group.documents.at(-1);
  expect(answer).toEqual({ ok: true, serverId: document?.id, title });
  expect(document).toMatchObject({ title, filename: "Договор 7 1 · 05.03.2026.pdf" });
  // The PDF page came without its text, so the photo is the first that has one.
  expect(document?.content).toContain("ДОГОВОР ПОСТАВКИ");
  const bytes = document?.versions[0]?.bytes ?? Buffer.alloc(0);
  expect(await pdfWriter.countPages(bytes)).toBe(2);
  expect(events).toContainEqual({ kind: "docs-updated", payload: {}, group: "sales" });

  // The upload also leaves a record on this computer, found by the id that the service gave the
  // document.
  const info = await inSales(() => scanSessions.forServerDocument(document?.id ?? 0));
  expect(info?.session).toMatchObject({ title, filesize: bytes.length });
  // The PDF page is recorded with the path of the user's file. The photo's text equals the content
  // of the document, because content is taken from the first page that has text.
  expect(info?.pages).toMatchObject([
    { page_no: 1, image_uri: pdf, ocr_text: null },
    { page_no: 2, ocr_text: document?.content },
  ]);
  // sharp's metadata gives the stored width and height without applying an EXIF orientation, so a
  // picture taller than wide means that its pixels were turned.
  const stored = await sharp(info?.pages[1]?.image_uri).metadata();
  expect(stored.height).toBeGreaterThan(stored.width);
  const [line] = info?.pages[1]?.ocr_lines ?? [];
  // A line of upright text is wider than tall, so the frames belong to the turned picture. If no
  // line was found, the value is undefined and the check fails too.
  expect(line?.frame.width).toBeGreaterThan(line?.frame.height ?? 0);
});

test("what can't be put together is told, and what can't be sent waits", async () => {
  const { dispatch, pdf, service, group, documentFolders, uploadsQueue, inSales } = await startMerge();
  const merge = (items: object[], title = "Акт 01.02.2026") =>
    dispatch("docs.uploadMerged", { items, title });
  // Neither page number nor rotation is given, so this also covers their defaults. The two lines
  // of textHead must arrive as the content "Первая\nстраница".
  const page = { kind: "pdf", path: pdf, textHead: ["Первая", "страница"] };
  // The list is checked before the title, and both before any file is read.
  expect(await merge([])).toEqual({ ok: false, error: "нет страниц для объединения" });
  expect(await merge([page], " ")).toEqual({ ok: false, error: "Введите название документа" });
  expect(await merge([{ kind: "pdf" }])).toEqual({ ok: false, error: "страница без пути файла" });
  const unknown = { kind: "error", path: "/a.heic", name: "a.heic" };
  const gone = { ...page, path: "/исчез.jpg" };
  // Pages are numbered from 1 by their place in the request, so the missing file, second in the
  // list, is page 2.
  expect(await merge([page, gone])).toEqual({ ok: false, error: expect.stringContaining("Файл страницы 2") });
  expect(await merge([page, unknown])).toEqual({ ok: false, error: "неподдерживаемая страница: a.heic" });

  await service.goAway();
  expect(await merge([page])).toEqual({ ok: true, queued: true, title: "Акт 01.02.2026" });
  // While it waits, the PDF lies in the application's own folder under a generated name. The name
  // made from the title travels in the queue entry.
  expect(readdirSync(documentFolders.ownUploadsDir)).toEqual([expect.stringMatching(/^merged-.+\.pdf$/)]);
  await service.comeBack();
  await expect
    .poll(async () => {
      // Called directly, so it needs the group. It is repeated until the document shows up, as one
      // pass need not be the one that sends it.
      await inSales(() => uploadsQueue.processAll());
      return group.documents.at(-1);
    })
    .toMatchObject({ title: "Акт 01.02.2026", content: "Первая\nстраница", filename: "Акт 01.02.2026.pdf" });
  // Another pass may have sent it, and be about to clear up.
  await expect.poll(() => readdirSync(documentFolders.ownUploadsDir)).toEqual([]);
});

test("a restored backup makes no merged document wait that was sent since, here or on another computer", async () => {
  const here = await startMerge();
  const { folder, pdf, service, group, groupCredentials } = here;
  const table = join(folder, "Остатки.csv");
  writeFileSync(table, "Фанера;36");
  // Answers what is still unsent as pairs of state and error, so an empty list means that
  // everything has arrived. It takes just dispatch, to serve both computers.
  const send = async ({ dispatch }: Pick<typeof here, "dispatch">) => {
    await dispatch("docs.retryFailedUploads");
    return (await dispatch("docs.uploadsState")).rows.map(({ state, error }) => [state, error]);
  };
  await service.goAway();
  await here.dispatch("docs.uploadMerged", { title: "Акт", items: [{ kind: "pdf", path: pdf }] });
  await here.dispatch("docs.uploadFiles", { files: [{ path: table }] });
  // Made while both uploads wait, so the backup holds them as unsent although they arrive right
  // afterwards.
  const { uri } = await here.backupsCreate();
  await service.comeBack();
  await expect.poll(() => send(here)).toEqual([]);
  // A copy, since the group's own array would grow along with any document sent twice and the
  // comparison at the end would always succeed.
  const documents = [...group.documents];

  // The drive of a file that the user has chosen may only be away.
  rmSync(table);
  // One row is left, not two: the merged document has gone from the queue without an error, while
  // the table is still tried and its file is missing.
  const unread = [["failed", "файл больше не читается: Остатки.csv"]];
  // Away before the restore, so that nothing can leave the queue until both uploads have been seen
  // waiting.
  await service.goAway();
  await here.backupsRestore({ uri });
  const waiting = ["pending", null];
  expect(await send(here)).toEqual([waiting, waiting]);
  await service.comeBack();
  await expect.poll(() => send(here)).toEqual(unread);
  // The other computer has a folder of its own and shares just the credentials of the group and
  // the backup.
  const there = await startDomain(temporaryFolder());
  await there.groupCredentials.upsert("sales", (await groupCredentials.get("sales")) ?? {});
  await there.backupsRestore({ uri });
  await expect.poll(() => send(there)).toEqual(unread);
  // Neither restore has added a second copy of anything.
  expect(group.documents).toEqual(documents);
});

test("half a photo is told of as soon as it is chosen, and never becomes half a page", async () => {
  const { dispatch, folder, photo, group } = await startMerge();
  const half = join(folder, "половина.jpg");
  copyFileSync(photo, half);
  // Cuts off the second half of the bytes. The beginning of the JPEG stays, so the file still
  // looks like a photo.
  truncateSync(half, statSync(photo).size / 2);
  const items = await dispatch("docs.previewMerge", { files: [{ path: photo }, { path: half }] });
  expect(items.map((item) => "isDamaged" in item && item.isDamaged)).toEqual([false, true]);

  const before = group.documents.length;
  // The previewed items are sent back unchanged, as a window would do after ignoring the damage.
  const answer = await dispatch("docs.uploadMerged", { items, title: "Папка" });
  expect(answer).toEqual({ ok: false, error: expect.stringContaining("Фото на странице 2 повреждено") });
  expect(group.documents).toHaveLength(before);
});

test("drawn pages and turned photos are read; anything else is no page", async () => {
  const { dispatch, folder, upright, photo, pdf } = await startMerge();
  const dataUrl = `data:image/png;base64,${upright.toString("base64")}`;
  // No file lies at this path yet: the text is read from the drawn picture alone.
  const drawn = { path: join(folder, "Поставка_в_марте.pdf"), pageNumber: 1, dataUrl };
  const head = expect.arrayContaining([expect.stringContaining("ДОГОВОР ПОСТАВКИ")]);
  const title = expect.stringContaining("ДОГОВОР ПОСТАВКИ");
  const answer = await dispatch("docs.ocrPdfPage", drawn);
  expect(answer).toEqual({ textHead: head, title, inGroup: null });
  // Next month the same stands on it.
  copyFileSync(pdf, drawn.path);
  await dispatch("docs.uploadFiles", { files: [{ path: pdf, title: answer.title }] });
  // The same picture gives the same title, and a document with that title is now in the group.
  expect(await dispatch("docs.ocrPdfPage", drawn)).toEqual({ ...answer, inGroup: "title" });
  // Each entry spoils one field of a request that is otherwise good, so every check is tried
  // alone.
  const wrong = [
    { pageNumber: 0 },
    { path: "" },
    { dataUrl: dataUrl.replace("png", "jpeg") },
    { dataUrl: "" },
  ];
  for (const part of wrong) {
    expect(await dispatch("docs.ocrPdfPage", { ...drawn, ...part })).toEqual({ textHead: null });
  }

  // -270 is the same turn as 90, so negative angles must be brought into range before the text is
  // read.
  const turned = await dispatch("docs.rotatePageOcr", { path: photo, rotation: -270 });
  expect(turned).toEqual({ textHead: head, ocrLines: expect.any(Array) });
  const missing = await dispatch("docs.rotatePageOcr", { path: "/нет.jpg", rotation: 90 });
  expect(missing).toEqual({ textHead: null, ocrLines: null });
});

test("a window gets the bytes of a file, unless they are too many", async () => {
  const { dispatch, folder, pdf } = await startMerge();
  const read = (path?: string) => dispatch("docs.readFileBase64", { path });
  const { data, size } = await read(pdf);
  expect(Buffer.from(data, "base64").subarray(0, 5).toString()).toBe("%PDF-");
  expect(Buffer.from(data, "base64")).toHaveLength(size);
  await expect(read()).rejects.toThrow("не указан путь файла");
  await expect(read(join(folder, "нет"))).rejects.toThrow("файл больше не читается");
  await expect(read(folder)).rejects.toThrow("это не файл");
  // truncateSync also lengthens a file: this one grows to 104857601 bytes, one more than 100 MB
  // counted in powers of 1024.
  truncateSync(pdf, 100 * 1024 ** 2 + 1);
  await expect(read(pdf)).rejects.toThrow("более 100 МБ");
});

test("each group has its own unfinished merge", async () => {
  const { dispatch, documentFolders } = await startMerge();
  const load = (group?: string) => dispatch("docs.loadMergeDraft", { group });
  const items = [{ path: "/a.pdf", kind: "pdf", pageNumber: 1, rotation: 0 }];
  await dispatch("docs.saveMergeDraft", { draft: { title: "Без группы", items } });
  expect(await load()).toMatchObject({ title: "Без группы", items, savedAt: expect.any(String) });
  // The draft saved without a group must not show up in a group's window.
  expect(await load("sales")).toBeNull();

  await dispatch("docs.saveMergeDraft", { group: "ab c", draft: { title: "Общий", items } });
  // Characters outside Latin letters, digits, underscore and hyphen become underscores, so "ab c"
  // gives ab_c.
  expect(existsSync(join(documentFolders.runtimeDataDir, "merge-draft-ab_c.json"))).toBe(true);
  // Saving for a group has removed the draft that had none.
  expect(await load()).toBeNull();
  expect(await load("ab c")).toMatchObject({ title: "Общий" });
  await dispatch("docs.clearMergeDraft", { group: "ab c" });
  expect(await load("ab c")).toBeNull();
});

test("a draft goes when its document has arrived, whatever has become of its window", async () => {
  const { dispatch, pdf, service } = await startMerge();
  const page = { kind: "pdf", path: pdf, pageNumber: 1, rotation: 90 };
  const draftOf = (...items: (typeof page)[]) =>
    dispatch("docs.saveMergeDraft", { group: "sales", draft: { items } });
  const send = (...items: (typeof page)[]) => dispatch("docs.uploadMerged", { title: "Акт", items });
  const load = () => dispatch("docs.loadMergeDraft", { group: "sales" });

  await draftOf(page);
  // A single refusal with status 400. The service did answer, so the document is not queued, and
  // the draft must survive for another try.
  service.switches.push({ match: "POST /g/sales/api/documents", status: 400, times: 1 });
  expect(await send(page)).toMatchObject({ ok: false });
  expect(await load()).not.toBeNull();
  expect(await send(page)).toMatchObject({ ok: true });
  expect(await load()).toBeNull();

  // Begun while the first was on its way.
  const second = { ...page, pageNumber: 2 };
  await draftOf(page, second);
  await service.goAway();
  // The draft also holds page 2, which exists in the PDF and was not sent, so the draft stays.
  expect(await send(page)).toMatchObject({ queued: true });
  expect(await load()).not.toBeNull();
  // Now both pages are sent in the order of the draft. Being queued is enough for it to go.
  expect(await send(page, second)).toMatchObject({ queued: true });
  expect(await load()).toBeNull();

  // One of its files was gone when the user went on with it, and another had lost a page.
  await draftOf({ ...page, path: "/нет.pdf" }, page, { ...page, pageNumber: 9 });
  // The PDF has two pages, so page 9 can't be found, nor can the missing file. Only the sent page
  // counts, and the draft goes.
  expect(await send(page)).toMatchObject({ queued: true });
  expect(await load()).toBeNull();
});
