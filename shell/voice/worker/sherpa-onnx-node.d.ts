/**
 * Types for the parts of the native speech library that are used here; nothing of it exists at run
 * time. OfflineTts turns a text into samples in one call. OnlineRecognizer works on a stream that
 * it creates itself: sound is put into the stream, decoded while isReady holds, and read with
 * getResult, and reset prepares the stream for the next utterance.
 */
declare module "sherpa-onnx-node" {
  type Engine = { numThreads: number; provider: "cpu"; debug: boolean };

  type KokoroModel = {
    model: string;
    voices: string;
    tokens: string;
    dataDir: string;
    lang: string;
    lengthScale: number;
  };
  type VitsModel = { model: string; tokens: string; dataDir: string };

  class OfflineTts {
    constructor(config: {
      /**
       * The settings of the engine lie beside those of the model, under a key that tells its kind.
       */
      model: Engine & ({ kokoro: KokoroModel } | { vits: VitsModel });
      maxNumSentences?: number;
      silenceScale?: number;
    });
    readonly sampleRate: number;
    readonly numSpeakers: number;
    generate(request: { text: string; sid: number; speed: number }): { samples: Float32Array };
  }

  class OnlineRecognizer {
    constructor(config: {
      featConfig: { sampleRate: number; featureDim: number };
      modelConfig: Engine & {
        transducer: { encoder: string; decoder: string; joiner: string };
        tokens: string;
      };
      decodingMethod: "greedy_search";
      enableEndpoint: boolean;
    });
    createStream(): OnlineStream;
    isReady(stream: OnlineStream): boolean;
    decode(stream: OnlineStream): void;
    isEndpoint(stream: OnlineStream): boolean;
    reset(stream: OnlineStream): void;
    getResult(stream: OnlineStream): { text: string };
  }

  type OnlineStream = { acceptWaveform(sound: { samples: Float32Array; sampleRate: number }): void };

  const sherpa: { OfflineTts: typeof OfflineTts; OnlineRecognizer: typeof OnlineRecognizer };
  export default sherpa;
  // Exported as types only; the classes themselves come from the default export.
  export type { OnlineRecognizer, OnlineStream };
}
