import type { VoiceEvents } from "../../domain/utils/bridgeEvents.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { failureText } from "../../domain/utils/humanizeError.ts";
import { GAP_S } from "../../domain/utils/voiceMessages.ts";
import { createStore } from "../lib/createStore.ts";
import { callDomain, onVoiceEvent } from "../lib/desktopBridge.ts";
import { HEARS_SPEECH } from "./hearsSpeech.ts";

/** That of a message, which tells it from another one with the same words; the text itself where there is none. */
type SpeechId = string | number;

export type Speech = {
  state: "idle" | "preparing" | "playing" | "error";
  /** Of what is read, or could not be. */
  id: SpeechId;
  /** Why it failed. */
  message?: string;
};

type Options = { id?: SpeechId; voiceId?: string };
type SlowHint = { firstChunkMs: number };

const SILENT: Speech = { state: "idle", id: "" };
const LEAD_S = 0.02;
const MIN_END_DELAY_MS = 50;
const SLOW_MS = 60_000;

/** Reads one text at a time aloud, from its first sentence on while the others are still being made. */
export class TtsPlayer {
  readonly #speech = createStore(SILENT);
  readonly subscribe = this.#speech.subscribe;
  #onSlowHint: (hint: SlowHint) => void = () => {};
  /** Counts the texts, and whatever ended one. */
  #turn = 0;
  /** Of the present text; null until the main process has given the number. */
  #activeReqId: number | null = null;
  /** What still comes of these is not played. */
  readonly #droppedReqIds = new Set<number>();
  /** No more sound will come. */
  #isDone = false;
  #output: AudioContext | null = null;
  /** On the clock of the output. */
  #nextStartAt = 0;
  /** Runs as long as something can be heard. */
  #soundEnd: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    onVoiceEvent(({ kind, payload }) => {
      if (kind === "tts-state") this.#onState(payload);
      if (kind === "tts-chunk") this.#play(payload);
      if (kind === "meeting-entered") this.stop();
    });
  }

  get speech() {
    return this.#speech.get();
  }

  isActive() {
    return this.speech.state === "preparing" || this.speech.state === "playing";
  }

  /** Takes the place of whatever is being read. False when it can't be read: then `speech` tells why, unless there is no voice. */
  async speak(text: string, { id = text, voiceId }: Options = {}) {
    if (!text.trim() || !HEARS_SPEECH) return false;
    this.#take({ state: "preparing", id });
    const turn = this.#turn;
    try {
      const { reqId } = await callDomain("voice.ttsSpeak", { text, voiceId });
      if (turn === this.#turn) this.#activeReqId = reqId;
      else this.#droppedReqIds.add(reqId);
      return true;
    } catch (error) {
      // Nobody waits for it any more.
      if (turn !== this.#turn) return true;
      const isWithoutVoice = error instanceof Error && error.name === "NoBundle";
      this.#take(isWithoutVoice ? SILENT : { state: "error", id, message: errorMessage(error) });
      return false;
    }
  }

  /** Also while the voice is still being prepared: no sound comes any more. */
  stop() {
    if (this.speech.state === "idle") return;
    this.#take(SILENT);
    callDomain("voice.ttsStop", {}).catch(() => {});
  }

  /** Calls back when somebody had to wait more than a minute for the first sound. */
  onSlowHint(callback: (hint: SlowHint) => void) {
    this.#onSlowHint = callback;
  }

  /** Ends what was read before, with all its sound. */
  #take(speech: Speech) {
    this.#turn++;
    if (this.#activeReqId !== null) this.#droppedReqIds.add(this.#activeReqId);
    this.#activeReqId = null;
    this.#isDone = false;
    clearTimeout(this.#soundEnd);
    this.#soundEnd = undefined;
    this.#output?.close().catch(() => {});
    this.#output = null;
    this.#nextStartAt = 0;
    this.#speech.change(() => speech);
  }

  #isWanted(reqId: number) {
    if (!this.isActive()) return false;
    return this.#activeReqId === null ? !this.#droppedReqIds.has(reqId) : reqId === this.#activeReqId;
  }

  #onState({ state, reqId, init, firstChunkMs, message = "" }: VoiceEvents["tts-state"]) {
    const failed = { ...this.speech, state: "error", message: failureText(message) } as const;
    if (init) {
      // What has been made already is played to its end.
      if (state === "error" && this.isActive() && !this.#isDone) this.#take(failed);
      return;
    }
    if (reqId === undefined || !this.#isWanted(reqId)) return;
    if (state === "error") this.#take(failed);
    if (state === "stopped") this.#take(SILENT);
    if (state === "playing") {
      this.#speech.change((speech) => ({ ...speech, state }));
      if (firstChunkMs !== undefined) this.#tellDelay(firstChunkMs);
    }
    if (state === "done") {
      this.#isDone = true;
      this.#endWhenSilent();
    }
  }

  #tellDelay(firstChunkMs: number) {
    console.debug(`[TtsPlayer] первый звук через ${Math.round(firstChunkMs)}мс`);
    if (firstChunkMs > SLOW_MS) this.#onSlowHint({ firstChunkMs });
  }

  #play({ reqId, samples, sampleRate }: VoiceEvents["tts-chunk"]) {
    if (!this.#isWanted(reqId) || samples.length === 0) return;
    try {
      this.#output ??= new AudioContext();
      const output = this.#output;
      if (output.state === "suspended") output.resume().catch(() => {});
      const buffer = output.createBuffer(1, samples.length, sampleRate);
      buffer.copyToChannel(Float32Array.from(samples), 0);
      const source = new AudioBufferSourceNode(output, { buffer });
      source.connect(output.destination);
      const startAt = Math.max(this.#nextStartAt, output.currentTime + LEAD_S);
      source.start(startAt);
      this.#nextStartAt = startAt + buffer.duration + GAP_S;
      this.#awaitSilence((this.#nextStartAt - output.currentTime) * 1000);
    } catch (error) {
      console.warn("[TtsPlayer]", error);
      this.#take({ ...this.speech, state: "error", message: "Не удалось воспроизвести звук" });
    }
  }

  #awaitSilence(restMs: number) {
    clearTimeout(this.#soundEnd);
    this.#soundEnd = setTimeout(
      () => {
        this.#soundEnd = undefined;
        this.#endWhenSilent();
      },
      Math.max(MIN_END_DELAY_MS, restMs),
    );
  }

  /** On a slow computer there may be silence between two sentences. */
  #endWhenSilent() {
    if (this.#isDone && this.#soundEnd === undefined) this.#take(SILENT);
  }
}

/** The one of this window. */
export const ttsPlayer = new TtsPlayer();
