/*
 * Runs the download manager with real storage in a temporary folder against a test service whose
 * answers can be spoiled. `startDownloads` sets this up and collects the events; a test pushes a
 * switch to make the service misbehave, downloads, and then looks at the last event, the files on
 * the disk and the requests in the log. All tests use the `irina` package.
 */
import { existsSync, readdirSync, statSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { Switch } from "../../../../testing/service/Switch.ts";
import { startTrustedService } from "../../../../testing/startTrustedService.ts";
import { temporaryFolder } from "../../../../testing/temporaryFolder.ts";
import { emitInto, type VoiceEvents } from "../../utils/bridgeEvents.ts";
import { ZipArchives } from "../zip/ZipArchives.ts";
import { VoiceBundleStorage } from "./VoiceBundleStorage.ts";
import { VoiceDownloadManager } from "./VoiceDownloadManager.ts";

const model = "ru_RU-irina-medium.onnx";
const modelBytes = 2_514_033;

async function startDownloads() {
  const service = await startTrustedService();
  const storage = new VoiceBundleStorage({ documentsFolder: temporaryFolder(), archives: new ZipArchives() });
  const news: VoiceEvents["voice-download"][] = [];
  const emit = emitInto<VoiceEvents>(({ kind, payload }) => {
    // The manager emits a fresh copy each time, so earlier entries keep the phase they were sent
    // with.
    if (kind === "voice-download") news.push(payload);
  });
  const downloader = new VoiceDownloadManager({ storage, emit });
  const start = () => downloader.start("irina", service.origin);
  return {
    service,
    storage,
    downloader,
    news,
    start,
    /** The last thing that is told of a download. */
    async download() {
      // `start` registers the job at once, so the poll cannot see an idle manager before the
      // download has begun. The manager drops the job and tells the outcome in one synchronous
      // step, so the last event is the outcome once the poll succeeds.
      start();
      await expect.poll(() => downloader.isDownloading("irina")).toBe(false);
      return news.at(-1);
    },
    folder: storage.bundleDir("irina"),
    // One entry for each request for the model; `undefined` means that the whole file was asked
    // for.
    ranges: () => service.log.filter(({ path }) => path.endsWith(model)).map(({ headers }) => headers.range),
  };
}

test("a download that was cut goes on where it stopped", async () => {
  const { service, download, storage, folder, news, ranges } = await startDownloads();
  // Spoils one request only, so the second download below gets through.
  service.switches.push({ match: model, fault: "drop-in-body", times: 1 });
  const message = "Нет соединения с сервером — проверьте интернет и попробуйте ещё раз";
  expect(await download()).toMatchObject({ phase: "error", message });
  expect(storage.bundleReady("irina")).toBe(false);
  // The second request must begin at this size: a part of 1000000 bytes asks for `bytes=1000000-`.
  const { size } = statSync(join(folder, `${model}.part`));

  expect(await download()).toMatchObject({ phase: "done", progress: 1, fileIndex: 5, fileCount: 5 });
  expect(ranges()).toEqual([undefined, `bytes=${size}-`]);
  expect(news.at(-2)).toMatchObject({ phase: "preparing" });
  expect(storage.bundleReady("irina")).toBe(true);
  expect(existsSync(join(folder, "espeak-data/phontab"))).toBe(true);

  // Only what is no longer as it was is fetched again.
  truncateSync(join(folder, "tokens.txt"), 100);
  // Marks where the log stands, so that only the requests of the third download are compared. The
  // manifest is fetched again each time, and after it just the file that was cut to 100 bytes.
  const before = service.log.length;
  expect(await download()).toMatchObject({ phase: "done" });
  expect(service.log.slice(before).map(({ path }) => path.split("/").at(-1))).toEqual([
    "manifest.json",
    "tokens.txt",
  ]);
});

const SERVER_FAILED = /^Сервер недоступен или ошибся — попробуйте ещё раз через минуту$/;
/**
 * The defaults describe a valid file of 4 bytes; each case overrides what it wants to be wrong.
 */
const manifestOf = (file: object) => JSON.stringify({ model: { file: "model.onnx", bytes: 4, ...file } });

// `left` names what may lie in the folder afterwards; an empty list also requires that the folder
// exists, and cases without it do not look. In the disk case 1e15 bytes are 1000000000 МБ of a
// million bytes each, and the message asks for 105 more. The zeros of the model's exact length
// pass any check of size, so only a check of the content can refuse them.
test.each<Switch & { what: string; message: RegExp; left?: string[] }>([
  { what: "no package", match: "manifest.json", status: 404, message: SERVER_FAILED, left: [] },
  {
    what: "a web page",
    match: "manifest.json",
    status: 200,
    body: "<html>",
    message: /^Сервер прислал непонятный ответ/,
    left: [],
  },
  {
    what: "a file that would lie elsewhere",
    match: "manifest.json",
    status: 200,
    body: manifestOf({ file: "../../run.sh" }),
    message: /^Недопустимое имя файла/,
    left: [],
  },
  {
    what: "more than the disk holds",
    match: "manifest.json",
    status: 200,
    body: manifestOf({ bytes: 1e15 }),
    message: /^Недостаточно места на диске \(нужно ≈1000000105 МБ\)$/,
  },
  {
    what: "a part as if it were all",
    match: model,
    status: 200,
    body: "?",
    message: /^Недокачан .*: 1\/2514033 байт/,
  },
  {
    what: "other bytes",
    match: model,
    status: 200,
    body: Buffer.alloc(modelBytes),
    message: /не прошёл проверку/,
  },
  {
    what: "too much",
    match: model,
    status: 200,
    body: Buffer.alloc(modelBytes + 1),
    message: /^Файл больше/,
  },
  {
    what: "a way to a server that nobody vouches for",
    match: model,
    status: 302,
    headers: { Location: "http://192.168.0.1/" },
    message: SERVER_FAILED,
  },
])("a server that sends $what", async ({ what: _, message, left, ...fault }) => {
  // `what` is taken out under the name `_`, so that `fault` holds only what the service needs.
  const { service, download, storage, folder } = await startDownloads();
  service.switches.push(fault);
  expect(await download()).toMatchObject({ phase: "error", message: expect.stringMatching(message) });
  expect(storage.bundleReady("irina")).toBe(false);
  if (left) expect(readdirSync(folder)).toEqual(left);
});

test("a file that only lacked its name is checked without a request", async () => {
  const { download, folder, ranges } = await startDownloads();
  await download();
  // The part has the full length but the wrong content, and the finished model is cut to one byte
  // so that it no longer counts.
  writeFileSync(join(folder, `${model}.part`), Buffer.alloc(modelBytes));
  truncateSync(join(folder, model), 1);
  expect(await download()).toMatchObject({ message: "Файл повреждён — скачивание начнётся заново" });
  // Still the one request of the first download: the full part was checked and refused without
  // asking for the model. The next attempt then fetches it anew, which makes two.
  expect(ranges()).toHaveLength(1);
  expect(await download()).toMatchObject({ phase: "done" });
  expect(ranges()).toHaveLength(2);
});

// In the first case the timers run for 20 seconds. In the second the clock jumps a minute ahead
// while the timers run for only 3 seconds, as after sleep, and the message differs.
test.each([
  { silence: "on the line", passMs: 20_000, message: "Таймаут соединения" },
  { silence: "of a computer that slept", sleepMs: 60_000, passMs: 3000, message: /^Загрузка остановилась/ },
])("the silence $silence ends a download", async ({ sleepMs = 0, passMs, message }) => {
  const { service, start, news, downloader, folder } = await startDownloads();
  service.switches.push({ match: model, fault: "stall-in-body" });
  // Only timers and the clock are replaced, after the service has started; the network and the
  // disk go on working for real.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval", "Date"] });
  onTestFinished(() => void vi.useRealTimers());
  start();
  const part = join(folder, `${model}.part`);
  // More than 1000000 of the 2514033 bytes must have arrived, so that the silence falls in the
  // middle of the file.
  await vi.waitUntil(() => existsSync(part) && statSync(part).size > 1_000_000, 15_000);
  // Moves the clock without firing timers; the next line fires them.
  vi.setSystemTime(Date.now() + sleepMs);
  vi.advanceTimersByTime(passMs);
  await vi.waitUntil(() => !downloader.isDownloading("irina"), 15_000);
  expect(news.at(-1)).toMatchObject({ phase: "error", message: expect.stringMatching(message) });
});

test("a package is removed only after its download has stopped, and can be fetched again at once", async () => {
  const { service, start, news, downloader, storage, folder } = await startDownloads();
  service.switches.push({ match: model, fault: "stall-in-body", times: 1 });
  start();
  // Waits for the part file, so that the removal meets a download that is writing.
  await expect.poll(() => existsSync(join(folder, `${model}.part`))).toBe(true);
  await downloader.remove("irina");
  // The cancelled download reports its end before the folder is deleted, because the deletion
  // waits in the same queue.
  expect(news.at(-1)?.phase).toBe("cancelled");
  expect(existsSync(folder)).toBe(false);

  // Not awaited yet: the removal takes its place in the queue first and the new download lines up
  // behind it. In the other order the removal would cancel the download.
  const removal = downloader.remove("irina");
  start();
  await removal;
  // The last event was "cancelled" until now, so "done" can come only from the new download.
  await expect.poll(() => news.at(-1)?.phase).toBe("done");
  expect(storage.bundleReady("irina")).toBe(true);
});
