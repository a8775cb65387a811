import { join } from "node:path";
import type { OnlineRecognizer, OnlineStream } from "sherpa-onnx-node";
import type { Samples } from "../../../src/domain/utils/voiceMessages.ts";
import { loadSherpa, SHERPA_ENGINE } from "./sherpa.ts";

const SAMPLE_RATE = 16_000;

/** Turns speech into text while it comes in. */
export class Dictation {
  #recogniser: OnlineRecognizer | null = null;
  #modelDir: string | null = null;
  #recStream: OnlineStream | null = null;
  /** The segments that have ended. */
  #sttCommitted: string[] = [];
  /** The text so far of the present segment. */
  #sttActive = "";

  /** Begins anew; what was dictated before is dropped. */
  async sttInit(modelDir: string) {
    // Each recogniser takes the memory of its model, and keeps it until the runtime clears up.
    if (this.#modelDir !== modelDir) {
      this.#recogniser = await openRecogniser(modelDir);
      this.#modelDir = modelDir;
    }
    this.sttCancel();
  }

  /** Answers a segment that has ended, or the present one when its text has changed. */
  sttFeed(sound: Samples) {
    const recogniser = this.#recogniser;
    const samples = Float32Array.from(sound);
    if (!recogniser || samples.length === 0) return null;
    this.#recStream ??= recogniser.createStream();
    this.#recStream.acceptWaveform({ samples, sampleRate: SAMPLE_RATE });
    while (recogniser.isReady(this.#recStream)) recogniser.decode(this.#recStream);

    const text = recogniser.getResult(this.#recStream).text.trim();
    if (text && recogniser.isEndpoint(this.#recStream)) {
      this.#sttCommitted.push(text);
      this.#sttActive = "";
      recogniser.reset(this.#recStream);
      return { text, isEndpoint: true };
    }
    if (text === this.#sttActive) return null;
    this.#sttActive = text;
    return { text, isEndpoint: false };
  }

  /** Answers all that was dictated. */
  sttFinish() {
    const text = [...this.#sttCommitted, this.#sttActive].filter(Boolean).join(" ").replace(/\s+/g, " ");
    this.sttCancel();
    return text;
  }

  sttCancel() {
    this.#recStream = null;
    this.#sttCommitted = [];
    this.#sttActive = "";
  }
}

async function openRecogniser(modelDir: string) {
  const { OnlineRecognizer } = await loadSherpa();
  const file = (name: string) => join(modelDir, name);
  return new OnlineRecognizer({
    featConfig: { sampleRate: SAMPLE_RATE, featureDim: 80 },
    modelConfig: {
      ...SHERPA_ENGINE,
      transducer: {
        encoder: file("encoder.onnx"),
        decoder: file("decoder.onnx"),
        joiner: file("joiner.onnx"),
      },
      tokens: file("tokens.txt"),
    },
    decodingMethod: "greedy_search",
    enableEndpoint: true,
  });
}
