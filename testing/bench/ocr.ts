import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DesktopOcrService } from "../../src/domain/services/ocr/DesktopOcrService.ts";
import { decodeImageViaNativeImage } from "../../src/domain/services/ocr/decodeImage.ts";
import { loadOcrModels } from "../../src/domain/services/ocr/ocrModels.ts";
import { recognizeInternal } from "../../src/domain/services/ocr/recognizeInternal.ts";
import { resourcesBase } from "../../src/platform/resourcesBase.ts";
import { CONTRACT, drawPage } from "../drawPage.ts";
import type { Report } from "./run.ts";

const ROUNDS = 9;
const MODELS_FOLDER = join(resourcesBase(), "models", "ppocr");

/** What reading a full A4 page costs beyond running the two models. */
export async function bench(report: Report) {
  const folder = mkdtempSync(join(tmpdir(), "korvan-bench-"));
  const path = join(folder, "page.jpg");
  await drawPage([...CONTRACT, ...CONTRACT], { dpi: 300 })
    .jpeg()
    .toFile(path);
  const ocr = new DesktopOcrService({ modelsFolder: MODELS_FOLDER });
  const runModels = await modelRunsOf(path);

  const reading: number[] = [];
  const bare: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    reading.push(await timeOf(() => ocr.recognizePage(path)));
    bare.push(await timeOf(runModels));
  }
  rmSync(folder, { recursive: true });
  report("Reading a page of 40 lines", median(reading), "ms");
  report("Reading a page against running its models", median(reading) / median(bare), "times", 1.3);
}

/** Repeats exactly the model runs that this page needs, and nothing else. */
async function modelRunsOf(path: string) {
  const models = await loadOcrModels(MODELS_FOLDER);
  const runs: (() => Promise<unknown>)[] = [];
  const recorded =
    (run: typeof models.detect): typeof run =>
    (...input) => {
      runs.push(() => run(...input));
      return run(...input);
    };
  const page = await decodeImageViaNativeImage(path);
  if (!page) throw new Error("The page could not be decoded");
  const recording = { ...models, detect: recorded(models.detect), readLine: recorded(models.readLine) };
  await recognizeInternal(recording, page);
  return async () => {
    for (const run of runs) await run();
  };
}

async function timeOf(action: () => Promise<unknown>) {
  const startedAt = performance.now();
  await action();
  return performance.now() - startedAt;
}

function median(times: number[]) {
  return times.sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;
}
