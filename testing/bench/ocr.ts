import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type InferenceSession, Tensor } from "onnxruntime-node";
import { DesktopOcrService } from "../../src/domain/services/ocr/DesktopOcrService.ts";
import { decodeImageViaNativeImage } from "../../src/domain/services/ocr/decodeImage.ts";
import { loadOcrModels, loadSession } from "../../src/domain/services/ocr/ocrModels.ts";
import { recognizeInternal } from "../../src/domain/services/ocr/recognizeInternal.ts";
import { resourcesBase } from "../../src/platform/resourcesBase.ts";
import { CONTRACT, drawPage } from "../drawPage.ts";
import type { Report } from "./run.ts";

const ROUNDS = 15;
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
  // Other work on the machine only ever adds to a time, so the best rounds tell most. They take turns, because a busy
  // spell would otherwise fall on one of the two alone.
  let readingMs = Number.POSITIVE_INFINITY;
  let modelsMs = Number.POSITIVE_INFINITY;
  for (let round = 0; round < ROUNDS; round++) {
    readingMs = Math.min(readingMs, await timeOf(() => ocr.recognizePage(path)));
    modelsMs = Math.min(modelsMs, await timeOf(runModels));
  }
  rmSync(folder, { recursive: true });
  report("Reading a page of 40 lines", readingMs, "ms");
  report("Reading a page against running its models", readingMs / modelsMs, "times", 1.3);
}

/** Runs the two models on inputs of the same sizes as this page gives them, and nothing else. */
async function modelRunsOf(path: string) {
  const detector = await loadSession(join(MODELS_FOLDER, "ppocr_det.onnx"));
  const recogniser = await loadSession(join(MODELS_FOLDER, "ppocr_rec.onnx"));
  const models = await loadOcrModels(MODELS_FOLDER);
  const runs: (() => Promise<unknown>)[] = [];
  const recorded =
    (session: InferenceSession, run: typeof models.detect): typeof run =>
    (picture) => {
      const input = new Tensor("float32", new Float32Array(picture.rgb), [
        1,
        3,
        picture.height,
        picture.width,
      ]);
      runs.push(() => session.run({ [session.inputNames[0] ?? ""]: input }));
      return run(picture);
    };
  const page = await decodeImageViaNativeImage(path);
  if (!page) throw new Error("The page could not be decoded");
  await recognizeInternal(
    {
      ...models,
      detect: recorded(detector, models.detect),
      readLine: recorded(recogniser, models.readLine),
    },
    page,
  );
  return async () => {
    for (const run of runs) await run();
  };
}

async function timeOf(action: () => Promise<unknown>) {
  const startedAt = performance.now();
  await action();
  return performance.now() - startedAt;
}
