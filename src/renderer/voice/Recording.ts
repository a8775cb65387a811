import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { failureText } from "../../domain/utils/humanizeError.ts";
import type { VoiceReports } from "../../domain/utils/voiceMessages.ts";
import { callDomain, onVoiceEvent } from "../lib/desktopBridge.ts";
import { type Microphone, openMicrophone } from "./openMicrophone.ts";
import { ttsPlayer } from "./TtsPlayer.ts";

export type VoiceState = "idle" | "recording" | "transcribing";

export type Listener = {
  /** Takes everything that was understood so far, while the recording goes on. */
  onPartial: (text: string) => void;
  /** Takes the whole text in the end; the empty one when nothing was understood. */
  onTranscribe: (text: string) => void;
  /** Takes the reason why nothing could be understood, in place of a text. */
  onFailure: (message: string) => void;
  onStateChange: (state: VoiceState) => void;
};

const SILENCE_LIMIT_MS = 20_000;
const TEXT_LIMIT_MS = 15_000;
/** A third of a second: few requests, and the text still follows closely. */
const CHUNK_SAMPLES = 5460;
/** The recogniser needs a pause to be sure of the last word. */
const SILENT_TAIL = new Float32Array(8000);

const NO_MICROPHONE = "Микрофон недоступен — подключите его и разрешите программам его слушать";

/** The one that listens, or did last. */
let newest: Recording | null = null;
/** Those that the recogniser was asked to hear, in that order … */
const asked = new Set<Recording>();
/** … and the one that it tells of: its messages bear no numbers. */
let heard: Recording | null = null;

onVoiceEvent(({ kind, payload }) => {
  if (kind === "stt-partial") heard?.hear(payload);
  if (kind === "stt-final") heard?.finish(payload.text);
  // Without one that was asked for, it answers the page that was here before a reload.
  if (kind === "stt-ready" && asked.size > 0) {
    heard?.finish();
    [heard = null] = asked;
    if (heard) asked.delete(heard);
    heard?.awaitText();
  }
  if (kind === "stt-error") {
    for (const recording of [heard, ...asked]) recording?.fail(payload.message);
    asked.clear();
  }
});

/** Whether somebody speaks to the application. Nothing is said aloud by itself then. */
export const isDictating = () => newest?.isRecording === true;

/** One dictation, from the press of the button to its text. It begins at once, and ends the one before. */
export class Recording {
  readonly #listener: Listener;
  #state: VoiceState = "recording";
  #microphone: Microphone | null = null;
  /** Once the recogniser listens. What is said before that waits for it. */
  readonly #begun = Promise.withResolvers<void>();
  #samples: number[] = [];
  #lastSpeechAt = Date.now();
  readonly #segments: string[] = [];
  #lastSegment = "";
  #patience: ReturnType<typeof setTimeout> | undefined;

  constructor(listener: Listener) {
    this.#listener = listener;
    newest?.stop();
    newest = this;
    // The microphone would hear it.
    ttsPlayer.stop();
    listener.onStateChange("recording");
    this.#begin().catch((error) => {
      console.warn("[VoiceInputButton]", error);
      asked.delete(this);
      this.fail(error instanceof DOMException ? NO_MICROPHONE : errorMessage(error));
    });
  }

  get isRecording() {
    return this.#state === "recording";
  }

  /** Ends the recording; its text follows. */
  stop() {
    if (this.#state !== "recording") return;
    if (!this.#microphone) return this.finish();
    this.#changeState("transcribing");
    this.#microphone.close();
    this.#feed(this.#samples);
    this.#feed(SILENT_TAIL);
    this.#onceBegun(() => {
      this.awaitText();
      callDomain("voice.sttFinish", {}).catch(() => this.finish());
    });
  }

  /** Drops the recording, or the text that is still to come. */
  cancel() {
    if (this.#state === "idle") return;
    this.#end();
    callDomain("voice.sttCancel", {}).catch(() => {});
  }

  hear({ text, isEndpoint }: VoiceReports["stt:partial"]) {
    this.awaitText();
    this.#lastSegment = text;
    if (isEndpoint) {
      this.#segments.push(text);
      this.#lastSegment = "";
    }
    if (this.#state === "recording") this.#listener.onPartial(this.#heardText());
  }

  /**
   * Gives up once no more text comes. On a slow computer the recogniser is still being loaded, or far behind the voice;
   * one that never gets ready is ended by the main process, which tells so.
   */
  awaitText() {
    if (this.#state !== "transcribing" || heard !== this) return;
    clearTimeout(this.#patience);
    this.#patience = setTimeout(() => this.finish(), TEXT_LIMIT_MS);
  }

  /** Nobody listens any more. What was understood before is worth more than the reason. */
  fail(message: string) {
    if (this.#state === "idle") return;
    if (this.#heardText()) return this.finish();
    this.#end();
    this.#listener.onFailure(failureText(message));
  }

  /** Without a final text, what was seen so far counts. */
  finish(text = "") {
    if (this.#state === "idle") return;
    this.#listener.onTranscribe(text.trim() || this.#heardText());
    this.#end();
  }

  async #begin() {
    const microphone = await openMicrophone({
      onSound: ({ samples, isSpeech }) => this.#take(samples, isSpeech),
      onLoss: () => this.stop(),
    });
    // Granted too late.
    if (this.#state !== "recording") return microphone.close();
    this.#microphone = microphone;
    asked.add(this);
    await callDomain("voice.sttStart", {});
    this.#begun.resolve();
  }

  #take(samples: number[], isSpeech: boolean) {
    if (this.#state !== "recording") return;
    this.#samples.push(...samples);
    if (this.#samples.length >= CHUNK_SAMPLES) {
      this.#feed(this.#samples);
      this.#samples = [];
    }
    if (isSpeech) this.#lastSpeechAt = Date.now();
    else if (Date.now() - this.#lastSpeechAt >= SILENCE_LIMIT_MS) this.stop();
  }

  #feed(samples: ArrayLike<number>) {
    this.#onceBegun(() => {
      // What a lost piece costs shows in the text, and the recording goes on.
      callDomain("voice.sttFeed", { samples: Float32Array.from(samples) }).catch(() => {});
    });
  }

  /** Keeps the order of the calls, and drops those of a recording that was given up. */
  async #onceBegun(send: () => void) {
    await this.#begun.promise;
    if (this.#state !== "idle") send();
  }

  #heardText() {
    return [...this.#segments, this.#lastSegment].filter(Boolean).join(" ");
  }

  #end() {
    clearTimeout(this.#patience);
    this.#microphone?.close();
    this.#changeState("idle");
  }

  #changeState(state: VoiceState) {
    this.#state = state;
    this.#listener.onStateChange(state);
  }
}
