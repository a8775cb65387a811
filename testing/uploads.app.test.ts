/*
 * Sends a batch of files from one application process, kills it midway and starts a second one on
 * the same home folder, which has to carry on with the queue. The service then goes away and comes
 * back, and failed uploads are retried. The documents held by the service are compared with the
 * chosen titles, and the rows left in the queue with the one refusal expected.
 */
import { copyFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { startApp } from "./driver/startApp.ts";
import { makePdf } from "./makePdf.ts";
import { SAMPLE_PASSWORD } from "./service/sampleGroups.ts";
import { startService } from "./service/startService.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

/**
 * Twenty formats for 27 files: indexes 20 to 26 take the first seven again, so `Файл 0` and `Файл
 * 20` are both PDFs.
 */
const FORMATS = "pdf doc docx txt rtf odt xls xlsx ppt pptx csv png jpg jpeg webp gif tif tiff heic md".split(
  " ",
);

/** Files as people choose them: of every format, half a photo, a protected and a broken one, and one that is there twice. */
function chooseFiles() {
  const folder = temporaryFolder();
  const write = (name: string, bytes: string | Buffer) => {
    const path = join(folder, name);
    writeFileSync(path, bytes);
    return { path, name, title: name };
  };
  const files = Array.from({ length: 27 }, (_, index) => {
    const name = `Файл ${index}.${FORMATS[index % FORMATS.length]}`;
    return write(
      name,
      name.endsWith("pdf") ? makePdf([[{ text: String(index), y: 700 }]]) : `Текст ${index}`,
    );
  });
  const locked = join(folder, "Защищённый.pdf");
  copyFileSync(new URL("fixtures/pdf/userPassword.pdf", import.meta.url), locked);
  return [
    { ...write("Половина.jpg", "Половина"), isDamaged: true },
    ...files,
    { path: locked, name: "Защищённый.pdf", title: "Защищённый.pdf" },
    write("Повреждённый.docx", "PK"),
    { ...write("Другой.txt", "Другой текст"), title: "Файл 3.txt" },
  ];
}

test("of many files, each arrives once or says why not, though the line is cut and the application killed", async () => {
  const service = await startService();
  onTestFinished(() => service.stop());
  const group = service.groups.get("sales");
  if (!group) throw new Error("The sample groups have changed");
  const before = group.documents.length;
  // Leaves out the documents the sample group already had. Repeats are kept, so a file that
  // arrived twice would show in the final comparison.
  const titles = () => group.documents.slice(before).map(({ title }) => title);
  const env = { NODE_EXTRA_CA_CERTS: service.caFile };
  const files = chooseFiles();
  const send = { files };
  const isUpload = "POST /g/sales/api/documents";

  await using first = await startApp({ env });
  const link = `${service.origin}/g/sales`;
  const account = { link, email: "anna@example.org", password: SAMPLE_PASSWORD };
  await first.mainPage.evaluate((request) => window.desktop.domain("connectGroup", request), account);
  await first.mainPage.reload();
  // The delay stretches the queue, so that the kill lands while files are still waiting.
  service.switches.push({ match: isUpload, delayMs: 100 });
  // Not awaited, since the process is killed while this may still be running; the empty catch
  // keeps that rejection from failing the test.
  void first.mainPage
    .evaluate((payload) => window.desktop.domain("docs.uploadFiles", payload), send)
    .catch(() => {});
  await expect.poll(() => titles().length, { timeout: 60_000 }).toBeGreaterThan(8);
  first.kill("SIGKILL");
  await first.ended;
  // Counted once the process has ended. Of 31 files at most 25 may have arrived, which leaves the
  // second process at least six to deal with.
  const sentBefore = titles().length;
  expect(sentBefore).toBeLessThan(files.length - 5);

  await using second = await startApp({ env, homeFolder: first.homeFolder });
  const waiting = async () => {
    const answer = await second.mainPage.evaluate(() => window.desktop.domain("docs.uploadsState"));
    return (answer as { rows: { state: string }[] }).rows;
  };
  await expect.poll(() => titles().length, { timeout: 60_000 }).toBeGreaterThan(sentBefore + 3);
  // It goes out only when whoever has chosen it knows.
  expect(titles()).not.toContain("Половина.jpg");
  const damage = { state: "failed", error: expect.stringContaining("Фото повреждено") };
  expect(await waiting()).toContainEqual(expect.objectContaining(damage));
  await service.goAway();
  // Wait until no row is uploading, so that the outage has met the running uploads before the
  // service returns.
  await expect.poll(async () => (await waiting()).some(({ state }) => state === "uploading")).toBe(false);
  await service.comeBack();
  // The retry also releases the damaged photo, which was held back until now and is among the
  // titles expected below.
  await second.mainPage.evaluate(() => window.desktop.domain("docs.retryFailedUploads", {}));
  // `every` is also true of an empty list; the last expectation is what demands the one remaining
  // row.
  const isOver = async () => (await waiting()).every(({ state }) => state === "failed");
  await expect.poll(isOver, { timeout: 60_000 }).toBe(true);

  // The set has 30 titles for 31 files, because `Другой.txt` shares the title `Файл 3.txt` and is
  // the one refused.
  expect(titles().toSorted()).toEqual([...new Set(files.map(({ title }) => title))].toSorted());
  const refusal = expect.stringContaining("На сервере уже есть документ");
  expect(await waiting()).toMatchObject([{ pdf_filename: "Другой.txt", error: refusal }]);
}, 180_000);
