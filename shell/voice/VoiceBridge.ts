/*
 * Turns wishes to speak or to take dictation into messages for a separate voice process, and its
 * reports into events and settled promises. A text passes from its order through the loading of an
 * engine to `tts:speak`; it can be dropped at each wait by an abort signal, and afterwards by its
 * request id, which decides which reports are passed on. All waits for an engine share one set,
 * settled by a ready report, an error or the end of the process. That end also clears the loaded
 * engine, while the finding that the build cannot speak stays.
 */
import type { Emit, VoiceEvents } from "../../src/domain/utils/bridgeEvents.ts";
import type { EnginePaths, VoiceEngineId } from "../../src/domain/utils/voiceEngines.ts";
import {
  type Samples,
  SPEECH_MODULE_MISSING,
  type VoiceMessage,
  type VoiceReports,
} from "../../src/domain/utils/voiceMessages.ts";
import { ANSWER_LIMIT_MS, VoiceProcess } from "./VoiceProcess.ts";

type Options = { emit: Emit<VoiceEvents>; log: (line: string) => void; workerFile?: URL };

type SpeechEngine = { engineId: VoiceEngineId; paths: EnginePaths };
export type SpeechOrder = SpeechEngine & { text: string; voiceId: string };

const WORKER_FILE = new URL("worker/sherpaWorker.ts", import.meta.url);
/** On a slow computer a sentence takes its time. */
const SPEAK_WATCHDOG_MS = 90_000;
/**
 * After these states no further sign is expected, so the watchdog must not run on.
 */
const SPEAK_TERMINAL = ["done", "stopped", "error"];

const OK = { ok: true } as const;

/** Speech for the windows: passes their wishes to the voice process, and tells them how it fares. */
export class VoiceBridge {
  readonly #emit: Options["emit"];
  readonly #log: Options["log"];
  readonly #worker: VoiceProcess;

  #loadedEngine: VoiceEngineId | null = null;
  /**
   * Waits are not told apart by engine: one ready report releases them all. A text replaced
   * meanwhile is released too, and then finds its signal aborted.
   */
  readonly #initWaiters = new Set<PromiseWithResolvers<void>>();
  /** Tells the user that this build cannot speak; once known, it stays so. */
  #engineUnavailable: string | null = null;
  #pipeline: VoiceReports["tts:ready"]["pipeline"] | undefined;

  #lastState: VoiceEvents["tts-state"]["state"] = "idle";
  /**
   * Counts up for dropped texts as well, so no two answers of `speak` share an id.
   */
  #lastReqId = 0;
  /** The request whose sound is wanted. */
  #spokenReqId: number | null = null;
  #speaking = new AbortController();
  #speakWatchdog: NodeJS.Timeout | undefined;

