import { cpSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import sharp from "sharp";
import { expect, test } from "vitest";
import { CONTRACT, drawPage } from "../../../../testing/drawPage.ts";
import { editDistance } from "../../../../testing/editDistance.ts";
import { temporaryFolder } from "../../../../testing/temporaryFolder.ts";
import { resourcesBase } from "../../../platform/resourcesBase.ts";
import { DesktopOcrService } from "./DesktopOcrService.ts";

const ocr = new DesktopOcrService({ modelsFolder: join(resourcesBase(), "models", "ppocr") });

test("reads clean print in order, while the windows stay alive", async () => {
  const path = join(temporaryFolder(), "page.png");
  await drawPage(CONTRACT).png().toFile(path);
  await ocr.ensureReady();

  const beginning = performance.now();
  const before = process.threadCpuUsage();
  const page = await ocr.recognizePageCached(path);
  const { user, system } = process.threadCpuUsage(before);

  const wrongCharacters = editDistance(page.text, CONTRACT.join("\n"));
  expect(wrongCharacters / page.text.length).toBeLessThan(0.02);
  // Other work on the machine stretches the whole more than this thread's part of it.
  expect((user + system) / 1000).toBeLessThan((performance.now() - beginning) / 5);
});

test("reads a scan that is tinted, blurred, askew and lies on its side", async () => {
  const path = join(temporaryFolder(), "scan.jpg");
  const colour = "#efe3c8";
  const drawn = await drawPage(CONTRACT, { colour, ink: "#33302c" }).png().toBuffer();
  const turned = await sharp(drawn).rotate(3, { background: colour }).blur(0.8).png().toBuffer();
  await sharp(turned).rotate(-90).jpeg({ quality: 80 }).toFile(path);

  const page = await ocr.recognizePageCached(path, 90);

  const wrongCharacters = editDistance(page.text, CONTRACT.join("\n"));
  expect(wrongCharacters / page.text.length).toBeLessThan(0.02);
});

test("keeps the eight pages asked for last; a page without text is no failure", async () => {
  const blank = await sharp({ create: { width: 320, height: 32, channels: 3, background: "white" } })
    .png()
    .toBuffer();
  const folder = temporaryFolder();
  const paths = Array.from({ length: 9 }, (_, index) => join(folder, `${index}.png`));
  const [oldest = "", second = "", ...others] = paths;
  for (const path of paths) writeFileSync(path, blank);

  const [first, same] = await Promise.all([ocr.recognizePageCached(oldest), ocr.recognizePageCached(oldest)]);
  expect(first).toEqual({ text: "", lines: [], sharpness: 0, sharpnessZones: [0, 0, 0, 0] });
  expect(same).toBe(first);

  const evicted = await ocr.recognizePageCached(second);
  for (const path of [...others.slice(0, 6), oldest, ...others.slice(6)]) await ocr.recognizePageCached(path);
  expect(await ocr.recognizePageCached(oldest)).toBe(first);
  expect(await ocr.recognizePageCached(second)).not.toBe(evicted);
});

test("a failure is an empty result that is not kept", async () => {
  const folder = temporaryFolder();
  const modelsFolder = join(folder, "models");
  const path = join(folder, "page.png");
  await drawPage(["Акт приёмки"]).png().toFile(path);
  const withoutModels = new DesktopOcrService({ modelsFolder });
  const failed = { text: "", lines: [], sharpness: null, sharpnessZones: null, failed: true };

  expect(await withoutModels.recognizePageCached(path)).toEqual(failed);

  cpSync(join(resourcesBase(), "models", "ppocr"), modelsFolder, { recursive: true });
  expect((await withoutModels.recognizePageCached(path)).text).toBe("Акт приёмки");
  writeFileSync(path, "no picture");
  expect(await withoutModels.recognizePageCached(path)).toEqual(failed);
});
