import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { InferenceSession } from "onnxruntime-node";
import { createQueue } from "../../utils/createQueue.ts";
import type { DecodedImage } from "./rgbImage.ts";

type Colours = readonly [red: number, green: number, blue: number];
type ModelOutput = { data: Float32Array; dims: readonly number[] };

export type OcrModels = {
  detect: (picture: DecodedImage) => Promise<ModelOutput>;
  readLine: (picture: DecodedImage) => Promise<ModelOutput>;
  /** The height to which a line is scaled before it is read. */
  lineHeight: number;
  characters: string[];
};

const REC_HEIGHT = 48;
/** The means and deviations of red, green and blue in the pictures from which the models learnt. */
const DET_COLOURS = { mean: [0.485, 0.456, 0.406], deviation: [0.229, 0.224, 0.225] } as const;
const REC_COLOURS = { mean: [0.5, 0.5, 0.5], deviation: [0.5, 0.5, 0.5] } as const;

export async function loadOcrModels(folder: string): Promise<OcrModels> {
  const detector = await loadSession(join(folder, "ppocr_det.onnx"));
  const recogniser = await loadSession(join(folder, "ppocr_rec.onnx"));
  const alphabet = await readFile(join(folder, "cyrillic_dict.txt"), "utf8");
  return {
    detect: await runSession(detector, DET_COLOURS),
    readLine: await runSession(recogniser, REC_COLOURS),
    lineHeight: statedHeight(recogniser) ?? REC_HEIGHT,
    characters: alphabet.replaceAll("\r\n", "\n").replace(/\n$/, "").split("\n"),
  };
}

export async function loadSession(path: string) {
  const { InferenceSession } = await loadRuntime();
  // A plan of the memory pays only for inputs of one size; here it would triple the time of the first page.
  return InferenceSession.create(await readFile(path), { intraOpNumThreads: 2, enableMemPattern: false });
}

function loadRuntime() {
  return import("onnxruntime-node").catch((cause) => {
    throw new Error("OCR: onnxruntime-node недоступен", { cause });
  });
}

async function runSession(session: InferenceSession, colours: { mean: Colours; deviation: Colours }) {
  const { Tensor } = await loadRuntime();
  // All runs share one input, since fresh memory for each would cost more than filling it. So they take turns.
  const inTurn = createQueue();
  let input = new Float32Array(0);
  const inputValues = Float32Array.from({ length: 3 * 256 }, (_, index) => {
    const colour = Math.trunc(index / 256);
    return ((index % 256) / 255 - (colours.mean[colour] ?? 0)) / (colours.deviation[colour] ?? 1);
  });

  return ({ rgb, width, height }: DecodedImage) =>
    inTurn(async (): Promise<ModelOutput> => {
      if (input.length < rgb.length) input = new Float32Array(rgb.length);
      const planes = input.subarray(0, rgb.length);
      for (let y = 0; y < height; y++) fillRow(planes, rgb, y * width, (y + 1) * width, inputValues);
      const tensor = new Tensor("float32", planes, [1, 3, height, width]);
      const outputs = await session.run({ [session.inputNames[0] ?? ""]: tensor });
      const output = outputs[session.outputNames[0] ?? ""];
      if (!(output?.data instanceof Float32Array)) throw new Error("OCR: unexpected model output");
      return { data: output.data, dims: output.dims };
    });
}

/** One plane for each colour: all red values, then all green ones, then all blue ones. */
function fillRow(planes: Float32Array, rgb: Uint8Array, start: number, end: number, values: Float32Array) {
  const pixels = planes.length / 3;
  for (let pixel = start; pixel < end; pixel++) {
    const at = pixel * 3;
    planes[pixel] = values[rgb[at] ?? 0] ?? 0;
    planes[pixels + pixel] = values[256 + (rgb[at + 1] ?? 0)] ?? 0;
    planes[2 * pixels + pixel] = values[512 + (rgb[at + 2] ?? 0)] ?? 0;
  }
}

/** A model that takes lines of any height names that dimension instead of giving a number. */
function statedHeight(session: InferenceSession) {
  const input = session.inputMetadata[0];
  const height = input?.isTensor ? input.shape[2] : undefined;
  return typeof height === "number" && height > 0 ? height : null;
}
