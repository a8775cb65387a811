/*
 * Runs the page commands through dispatch against a sample service, then checks their answers, the
 * files that the service holds and the photos kept on disk. Each test starts from startPages,
 * which gives it fresh temporary folders and a three-page PDF already pulled into the local list.
 * The commands that change pages take the local id, while the service knows its documents by
 * another, so idOf translates between them and needs a pull to have happened first.
 */
import { existsSync, readdirSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { drawPage } from "../../testing/drawPage.ts";
import { makePdf } from "../../testing/makePdf.ts";
import { addDocument, addVersion } from "../../testing/service/documents.ts";
import { startCommands } from "../../testing/startCommands.ts";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";

const DAY_MS = 24 * 60 * 60 * 1000;

/**
 * The texts of one page for makePdf; an empty list instead makes a page without text.
 */
const page = (text: string) => [{ text, y: 700 }];

/** The sales group with a PDF of three pages that came from elsewhere. */
async function startPages() {
  // Set before the commands start, so that what they put under TMPDIR lands in a folder of this
  // test.
  vi.stubEnv("TMPDIR", temporaryFolder());
  const domain = await startCommands();
  const { service, documents, documentSync, withWindowGroup, dispatch, textLayers } = domain;
  const group = service.groups.get("sales");
  if (!group) throw new Error("The sample groups have changed");
  const bytes = makePdf(["One", "Two", "Three"].map(page));
  const file = { filename: "Скан.PDF", type: "application/pdf", bytes };
  const document = addDocument(group, { title: "Акт: приёмка / март" }, file, null);
  const inSales = <Result>(task: () => Promise<Result>) => withWindowGroup("sales", task);
  await inSales(documentSync.pull);
  const idOf = async (serverId: number) => (await inSales(() => documents.getByServerId(serverId)))?.id ?? 0;

  const folder = temporaryFolder();
  const photo = join(folder, "photo.png");
  await drawPage(["Фотография страницы"], { dpi: 50 }).png().toFile(photo);
  const pdf = join(folder, "extra.pdf");
  writeFileSync(pdf, makePdf([page("Extra")]));

  return {
    ...domain,
    group,
    document,
    inSales,
    idOf,
    id: await idOf(document.id),
    photo,
    pdf,
    preview: async (id: number) => (await dispatch("docs.editPagesPreview", { id })).pages,
    /** The first line of each page of the newest file; null for a photo without text. */
    textsOf: async ({ versions }: typeof document) => {
      // The last version counts as the newest, so a call after a change reads what was just
      // uploaded.
      const newest = versions.at(-1)?.bytes ?? Buffer.alloc(0);
      const options = { maxGroups: 9, physLimit: 9 };
      const pages = await textLayers.read("extractPdfTextPagesByPhysical", newest, options);
      return pages.map(({ pageNo, lines }) => `${pageNo} ${lines[0]}`);
    },
  };
}

test("pages of the server's file are put in another order, turned, removed and added", async () => {
  const { dispatch, id, document, preview, textsOf, pdf, events } = await startPages();
  const [one, two, three] = await preview(id);
  // A file from elsewhere has no recorded photos, so each page falls back to the server's PDF. The
  // three share one path because a preview writes its working copy once.
  expect([one, two, three]).toMatchObject(
    [1, 2, 3].map((pageNumber) => ({
      kind: "pdf",
      name: "Скан.PDF",
      pageNumber,
      totalPages: 3,
      path: one?.path,
    })),
  );
  expect(one?.path).toMatch(/sales.\w+.edit-doc-\d+\.pdf$/);
  if (!one || !three) throw new Error("No pages");

  // Emptied so that the check below sees the events of this change alone.
  events.length = 0;
  // Page Two is left out and a new one takes its place, so the count stays at three: old page 3,
  // the extra page, old page 1 turned. For the turned page only the number is checked below, not
  // the text read from it.
  const items = [three, { kind: "pdf", path: pdf }, { ...one, rotation: 90 }];
  const answer = await dispatch("docs.replaceFilePages", { id, items });
  expect(answer).toEqual({ ok: true, pages: 3, serverId: document.id });
  expect(await textsOf(document)).toEqual(["1 Three", "2 Extra", expect.stringContaining("3 ")]);
  // The name already ends in .PDF, whose case doesn't matter, so the new version keeps it.
  expect(document.versions.map(({ filename }) => filename)).toEqual(["Скан.PDF", "Скан.PDF"]);
  expect(events).toEqual([{ kind: "docs-updated", payload: {}, group: "sales" }]);

  // An empty list is refused before anything is built or sent, which is why there are still two
  // versions.
  expect(await dispatch("docs.replaceFilePages", { id, items: [] })).toEqual({
    ok: false,
    error: "нет страниц",
  });
  expect(document.versions).toHaveLength(2);
});

test("the photos of a document made here serve its pages until the file comes from elsewhere", async () => {
  const { dispatch, group, idOf, preview, photo, pdf, inSales, scanSessions, documentFolders } =
    await startPages();
  const image = { kind: "image", path: photo, ext: "png" };
  const merged = await dispatch("docs.uploadMerged", {
    title: "Папка",
    items: [image, { kind: "pdf", path: pdf }],
  });
  const document = group.documents.at(-1);
  if (!document || !("serverId" in merged)) throw new Error("Not merged");
  const id = await idOf(document.id);
  const kinds = async () => (await preview(id)).map(({ kind }) => kind);
  expect(await kinds()).toEqual(["image", "pdf"]);

  // The document has two pages, so the photo is recorded as page 3. The record also takes the
  // length of the new file; without that it would no longer count as describing the current one,
  // and the next preview would show PDF pages only.
  const appended = await dispatch("docs.replaceFile", { id, items: [{ ...image, rotation: 90 }] });
  expect(appended).toEqual({ ok: true, pages: 3, serverId: document.id });
  expect(await kinds()).toEqual(["image", "pdf", "image"]);
  const source = await dispatch("docs.scanSource", { id });
  expect(source.pages.map(({ pageNo }) => pageNo)).toEqual([1, 2, 3]);
  // What the user does with his own photo changes nothing.
  expect(source.pages[2]?.imageUri).not.toBe(photo);

  const [first, second, third] = await preview(id);
  if (!first || !second || !third) throw new Error("No pages");
  // The record is rebuilt and its former photos are removed. The path in `first` was read before
  // that and now leads to no file, which is how the command below recognises an outdated window.
  await dispatch("docs.replaceFilePages", { id, items: [third, second] });
  expect(await kinds()).toEqual(["image", "pdf"]);
  // Another window still shows the photos as they were.
  await expect(dispatch("docs.replaceFilePages", { id, items: [first] })).rejects.toThrow("в другом окне");
  const session = await inSales(() => scanSessions.forServerDocument(document.id));
  expect(readdirSync(documentFolders.scanPagesDir)).toHaveLength(1);
  // What is left of a photo is no reason to refuse a page that the document has.
  truncateSync(session?.pages[0]?.image_uri ?? "", 500);
  // The damaged file still exists and passes isPhoto; it is the missing thumbnail that sends the
  // page back to the server's PDF. Once the file is removed, isPhoto itself turns it down.
  expect(await kinds()).toEqual(["pdf", "pdf"]);
  rmSync(session?.pages[0]?.image_uri ?? "");
  expect(await kinds()).toEqual(["pdf", "pdf"]);

  // The user's own photo lies outside the folder of scan pages, so it can't be taken for a former
  // one. `second` still reads from the working copy of the earlier preview.
  await dispatch("docs.replaceFilePages", { id, items: [{ ...image }, second] });
  expect(await kinds()).toEqual(["image", "pdf"]);
  // The new file has two pages, as the recorded one has, so an equal count must not be enough to
  // go on showing the photo.
  addVersion(
    document,
    { filename: "a.pdf", type: "application/pdf", bytes: makePdf([page("New"), []]) },
    "upload",
    null,
  );
  expect(await kinds()).toEqual(["pdf", "pdf"]);
});

test("each window sends the pages that it shows, whatever another has made of the document", async () => {
  const { dispatch, id, document, preview, textsOf, pdf } = await startPages();
  const shownFirst = await preview(id);
  await dispatch("docs.replaceFilePages", { id, items: [{ kind: "pdf", path: pdf }, ...shownFirst] });
  const shownLater = await preview(id);

  // Each item carries the path of the copy it was shown from, and a later preview must not
  // overwrite that copy. So One, Two, Three can still be reversed here, and Extra and One can be
  // taken from the later copy afterwards, although the server's file no longer has Extra.
  await dispatch("docs.replaceFilePages", { id, items: shownFirst.toReversed() });
  expect(await textsOf(document)).toEqual(["1 Three", "2 Two", "3 One"]);
  await dispatch("docs.replaceFilePages", { id, items: shownLater.slice(0, 2) });
  expect(await textsOf(document)).toEqual(["1 Extra", "2 One"]);

  // Each adds to what the other has left.
  const addPage = () => dispatch("docs.replaceFile", { id, items: [{ kind: "pdf", path: pdf }] });
  // Both start at once, but the queue for this document lets the second download only after the
  // first has finished: 2 + 1 + 1 = 4. Side by side, both would start from two pages and one
  // addition would be lost.
  await Promise.all([addPage(), addPage()]);
  expect(await textsOf(document)).toEqual(["1 Extra", "2 One", "3 Extra", "4 Extra"]);
});

test("pages whose answer was lost are not added a second time unasked", async () => {
  const { dispatch, id, document, textsOf, pdf, service } = await startPages();
  const addPage = (existingCount: number) =>
    dispatch("docs.replaceFile", { id, items: [{ kind: "pdf", path: pdf }], existingCount });
  // The upload takes effect and only its answer is lost, so the repeated call still says 3 while
  // the file has 4 pages. It is refused with the real count, and sending that count back confirms
  // the addition: 4 + 1 = 5.
  service.switches.push({ match: "POST", times: 1, fault: "drop-in-header" });
  await expect(addPage(3)).rejects.toThrow();
  expect(await addPage(3)).toEqual({
    ok: false,
    error: expect.stringContaining("теперь 4, а было 3"),
    existingCount: 4,
  });
  expect(await textsOf(document)).toHaveLength(4);
  expect(await addPage(4)).toMatchObject({ ok: true, pages: 5 });
});

test("pages that a colleague has added meanwhile are not replaced unasked", async () => {
  const { dispatch, id, document, textsOf, pdf } = await startPages();
  // Plays the colleague: without existingCount no comparison is made, and the document grows to
  // four pages.
  await dispatch("docs.replaceFile", { id, items: [{ kind: "pdf", path: pdf }] });
  const rebuild = (existingCount: number) =>
    dispatch("docs.replaceFilePages", { id, items: [{ kind: "pdf", path: pdf }], existingCount });
  expect(await rebuild(3)).toMatchObject({ ok: false, existingCount: 4 });
  expect(await textsOf(document)).toHaveLength(4);
  expect(await rebuild(4)).toMatchObject({ ok: true, pages: 1 });
});

test("photos and copies of documents go with their group, the user's own files stay", async () => {
  const { dispatch, id, preview, photo, pdf } = await startPages();
  const items = [
    { kind: "image", path: photo, ext: "png" },
    { kind: "pdf", path: pdf },
  ];
  await dispatch("docs.uploadMerged", { title: "Папка", items });
  await preview(id);
  // A recursive listing returns folders too; asking for an extension leaves them out.
  const ownFiles = () =>
    ["uploads", "scans"].flatMap((folder) =>
      readdirSync(join(process.env.KORVAN_DATA_DIR ?? "", folder), { recursive: true }).filter((name) =>
        /\.\w+$/.test(String(name)),
      ),
    );
  expect(ownFiles()).toHaveLength(2);
  await dispatch("removeGroup", "sales");
  expect(ownFiles()).toEqual([]);
  expect([photo, pdf].every((path) => existsSync(path))).toBe(true);
});

test("the photos of a document that is gone go with the next scan, once the list must know it", async () => {
  const { dispatch, group, photo, inSales, documentSync, documentFolders } = await startPages();
  // Registered before the clock is moved, so that real time returns even when an expectation
  // fails.
  onTestFinished(() => void vi.useRealTimers());
  const items = [{ kind: "image", path: photo, ext: "png" }];
  const scan = async (title: string) => {
    await dispatch("docs.uploadMerged", { title, items });
    return readdirSync(documentFolders.scanPagesDir).length;
  };
  await scan("Папка");
  group.documents.pop();
  await inSales(documentSync.pull);
  // The first document is gone from the list, but its photo is too recent to be removed, hence 1 +
  // 1.
  expect(await scan("Акт")).toBe(2);
  // Two days later the next scan removes the orphaned photo and adds its own, so the number stays
  // at 2; without the removal it would be 3.
  vi.setSystemTime(Date.now() + 2 * DAY_MS);
  expect(await scan("Счёт")).toBe(2);
});

test("pages are only added to PDFs, behind those that are there", async () => {
  const { dispatch, group, id, idOf, document, textsOf, pdf, photo, inSales, documentSync } =
    await startPages();
  const files = [{ path: pdf }, { path: photo }];
  expect(await dispatch("docs.replacePreview", { id, files })).toMatchObject({
    existingCount: 3,
    pages: [{ kind: "pdf" }, { kind: "image" }],
    docTitle: "Акт: приёмка / март",
  });
  // Without a .pdf ending the name is made from the title, less the characters that don't suit a
  // file name. The pull is needed because the upload takes the name from the local list.
  document.filename = "scan";
  await inSales(documentSync.pull);
  await dispatch("docs.replaceFile", { id, items: [{ kind: "pdf", path: pdf }] });
  expect(await textsOf(document)).toEqual(["1 One", "2 Two", "3 Three", "4 Extra"]);
  expect(document.filename).toBe("Акт приёмка март.pdf");
  expect(await dispatch("docs.replaceFile", { id, items: [] })).toEqual({
    ok: false,
    error: "нет новых страниц",
  });
  // An empty list gets an answer with ok: false, whereas an item without a path makes the command
  // throw.
  await expect(dispatch("docs.replaceFile", { id, items: [{ kind: "pdf" }] })).rejects.toThrow(
    "без пути файла",
  );

  const text = { filename: "письмо.TXT", type: "text/plain", bytes: Buffer.from("Привет") };
  const letter = addDocument(group, { title: "Письмо" }, text, null);
  await inSales(documentSync.pull);
  const letterId = await idOf(letter.id);
  const refusal = "Страницы можно добавлять и менять только у PDF-документов — этот файл .txt";
  // The refusal rests on the first bytes of the file, not on its name; the extension only goes
  // into the message, in lower case.
  await expect(dispatch("docs.editPagesPreview", { id: letterId })).rejects.toThrow(refusal);
  await expect(dispatch("docs.editPagesPreview", { id: 0 })).rejects.toThrow("Документ не найден");
  // Unlike the preview, this command doesn't look at the file: without recorded pages it answers
  // with an empty list and no title.
  expect(await dispatch("docs.scanSource", { id: letterId })).toEqual({ pages: [] });
});
