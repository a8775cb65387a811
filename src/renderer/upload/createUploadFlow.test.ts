/*
 * Drives the whole upload flow against a stubbed desktop bridge and checks both its state and the
 * commands it sends. `startFlow` picks the given files, reads them and hands back a flow that is
 * past its first `start`. Its record of calls shows what reached the main process and how often.
 * Drafts are written through a queue, so tests that look for them wait with `vi.waitFor` instead
 * of reading the record at once.
 */
import { expect, test, vi } from "vitest";

type Answers = Record<string, (payload: never) => unknown>;

/** A flow whose user has chosen these files, with a main process that answers what the test says. */
async function startFlow(paths: string[], answers: Answers = {}) {
  const calls: { command: string; payload: unknown }[] = [];
  // Answers of a test come last and replace the default, which makes a photo of one page from each
  // path.
  const known: Answers = {
    "docs.previewMerge": ({ files: [{ path }] }: { files: [{ path: string }] }) => [
      {
        fileId: 1,
        path,
        name: path,
        kind: "image",
        ext: "jpg",
        pageNumber: 1,
        totalPages: 1,
        thumb: "data:,",
      },
    ],
    ...answers,
  };
  vi.stubGlobal("window", {
    desktop: {
      pickFiles: async () => paths.map((path) => ({ path })),
      domain: async (command: string, payload: never) => {
        calls.push({ command, payload });
        // A command without an answer gives an empty list, so files get no suggested names and go
        // by their paths.
        return known[command]?.(payload) ?? [];
      },
    },
  });
  // Each flow gets freshly loaded modules, imported only after `window` is stubbed, so nothing
  // they keep passes from one test to the next.
  vi.resetModules();
  const { createUploadFlow } = await import("./createUploadFlow.ts");
  const flow = createUploadFlow("sales");
  await flow.start();
  return {
    flow,
    payloadsOf: (name: string) => calls.filter((call) => call.command === name).map(({ payload }) => payload),
  };
}

test("of files with one name, each has its own result; those that were refused stay", async () => {
  const refusal = "На сервере уже есть документ";
  const { flow } = await startFlow(["/a/Счёт.pdf", "/b/Счёт.pdf"], {
    "docs.uploadFiles": () => [
      { name: "Счёт.pdf", ok: false, error: refusal },
      { name: "Счёт.pdf", ok: true, serverId: 1 },
    ],
  });
  // Results are matched by place, since the names are equal: the first was refused and stays, the
  // second leaves. One left of two makes it a retry.
  await flow.sendFiles();
  expect(flow.get()).toMatchObject({
    step: "names",
    isRetry: true,
    isSending: false,
    files: [{ path: "/a/Счёт.pdf", error: refusal }],
  });
});

test("half a photo is sent as such until its user has read that it is damaged", async () => {
  const { flow, payloadsOf } = await startFlow(["/a.jpg"], {
    "docs.previewMerge": () => [{ kind: "image", path: "/a.jpg", pageNumber: 1, isDamaged: true }],
    "docs.uploadFiles": () => [{ name: "a.jpg", ok: false, error: "Фото повреждено" }],
  });
  // The first refusal puts an error on the file. `isDamaged && !error` is therefore true on the
  // first try and false on the second.
  await flow.sendFiles();
  await flow.sendFiles();
  const sent = [{ files: [{ isDamaged: true }] }, { files: [{ isDamaged: false }] }];
  expect(payloadsOf("docs.uploadFiles")).toMatchObject(sent);
});

test("a second upload waits for the end of the first, which tells how it went", async () => {
  const { flow, payloadsOf } = await startFlow(["/a.txt"], {
    "docs.uploadFiles": () => [{ name: "a.txt", ok: true, queued: true }],
  });
  // The first call sets `isSending` before it waits for anything, so the second returns at once;
  // `start` finds the step "names" and does nothing.
  await Promise.all([flow.sendFiles(), flow.sendFiles(), flow.start()]);
  expect(payloadsOf("docs.uploadFiles")).toHaveLength(1);
  expect(flow.get()).toMatchObject({ step: "none", files: [], notice: "Отправятся при появлении сети: 1." });
});

