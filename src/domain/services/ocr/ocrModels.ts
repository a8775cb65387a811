import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { InferenceSession } from "onnxruntime-node";

type ModelOutput = { data: Float32Array; dims: readonly number[] };

export type OcrModels = {
  /** Takes the picture as three planes: all red values, all green ones, all blue ones. */
  detect: (planes: Float32Array, width: number, height: number) => Promise<ModelOutput>;
  readLine: (planes: Float32Array, width: number, height: number) => Promise<ModelOutput>;
  /** The height to which a line is scaled before it is read. */
  lineHeight: number;
  characters: string[];
};

const REC_HEIGHT = 48;

export async function loadOcrModels(folder: string): Promise<OcrModels> {
  const runtime = await import("onnxruntime-node").catch((cause) => {
    throw new Error("OCR: onnxruntime-node недоступен", { cause });
  });

  // A plan of the memory pays only for inputs of one size; here it would triple the time of the first page.
  const options = { intraOpNumThreads: 2, enableMemPattern: false };
  const load = async (name: string) =>
    runtime.InferenceSession.create(await readFile(join(folder, name)), options);
  const runSession =
    (session: InferenceSession) =>
    async (planes: Float32Array, width: number, height: number): Promise<ModelOutput> => {
      const input = new runtime.Tensor("float32", planes, [1, 3, height, width]);
      const outputs = await session.run({ [session.inputNames[0] ?? ""]: input });
      const output = outputs[session.outputNames[0] ?? ""];
      if (!(output?.data instanceof Float32Array)) throw new Error("OCR: unexpected model output");
      return { data: output.data, dims: output.dims };
    };

  const detector = await load("ppocr_det.onnx");
  const recogniser = await load("ppocr_rec.onnx");
  const alphabet = await readFile(join(folder, "cyrillic_dict.txt"), "utf8");
  return {
    detect: runSession(detector),
    readLine: runSession(recogniser),
    lineHeight: statedHeight(recogniser) ?? REC_HEIGHT,
    characters: alphabet.replaceAll("\r\n", "\n").replace(/\n$/, "").split("\n"),
  };
}

/** A model that takes lines of any height names that dimension instead of giving a number. */
function statedHeight(session: InferenceSession) {
  const input = session.inputMetadata[0];
  const height = input?.isTensor ? input.shape[2] : undefined;
  return typeof height === "number" && height > 0 ? height : null;
}
