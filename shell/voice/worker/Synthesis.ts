import { statSync } from "node:fs";
import { setImmediate, setTimeout } from "node:timers/promises";
import { createQueue } from "../../../src/domain/utils/createQueue.ts";
import { errorMessage } from "../../../src/domain/utils/errorMessage.ts";
import type { VoiceEngineId } from "../../../src/domain/utils/voiceEngines.ts";
import { GAP_S, type VoiceReports, type VoiceRequests } from "../../../src/domain/utils/voiceMessages.ts";
import { openVoices, type Voices } from "./openVoices.ts";
import { report } from "./report.ts";
import { sanitizeTtsText } from "./sanitizeTtsText.ts";
import { splitSentences } from "./splitSentences.ts";

type Engine = { engineId: VoiceEngineId; voices: Voices; tokensChangedAt: number };

/** The window keeps all that nobody has heard yet: of a long text it would be gigabytes. */
const AHEAD_MS = 60_000;
/** Until the next look at the clock, and the next sign of life. */
const PAUSE_MS = 5000;

/** Speaks one text at a time with the voices of one package. */
export class Synthesis {
  readonly #inTurn = createQueue();
  #engine: Engine | null = null;
  /** The engine that was asked for last, for the texts that follow. */
  #wanted: Promise<Engine> | null = null;
  #speaking = new AbortController();

  async ttsInit(request: VoiceRequests["tts:init"]) {
    this.#wanted = this.#inTurn(() => this.#ensureTts(request));
    const { engineId, voices } = await this.#wanted;
    const { pipeline, sampleRate, numSpeakers } = voices;
    await report("tts:ready", { engineId, pipeline, sampleRate, numSpeakers });
  }

  async #ensureTts({ engineId, paths, sid }: VoiceRequests["tts:init"]) {
    const tokensChangedAt = statSync(paths.tokens, { throwIfNoEntry: false })?.mtimeMs;
    const present = this.#engine;
    if (present?.engineId === engineId) {
      // Only the speech library reads the list of tokens, which an update of the application may have changed.
      const isOutdated = (tokensChangedAt ?? 0) > present.tokensChangedAt;
      if (present.voices.pipeline === "kokoro-custom" || !isOutdated) return present;
    }
    const voices = await openVoices(paths, sid);
    this.#engine = { engineId, voices, tokensChangedAt: tokensChangedAt ?? Date.now() };
    return this.#engine;
  }

  ttsStop() {
    this.#speaking.abort();
  }

  /** Ends the text before. */
  async ttsSpeak({ reqId, text, voiceId }: VoiceRequests["tts:speak"]) {
    this.ttsStop();
    this.#speaking = new AbortController();
    const { signal } = this.#speaking;
    const tell = (state: VoiceReports["tts:state"]["state"], details = {}) =>
      report("tts:state", { reqId, state, engineId: this.#engine?.engineId, ...details });

    try {
      const engine = await this.#wanted;
      if (!engine) throw new Error("Голосовой движок не запущен");
      await tell("preparing");
      const startedAt = performance.now();
      const speaker = engine.voices.choose(voiceId);
      const pieces: string[] = [];
      for (const sentence of splitSentences(sanitizeTtsText(text))) {
        await takeMessages(signal);
        // Of a sentence without words, such as a smiley, nothing may be left.
        pieces.push(...speaker.read(sentence).filter((piece) => piece.trim()));
      }

      let firstChunkMs: number | undefined;
      /** When all that was sent will have been heard. */
      let heardAt = 0;
      for (const [index, piece] of pieces.entries()) {
        while (heardAt - performance.now() > AHEAD_MS) {
          await setTimeout(PAUSE_MS, undefined, { signal });
          // After a silent pause a slow piece would be taken for the end of this process.
          await tell("playing");
        }
        await takeMessages(signal);
        const samples = await speaker.speak(piece);
        await takeMessages(signal);
        if (firstChunkMs === undefined) {
          firstChunkMs = performance.now() - startedAt;
          await tell("playing", { firstChunkMs });
        }
        const { sampleRate } = engine.voices;
        await report("tts:chunk", { reqId, index, samples, sampleRate, done: index === pieces.length - 1 });
        heardAt = Math.max(heardAt, performance.now()) + (samples.length / sampleRate + GAP_S) * 1000;
      }
      await tell("done", { firstChunkMs });
    } catch (error) {
      if (signal.aborted) await tell("stopped");
      else await tell("error", { message: errorMessage(error) });
    }
  }
}

/** Reading and speaking hold up all messages of this process; here they come in, a request to stop among them. */
async function takeMessages(signal: AbortSignal) {
  await setImmediate();
  signal.throwIfAborted();
}
