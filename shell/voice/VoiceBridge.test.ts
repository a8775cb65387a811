/*
 * Runs the bridge against a real child process whose script each test writes for itself. The
 * script prints every request it receives, the bridge logs that output, and the tests read the
 * order of requests back from the log, while events are collected in an array. Since messages
 * cross between processes, results are polled for instead of being expected at once. Tests of time
 * limits fake only the timeouts and move that clock by hand.
 */
import { renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { type BridgeEvent, emitInto, type VoiceEvents } from "../../src/domain/utils/bridgeEvents.ts";
import type { VoiceEngineId } from "../../src/domain/utils/voiceEngines.ts";
import {
  SPEECH_MODULE_MISSING,
  type VoiceMessage,
  type VoiceReports,
  type VoiceRequests,
} from "../../src/domain/utils/voiceMessages.ts";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { noBundle, VoiceBridge } from "./VoiceBridge.ts";

/**
 * Only its source text reaches the other process, so a reaction may use its two parameters and
 * globals, but no variable of the test around it.
 */
type React = (
  request: VoiceMessage<VoiceRequests>,
  tell: (report: VoiceMessage<VoiceReports>) => void,
) => void;

let events: BridgeEvent<VoiceEvents>[];
let log: string[];
let workerFile: string;

beforeEach(() => {
  events = [];
  log = [];
});

/** `react` is carried over to the voice process as text. */
function bridgeTo(react: React, { greets = true } = {}) {
  // Each bridge gets a folder of its own, and the path is kept because one test later puts another
  // file in its place.
  workerFile = join(temporaryFolder(), "voiceProcess.mjs");
  writeFileSync(
    workerFile,
    `const tell = (report) => process.send(report);
     process.on("message", (request) => {
       console.log([request.type, request.text].join(" ").trim());
       (${react})(request, tell);
     });
     process.on("disconnect", () => process.exit());
     if (${greets}) tell({ type: "worker:hello" });`,
  );
  return new VoiceBridge({
    emit: emitInto<VoiceEvents>((event) => events.push(event)),
    // Output of the voice process arrives here too, marked `[worker]`, and `requests` picks the
    // `tts:` and `stt:` lines out of it.
    log: (line) => log.push(line),
    workerFile: pathToFileURL(workerFile),
  });
}

/**
 * Being async, it gives the promise that `speak` and `preload` expect. `model` is no real path
 * here: tests use it to hand the reaction a word or an error message.
 */
const order = async (text: string, { engineId = "irina" as VoiceEngineId, model = "" } = {}) => {
  const paths = { engine: "vits" as const, model, tokens: "", dataDir: "", voicesSid: [] };
  return { engineId, voiceId: "irina", paths, text };
};

/** What the voice process was told after its start. */
const requests = () => log.flatMap((line) => /^\[worker\] ([st]t[st]:.*)/.exec(line)?.[1] ?? []);

test("the next text of an engine goes out at once, and late sound of the one before is kept back", async () => {
  const bridge = bridgeTo((request, tell) => {
    if (request.type === "tts:init") {
      tell({ type: "tts:ready", engineId: request.engineId, sampleRate: 8000, pipeline: "sherpa" });
    }
    // The first text stays without any report. Only the second sets off reports for both, so those
    // of request 1 surely come after it was replaced.
    if (request.type !== "tts:speak" || request.reqId === 1) return;
    for (const reqId of [1, 2]) {
      tell({ type: "tts:state", reqId, state: "playing" });
      tell({ type: "tts:chunk", reqId, index: 0, samples: Float32Array.of(1), sampleRate: 8000, done: true });
      tell({ type: "tts:state", reqId, state: reqId === 1 ? "stopped" : "done" });
    }
  });

  expect(await bridge.speak(order("Раз"))).toEqual({ ok: true, reqId: 1 });
  expect(await bridge.speak(order("Два"))).toEqual({ ok: true, reqId: 2 });

  await expect.poll(() => bridge.status()).toMatchObject({ ttsState: "done", pipeline: "sherpa" });
  // `tts:init` goes out before the second text as well, but the bridge does not wait for its
  // answer, as the engine is already loaded.
  expect(requests()).toEqual(["tts:init", "tts:speak Раз", "tts:init", "tts:speak Два"]);
  // Events about the engine carry no `reqId` and are left out. Of request 1 only "stopped" gets
  // through; its "playing" and its sound are dropped.
  expect(events.map(({ payload }) => payload).filter((payload) => "reqId" in payload)).toMatchObject([
    { reqId: 1, state: "stopped" },
    { reqId: 2, state: "playing" },
    { reqId: 2, samples: Float32Array.of(1) },
    { reqId: 2, state: "done" },
  ]);
});

test("what is stopped or replaced while it waits is never spoken, and is no failure", async () => {
  const bridge = bridgeTo((request, tell) => {
    // An engine without a `model` never reports ready by itself, which keeps its text waiting. A
    // stop makes the process report ready, so the waiting text goes on and must notice that it was
    // dropped.
    const isLoaded = request.type === "tts:stop" || (request.type === "tts:init" && request.paths.model);
    if (isLoaded) tell({ type: "tts:ready", engineId: "irina", sampleRate: 8000, pipeline: "sherpa" });
  });

  const replaced = bridge.speak(order("Раз"));
  await expect.poll(requests).toEqual(["tts:init"]);
  await bridge.speak(order("Два", { model: "ready" }));
  const stopped = bridge.speak(order("Три", { engineId: "kokoro" }));
  // Two orders for the first engine, one spoken text and the init of "kokoro" make four. Only then
  // is the third text surely waiting for its engine.
  await expect.poll(requests).toHaveLength(4);
  await bridge.stop();
  // The order fails only after `stop` has already dropped it, because a rejection is handled once
  // the running code has ended. So the refusal is swallowed and the answer is still `ok`.
  const unresolved = bridge.speak(Promise.reject(noBundle("Голосовой пакет не установлен")));
  await bridge.stop();

  for (const answer of [replaced, stopped, unresolved]) expect(await answer).toMatchObject({ ok: true });
  await bridge.speak(order("Четыре", { model: "ready" }));
  await expect.poll(requests).toContain("tts:speak Четыре");
  expect(requests().filter((line) => line.startsWith("tts:speak"))).toEqual([
    "tts:speak Два",
    "tts:speak Четыре",
  ]);
});

test("the end of the voice process ends what it was doing, and the next call starts it anew", async () => {
  const bridge = bridgeTo((request) => {
    if (request.type === "stt:feed") process.kill(process.pid, "SIGKILL");
  });
  await expect(bridge.sttFeed({ samples: [] })).rejects.toThrow("Распознавание не запущено");
  await bridge.sttStart({ modelDir: "" });
  // The expectation is attached before the process dies, so that the rejection never stands
  // unhandled.
  const refused = expect(bridge.speak(order("Раз"))).rejects.toThrow(
    "Голосовой движок остановился (код SIGKILL)",
  );
  // This request makes the process kill itself while the text still waits for its engine.
  await bridge.sttFeed({ samples: [] });
  await refused;

  const message = "Голосовой движок остановлен";
  expect(events).toEqual([
    { kind: "tts-state", payload: { state: "error", init: true, message } },
    { kind: "stt-error", payload: { message } },
  ]);
  // The event said "error", but the state is back to "idle", since the next call may simply start
  // a new process.
  expect(bridge.status()).toMatchObject({ ttsState: "idle", workerRunning: false });
  // Finishing a dictation does not start a process; only `sttStart` does so below.
  await bridge.sttFinish();
  expect(bridge.status().workerRunning).toBe(false);
  await bridge.sttStart({ modelDir: "" });
  await expect.poll(() => requests().at(-1)).toBe("stt:init");
});

// What is shown ends at the first line break or at " Tried ", and after 300 characters. An empty
// message gets a text of its own.
test.each([
  { message: "no model\r\nat line 3", shown: "no model" },
  { message: "no library Tried a, b", shown: "no library" },
  { message: "x".repeat(400), shown: "x".repeat(300) },
  { message: "", shown: "Движок не запустился" },
])("an engine that fails with $message is reported as $shown", async ({ message, shown }) => {
  const bridge = bridgeTo((request, tell) => {
    if (request.type === "tts:init")
      tell({ type: "tts:error", engineId: "irina", message: request.paths.model });
  });
  // An Error object is compared by its whole message. A plain string would only have to be
  // contained, and 300 of the 400 letters would pass even uncut.
  await expect(bridge.speak(order("Раз", { model: message }))).rejects.toThrow(new Error(shown));
  expect(events).toMatchObject([{ payload: { state: "error", init: true, message: shown } }]);
});

test("a build without the speech library says so once and for all, but tries to take dictation", async () => {
  const bridge = bridgeTo((request, tell) => {
    if (request.type === "tts:init") tell({ type: "tts:error", message: request.paths.model });
  });
  const message = "Голосовой движок недоступен в этой сборке приложения (голосовой модуль в неё не входит)";
  const refusal = { name: "NoBundle", message };
  const speak = () => bridge.speak(order("Раз", { model: `${SPEECH_MODULE_MISSING}: x` }));
  await expect(speak()).rejects.toMatchObject(refusal);
  await expect(speak()).rejects.toMatchObject(refusal);
  await expect(bridge.preload(order(""))).rejects.toMatchObject(refusal);
  await bridge.sttStart({ modelDir: "" });

  // One `tts:init` for three calls: after the first refusal the bridge answers by itself.
  // Dictation does not ask for the speech engine, so its request still goes out.
  await expect.poll(requests).toEqual(["tts:init", "stt:init"]);
  // The callers learn of it by the rejection alone.
  expect(events).toEqual([]);
  expect(bridge.status().engineUnavailable).toBe(message);
});

test("a voice process that cannot start is told at once", async () => {
  const bridge = new VoiceBridge({ emit: () => {}, log: () => {}, workerFile: new URL("file:///none.mjs") });
  await expect(bridge.speak(order("Раз"))).rejects.toThrow("Голосовой движок не запустился (код 1)");
});

/** Only waits of the bridge are shortened: its process lives in real time. */
function fakeTimeouts() {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  // Undone at the end of the test, also of a failed one, or the next test would inherit a clock
  // that stands still.
  onTestFinished(() => void vi.useRealTimers());
}

test.each([
  { silent: "from its start", greets: false, failure: "Голосовой движок не запустился (код SIGKILL)" },
  { silent: "when an engine is wanted", greets: true, failure: "Голосовой движок не ответил" },
])("a voice process that is silent $silent is ended after a minute", async ({ greets, failure }) => {
  fakeTimeouts();
  const bridge = bridgeTo(() => {}, { greets });
  const refused = expect(bridge.speak(order("Раз"))).rejects.toThrow(failure);
  // For the process that greets, the limit exists once the request has been logged. Were the clock
  // moved earlier, the minute would pass before anything counted it.
  await expect.poll(requests).toEqual(greets ? ["tts:init"] : []);
  vi.advanceTimersByTime(60_000);
  await refused;
  await expect.poll(() => bridge.status().workerRunning).toBe(false);
});

test("a text may take long, but not be silent for 90 seconds", async () => {
  fakeTimeouts();
  const bridge = bridgeTo((request, tell) => {
    if (request.type === "tts:init") {
      tell({ type: "tts:ready", engineId: request.engineId, sampleRate: 8000, pipeline: "sherpa" });
    }
    // Dictation samples serve only as a signal here, by which the test makes the process give a
    // sign of request 1 when it wants one.
    if (request.type === "stt:feed") tell({ type: "tts:state", reqId: 1, state: "playing" });
  });
  await bridge.speak(order("Раз"));
  events = [];

  vi.advanceTimersByTime(80_000);
  await bridge.sttFeed({ samples: [] });
  // The sign must have arrived before the clock moves on, because its arrival restarts the 90
  // seconds.
  await expect.poll(() => events).toMatchObject([{ payload: { state: "playing" } }]);
  // Now 160 seconds have passed since the text was sent, but only 80 since the last sign. The 10
  // seconds below complete the 90.
  vi.advanceTimersByTime(80_000);
  expect(events).toHaveLength(1);
  vi.advanceTimersByTime(10_000);
  const message = "Голосовой движок не отвечает — озвучка остановлена";
  expect(events[1]).toEqual({ kind: "tts-state", payload: { reqId: 1, state: "error", message } });
  await expect.poll(() => bridge.status().workerRunning).toBe(false);
});

test("an idle voice process ends after an hour without a word, and the next call starts it anew", async () => {
  fakeTimeouts();
  const bridge = bridgeTo((request, tell) => {
    if (request.type === "tts:init") {
      tell({ type: "tts:ready", engineId: request.engineId, sampleRate: 8000, pipeline: "sherpa" });
    }
  });
  await bridge.preload(order(""));
  vi.advanceTimersByTime(50 * 60_000);
  // Any request counts as a word: the hour starts again here, at minute 50. At minute 100 the
  // process has been idle for 50 minutes, and at minute 110 for the full hour.
  await bridge.sttCancel();
  vi.advanceTimersByTime(50 * 60_000);
  expect(bridge.status().workerRunning).toBe(true);
  events = [];

  vi.advanceTimersByTime(10 * 60_000);
  expect(bridge.status().workerRunning).toBe(false);
  // Asked at once, while the old process may still be ending.
  await bridge.speak(order("Раз"));
  await expect.poll(() => requests().at(-1)).toBe("tts:speak Раз");
  // Nobody is told of an end that disturbs nobody.
  expect(events).toMatchObject([{ payload: { state: "preparing", init: true } }]);
  expect(bridge.status().workerRunning).toBe(true);
});

test("an idle voice process stays while an installed update waits, since it could not start again", async () => {
  fakeTimeouts();
  const bridge = bridgeTo((request, tell) => {
    if (request.type === "stt:init") tell({ type: "stt:ready" });
  });
  await bridge.sttStart({ modelDir: "" });
  // The one event is the answer to `stt:init`, after which the process has nothing left to do.
  await expect.poll(() => events).toHaveLength(1);
  const another = join(temporaryFolder(), "another.mjs");
  writeFileSync(another, "");
  // Puts a different file under the same path, as an update would.
  renameSync(another, workerFile);
  vi.advanceTimersByTime(3 * 60 * 60_000);
  // `sttFeed` refuses when no process runs, so its success shows that the first one outlived three
  // hours.
  await bridge.sttFeed({ samples: [] });
  await expect.poll(requests).toEqual(["stt:init", "stt:feed"]);
});