test.each([
  { scanned: 2, step: "method" },
  // Nobody reads so far into a file for its title.
  { scanned: 3, step: "names" },
])("with a scanned page $scanned, the next question is about $step", async ({ scanned, step }) => {
  // The scanned page is the one without `textHead`. Only the first two pages count, so page 2
  // leads to the question of method and page 3 does not.
  const { flow } = await startFlow(["/a.pdf"], {
    "docs.previewMerge": () =>
      [1, 2, 3].map((pageNumber) => ({
        kind: "pdf",
        path: "/a.pdf",
        pageNumber,
        ...(pageNumber !== scanned && { textHead: ["Договор"] }),
      })),
  });
  expect(flow.get().step).toBe(step);
});

test("the first pages of all scans are recognised before the second ones", async () => {
  const { flow } = await startFlow(["/a.pdf", "/b.pdf"], {
    "docs.previewMerge": ({ files: [{ path }] }: { files: [{ path: string }] }) =>
      [1, 2, 3].map((pageNumber) => ({ kind: "pdf", path, pageNumber })),
  });
  const { awaitedPages } = await import("./createScanReader.ts");
  // Without this step no page would be awaited, as the files are neither merged nor to be named
  // from scans.
  flow.nameScans();
  // Taken before the reader has finished a page, so none is marked as tried yet. Page 3 of both
  // files is beyond the first pages and is missing.
  const awaited = awaitedPages(flow.get()).map(({ path, pageNumber }) => `${path} ${pageNumber}`);
  expect(awaited).toEqual(["/a.pdf 1", "/b.pdf 1", "/a.pdf 2", "/b.pdf 2"]);
});

test("a merge that is closed leaves its last changes in the draft", async () => {
  const { flow, payloadsOf } = await startFlow(["/a.jpg", "/b.jpg"]);
  flow.mergeAll();
  flow.movePage(0, 1);
  flow.turnPage(1);
  flow.setTitle("Акт");
  // The three edits and the merge itself only restarted one timer. The reset writes at once and
  // before the state is emptied, so there is one draft with the last order, rotation and title.
  flow.reset();
  await vi.waitFor(() => expect(payloadsOf("docs.saveMergeDraft")).toHaveLength(1));
  const page = { kind: "image", pageNumber: 1 };
  const items = [
    { ...page, path: "/b.jpg", rotation: 0 },
    { ...page, path: "/a.jpg", rotation: 90 },
  ];
  expect(payloadsOf("docs.saveMergeDraft")).toEqual([{ draft: { title: "Акт", items }, group: "sales" }]);
});

test("a merge is kept as it was proposed, but not in the place of one that waits", async () => {
  let waiting: object | null = null;
  const { flow, payloadsOf } = await startFlow(["/a.jpg"], { "docs.loadMergeDraft": () => waiting });
  const saved = () => payloadsOf("docs.saveMergeDraft").length;
  // No draft waits, so even an unedited merge is kept; splitting writes it without the usual rest.
  flow.mergeAll();
  flow.splitAgain();
  await vi.waitFor(() => expect(saved()).toBe(1));

  flow.reset();
  // One load comes from the start and one from the reset. Both must have asked before the answer
  // changes below.
  await vi.waitFor(() => expect(payloadsOf("docs.loadMergeDraft")).toHaveLength(2));
  // Another window lays it aside.
  waiting = { title: "Смета", items: [{ path: "/b.jpg" }] };
  await flow.start();
  await vi.waitFor(() => expect(flow.get().draft).not.toBeNull());
  // The loaded draft waits now, so opening and splitting the merge unedited writes nothing. After
  // the title is typed, the next split does write.
  flow.mergeAll();
  flow.splitAgain();
  flow.mergeAll();
  flow.setTitle("Акт");
  flow.splitAgain();
  await vi.waitFor(() =>
    expect(payloadsOf("docs.saveMergeDraft")[1]).toMatchObject({ draft: { title: "Акт" } }),
  );
  // One from the first merge and one from the typed title; a third would mean that the mere
  // proposal had replaced the waiting draft.
  expect(saved()).toBe(2);
});

test("with its last page a merge ends, and new files can be chosen", async () => {
  const { flow, payloadsOf } = await startFlow(["/a.jpg"]);
  flow.mergeAll();
  flow.removePage(0);
  // Works only because removing the last page has put the step back to "none".
  await flow.start();
  expect(flow.get()).toMatchObject({ step: "names", files: [{ path: "/a.jpg" }] });
  expect(payloadsOf("docs.clearMergeDraft")).toEqual([{ group: "sales" }]);
});
