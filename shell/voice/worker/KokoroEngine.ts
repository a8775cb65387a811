import { readFileSync } from "node:fs";
import { basename } from "node:path";
import type { InferenceSession, TensorConstructor } from "onnxruntime-node";

/** For each length of a text, counted in ids, the style in which a voice speaks it. */
export type Voicepack = Float32Array[];

const MAX_IDS = 510;
const STYLE_WIDTH = 256;
const VOICEPACK_BYTES = MAX_IDS * STYLE_WIDTH * Float32Array.BYTES_PER_ELEMENT;

const LOUDEST = 0.9;
const MAX_GAIN = 4;
/** Below this peak there is only silence, which must not be turned up. */
const SILENCE = 0.0001;

/** The model that turns phonemes into sound. */
export class KokoroEngine {
  readonly loadedMs: number;
  readonly #session: InferenceSession;
  readonly #Tensor: TensorConstructor;

  private constructor(session: InferenceSession, Tensor: TensorConstructor, loadedMs: number) {
    this.#session = session;
    this.#Tensor = Tensor;
    this.loadedMs = loadedMs;
  }

  static async create(modelPath: string, numThreads: number) {
    const startedAt = performance.now();
    const { InferenceSession, Tensor } = await import("onnxruntime-node");
    const session = await InferenceSession.create(modelPath, {
      graphOptimizationLevel: "all",
      intraOpNumThreads: numThreads,
    });
    const { inputNames } = session;
    if (inputNames.length !== 3) throw new Error(`unexpected inputs: ${inputNames.join(",")}`);
    return new KokoroEngine(session, Tensor, performance.now() - startedAt);
  }

  async synthesize(ids: number[], voicepack: Voicepack) {
    const style = voicepack[ids.length - 1];
    if (!style) throw new Error(`chunk ${ids.length} ids > ${MAX_IDS} — чанкер обязан резать до 500`);
    const Tensor = this.#Tensor;
    const inputs = [
      new Tensor("int64", BigInt64Array.from([0, ...ids, 0], BigInt), [1, ids.length + 2]),
      new Tensor("float32", style, [1, STYLE_WIDTH]),
      new Tensor("float32", Float32Array.of(1), [1]),
    ];
    // The names differ from model to model, their order does not.
    const feeds = Object.fromEntries(this.#session.inputNames.map((name, index) => [name, inputs[index]]));
    const [output] = Object.values(await this.#session.run(feeds as InferenceSession.FeedsType));
    if (!(output?.data instanceof Float32Array)) throw new Error("no outputs");
    return normalizePeak(output.data);
  }
}

export function loadVoicepack(path: string): Voicepack {
  const bytes = readFileSync(path);
  if (bytes.length !== VOICEPACK_BYTES) {
    throw new Error(`voicepack size ${bytes.length} != ${VOICEPACK_BYTES} (${basename(path)})`);
  }
  const numbers = new Float32Array(new Uint8Array(bytes).buffer);
  return Array.from({ length: MAX_IDS }, (_, row) =>
    numbers.subarray(row * STYLE_WIDTH, (row + 1) * STYLE_WIDTH),
  );
}

/** Makes every piece equally loud, so that a text does not swell and fade. */
export function normalizePeak(samples: Float32Array) {
  const peak = samples.reduce((loudest, sample) => Math.max(loudest, Math.abs(sample)), 0);
  const gain = peak > SILENCE ? Math.min(LOUDEST / peak, MAX_GAIN) : 1;
  return gain === 1 ? samples : samples.map((sample) => Math.max(-1, Math.min(1, sample * gain)));
}