  constructor({ emit, log, workerFile = WORKER_FILE }: Options) {
    this.#emit = emit;
    this.#log = log;
    this.#worker = new VoiceProcess({
      workerFile,
      log,
      onMessage: (message) => this.#onMessage(message),
      onEnd: (code, progress) => this.#onEnd(code, progress),
    });
  }

  /** Replaces the text before from this moment on, also while the order is still being worked out. */
  async speak(order: Promise<SpeechOrder>) {
    // Aborts the controller of the text before, so it has to run before the new one is put in its
    // place.
    this.#dropSpeech();
    this.#speaking = new AbortController();
    // Kept in a local variable, because a later call replaces the field while this one is waiting.
    const { signal } = this.#speaking;
    try {
      const { text, voiceId, ...engine } = await order;
      // Tested after each wait, since a stop or a newer text may have come in between.
      signal.throwIfAborted();
      this.#requireEngine();
      // Set before the engine is loaded, because the event about its readiness carries this state.
      this.#lastState = "preparing";
      await this.#initEngine(engine);
      signal.throwIfAborted();
      // From here to `#watchSpeech` nothing is awaited, so no report on this id can be handled
      // before the id is known as the wanted one.
      const reqId = ++this.#lastReqId;
      this.#worker.post("tts:speak", { reqId, text, voiceId });
      this.#watchSpeech(reqId);
      return { ...OK, reqId };
    } catch (error) {
      // Nobody waits for this text any more, and a refusal would offer to install voices.
      if (signal.aborted) return { ...OK, reqId: ++this.#lastReqId };
      throw error;
    }
  }

  /** Loads an engine before it has to speak. */
  async preload(engine: Promise<SpeechEngine>) {
    // Touches neither the abort signal nor the wanted id, so a text being spoken goes on.
    const { engineId, paths } = await engine;
    this.#requireEngine();
    await this.#initEngine({ engineId, paths });
    return OK;
  }

  async stop() {
    // A `speak` that still waits for its engine or its order answers `ok` after this, not with an
    // error.
    this.#dropSpeech();
    this.#lastState = "idle";
    this.#worker.post("tts:stop", {});
    return OK;
  }

  status() {
    return {
      ttsState: this.#lastState,
      workerRunning: this.#worker.isRunning,
      pipeline: this.#pipeline,
      engineUnavailable: this.#engineUnavailable,
    };
  }

  async sttStart({ modelDir }: { modelDir: string }) {
    await this.#worker.ensureWorker();
    this.#worker.post("stt:init", { modelDir });
    // The call returns without waiting for the model. Its readiness or failure comes later as an
    // event, and this limit keeps that wait from being endless.
    this.#worker.limitWait(ANSWER_LIMIT_MS);
    return OK;
  }

  async sttFeed({ samples }: { samples: Samples }) {
    // Samples do not start a process: a new one would not have had its `stt:init`.
    if (!this.#worker.isRunning) throw new Error("Распознавание не запущено");
    this.#worker.post("stt:feed", { samples });
    return OK;
  }

  async sttFinish() {
    this.#worker.post("stt:finish", {});
    return OK;
  }

  async sttCancel() {
    this.#worker.post("stt:cancel", {});
    return OK;
  }

  #requireEngine() {
    if (this.#engineUnavailable) throw noBundle(this.#engineUnavailable);
  }

  async #initEngine({ engineId, paths }: SpeechEngine) {
    // The remembered engine counts only while nobody waits. With "irina" loaded and "kokoro" on
    // its way, a new text for "irina" has to wait as well.
    const isLoaded = this.#loadedEngine === engineId && this.#initWaiters.size === 0;
    await this.#worker.ensureWorker();
    // The voice process also looks whether the files of the engine have changed.
    this.#worker.post("tts:init", { engineId, paths, sid: paths.voicesSid });
    if (isLoaded) return;

    const wait = Promise.withResolvers<void>();
    this.#initWaiters.add(wait);
    // The timeout rejects only this wait; the `finally` below then takes it out of the set.
    const limit = this.#worker.limitWait(ANSWER_LIMIT_MS, () => {
      this.#log("таймаут инициализации движка (60с)");
      wait.reject(new Error("Голосовой движок не ответил (таймаут инициализации)"));
    });
    try {
      await wait.promise;
      this.#loadedEngine = engineId;
    } finally {
      // Runs after success, refusal and timeout alike. A wait left in the set would make every
      // later call believe that an engine is still loading.
      clearTimeout(limit);
      this.#initWaiters.delete(wait);
    }
  }

  #dropSpeech() {
    // The abort reaches a text that is still waiting, the second call one that has already been
    // sent.
    this.#speaking.abort();
    this.#forgetSpeech();
  }

  #forgetSpeech() {
    this.#spokenReqId = null;
    clearTimeout(this.#speakWatchdog);
  }

  /** Counts the time from the latest sign of this request. */
  #watchSpeech(reqId: number) {
    this.#forgetSpeech();
    this.#spokenReqId = reqId;
    this.#speakWatchdog = this.#worker.limitWait(SPEAK_WATCHDOG_MS, () => {
      // Comes first, so that sound arriving after all is no longer passed on for a text already
      // reported as failed.
      this.#forgetSpeech();
      this.#lastState = "error";
      this.#log(`tts-воркер молчит после speak (req ${reqId}) — watchdog ${SPEAK_WATCHDOG_MS / 1000}с`);
      const message = "Голосовой движок не отвечает — озвучка остановлена";
      this.#emit("tts-state", { reqId, state: "error", message });
    });
  }

  #onMessage(message: VoiceMessage<VoiceReports>) {
    switch (message.type) {
      case "tts:state":
        return this.#onSpeechState(message);
      case "tts:chunk":
        // Sound of a stopped or replaced text ends here. A wanted piece also starts the 90 seconds
        // anew.
        if (message.reqId !== this.#spokenReqId) return;
        this.#watchSpeech(message.reqId);
        return this.#emit("tts-chunk", message);
      case "tts:ready":
        return this.#onEngineReady(message);
      case "tts:error":
        return this.#onEngineError(message);
      case "stt:ready":
        return this.#emit("stt-ready", message);
      case "stt:error":
        return this.#emit("stt-error", message);
      case "stt:partial":
        return this.#emit("stt-partial", message);
      case "stt:final":
        return this.#emit("stt-final", message);
    }
  }

  #onSpeechState(message: VoiceReports["tts:state"]) {
    const { reqId, state } = message;
    this.#lastState = state;
    // Must be worked out before `#forgetSpeech` clears the id, or the final "done" of a wanted
    // text would never be emitted.
    const isWanted = reqId === this.#spokenReqId;
    if (isWanted && SPEAK_TERMINAL.includes(state)) this.#forgetSpeech();
    else if (isWanted) this.#watchSpeech(reqId);
    // Of a text that was stopped or replaced, only its end is still of interest.
    if (isWanted || state === "stopped") this.#emit("tts-state", message);
  }

  #onEngineReady({ engineId, pipeline }: VoiceReports["tts:ready"]) {
    this.#pipeline = pipeline;
    this.#log(`tts:ready (engine=${engineId}, pipeline=${pipeline})`);
    this.#emit("tts-state", { state: this.#lastState, engineId, pipeline, init: true });
    for (const wait of this.#initWaiters) wait.resolve();
  }

  #onEngineError({ engineId, message }: VoiceReports["tts:error"]) {
    this.#lastState = "error";
    const text = humanizeTtsInitError(message);
    // A missing module is lasting: later calls are refused by `#requireEngine` without asking the
    // process. No event is sent, as the callers get the "NoBundle" error.
    if (message.startsWith(SPEECH_MODULE_MISSING)) {
      this.#engineUnavailable = text;
      this.#log(`движок недоступен (сборка без голосового модуля): ${message}`);
      return this.#refuseWaits(noBundle(text));
    }
    this.#log(`tts:error (init): ${message}`);
    this.#emit("tts-state", { state: "error", engineId, message: text, init: true });
    this.#refuseWaits(new Error(text));
  }

  /**
   * `code` is an exit code such as 1, or the name of a signal such as "SIGKILL".
   */
  #onEnd(code: number | string, { hadStarted, wasIdle }: { hadStarted: boolean; wasIdle: boolean }) {
    this.#forgetSpeech();
    this.#loadedEngine = null;
    this.#lastState = "idle";
    // The fields above are reset even for an idle end, so the next text waits for its engine in
    // the new process. Nobody needs to be told.
    if (wasIdle) return;
    this.#refuseWaits(new Error(`Голосовой движок остановился (код ${code})`));
    const message = "Голосовой движок остановлен";
    if (hadStarted) this.#emit("tts-state", { state: "error", init: true, message });
    // Else people would go on speaking to nobody.
    this.#emit("stt-error", { message });
  }

  #refuseWaits(error: Error) {
    // The set is not emptied here: each wait removes itself in the `finally` of `#initEngine`,
    // which runs after this loop.
    for (const wait of this.#initWaiters) wait.reject(error);
  }
}

/** By this name the windows know that there is nothing to speak with, and stay silent. */
export function noBundle(message: string) {
  const error = new Error(message);
  error.name = "NoBundle";
  return error;
}

function humanizeTtsInitError(message: string) {
  if (message.startsWith(SPEECH_MODULE_MISSING)) {
    return "Голосовой движок недоступен в этой сборке приложения (голосовой модуль в неё не входит)";
  }
  // Behind "Tried" stand the paths that a loader has looked at.
  const [firstLine = ""] = message.split(/\r?\n| Tried /, 1);
  // "no library Tried a, b" becomes "no library". A message with nothing before its first break
  // falls back to the general text, so the user is never shown an empty one.
  return firstLine.slice(0, 300) || "Движок не запустился";
}
