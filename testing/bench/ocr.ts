import { join } from "node:path";
import type { InferenceSession } from "onnxruntime-node";
import { decodeImageViaNativeImage } from "../../src/domain/services/ocr/decodeImage.ts";
import { loadOcrModels, loadSession } from "../../src/domain/services/ocr/ocrModels.ts";
import { recognizeInternal } from "../../src/domain/services/ocr/recognizeInternal.ts";
import { resourcesBase } from "../../src/platform/resourcesBase.ts";
import { CONTRACT, drawPage } from "../drawPage.ts";
import { durationOf, median } from "../durations.ts";
import type { Report } from "./run.ts";

const ROUNDS = 30;
/** The runtime makes code fast only after some pages. */
const FIRST_ROUNDS = 5;

/** What reading a full A4 page costs beyond running the two models. */
export async function bench(report: Report) {
  const file = await drawPage([...CONTRACT, ...CONTRACT], { dpi: 300 })
    .jpeg()
    .toBuffer();
  const modelsFolder = join(resourcesBase(), "models", "ppocr");
  const models = await loadOcrModels(modelsFolder);
  const modelTime = measureRuns(await loadSession(join(modelsFolder, "ppocr_rec.onnx")));

  const readings: { pageMs: number; share: number }[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    modelTime.ms = 0;
    const pageMs = await durationOf(async () => {
      const page = await decodeImageViaNativeImage(file);
      if (!page) throw new Error("The page could not be decoded");
      await recognizeInternal(models, page);
    });
    if (round >= FIRST_ROUNDS) readings.push({ pageMs, share: pageMs / modelTime.ms });
  }
  report("Reading a page of 40 lines", median(readings.map(({ pageMs }) => pageMs)), "ms");
  report(
    "Reading a page against running its models",
    median(readings.map(({ share }) => share)),
    "times",
    1.3,
  );
}

/**
 * Adds up the running time of all models, which share their code with `anyModel`. So both times come from the same
 * moments of a busy machine.
 */
function measureRuns(anyModel: InferenceSession) {
  const total = { ms: 0 };
  const shared: InferenceSession = Object.getPrototypeOf(anyModel);
  const run: (feeds: InferenceSession.FeedsType) => ReturnType<InferenceSession["run"]> = shared.run;
  shared.run = async function (feeds: InferenceSession.FeedsType) {
    const startedAt = performance.now();
    const outputs = await run.call(this, feeds);
    total.ms += performance.now() - startedAt;
    return outputs;
  };
  return total;
}
