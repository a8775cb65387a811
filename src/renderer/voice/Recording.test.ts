/*
 * Checks how a dictation gets from the microphone to its text, with a fake window in place of the
 * desktop and a faked clock. Each test starts a recording and then plays the other side: sound
 * comes in by `microphone.say`, the recogniser's messages by `tell`. What comes of it is read from
 * two logs: `told` has the callbacks in their order, `sent` the requests to the main process. The
 * recogniser's messages name no recording, so the order in which a test tells them decides whose
 * they are.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { openFakeWindow } from "../../../testing/fakeWindow.ts";

beforeEach(() => {
  // Silence is measured by `Date.now()` and the wait for a text by a timeout; both follow the
  // faked clock, so no test really waits.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
});

/** A tenth of a second and more. */
const block = (level: number) => new Float32Array(4096).fill(level);
/**
 * Lets promises and timers that are due now run, without moving the clock.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);

async function openDictation() {
  const window = openFakeWindow();
  // Imported only once the fake window is open, because the module subscribes to voice events
  // while it loads.
  const { Recording } = await import("./Recording.ts");
  return {
    ...window,
    sent: () => window.desktop.calls.map(({ name }) => name.replace("voice.stt", "")),
    /** Starts a recording; its log has what its owner is told. */
    async record() {
      const told: string[] = [];
      const recording = new Recording({
        onPartial: (text) => told.push(`… ${text}`),
        onTranscribe: (text) => told.push(`= ${text}`),
        onFailure: (message) => told.push(`! ${message}`),
        onStateChange: (state) => told.push(state),
      });
      await settle();
      return { recording, told };
    },
  };
}

test("what is said before the recogniser listens goes out first, also when it was all", async () => {
  const { desktop, record, microphone, sent, tell } = await openDictation();
  // The recording counts as begun once this is answered. Until then the pieces and the finish
  // wait, and keep their order.
  desktop.answers["voice.sttStart"] = { delayMs: 500 };
  const { recording, told } = await record();
  for (let blocks = 0; blocks < 3; blocks++) microphone.say(block(0.1));
  recording.stop();
  expect(microphone.isOpen).toBe(false);
  await settle();
  expect(sent()).toEqual(["Start"]);
  await vi.advanceTimersByTimeAsync(500);
  expect(sent()).toEqual(["Start", "Feed", "Feed", "Feed", "Finish"]);
  const lengths = desktop.calls.flatMap(({ payload }) => Object(payload).samples?.length ?? []);
  // Each block arrives as 4095 samples. One is less than the 5460 of a chunk, two make 8190 and go
  // out; the third is sent by `stop()`, followed by the silent tail of 8000.
  expect(lengths).toEqual([8190, 4095, 8000]);

  tell("stt-ready");
  tell("stt-final", { text: " раз " });
  expect(told).toEqual(["recording", "transcribing", "= раз", "idle"]);
});

// The first case sends no event, as a function has no `kind`: there the limit of 15 seconds ends
// the wait.
test.each([
  { end: "no final text", finish: () => {}, afterMs: 15_000 },
  { end: "an empty one", finish: { kind: "stt-final", payload: { text: "" } } },
  { end: "a voice process that has gone", finish: { kind: "stt-error", payload: { message: "" } } },
])("with $end, what was seen stays", async ({ finish, afterMs = 0 }) => {
  const { record, tell, desktop } = await openDictation();
  const { recording, told } = await record();
  tell("stt-ready");
  // Nobody is left in the queue by now, so a second "ready" must change nothing; otherwise it
  // would finish the recording that is being heard.
  tell("stt-ready");
  tell("stt-partial", { text: "раз два", isEndpoint: true });
  tell("stt-partial", { text: "три", isEndpoint: false });
  recording.stop();
  await settle();
  if ("kind" in finish) desktop.emit("onVoiceEvent", finish);
  await vi.advanceTimersByTimeAsync(afterMs);
  // The endpoint makes "раз два" a finished segment, and "три" is joined to it instead of
  // replacing it.
  expect(told.slice(1)).toEqual(["… раз два", "… раз два три", "transcribing", "= раз два три", "idle"]);
});

test("a slow recogniser has time to load, and for each text", async () => {
  const { record, tell } = await openDictation();
  const { recording, told } = await record();
  recording.stop();
  // Far beyond the 15 seconds, but they count only from "ready" on.
  await vi.advanceTimersByTimeAsync(40_000);
  tell("stt-ready");
  for (const text of ["раз", "раз два"]) {
    await vi.advanceTimersByTimeAsync(14_000);
    tell("stt-partial", { text, isEndpoint: false });
  }
  // That makes 42 seconds since "ready", yet only 14 since the last partial text, and each one
  // starts the wait anew.
  await vi.advanceTimersByTimeAsync(14_000);
  expect(told).toEqual(["recording", "transcribing"]);
  tell("stt-final", { text: "раз два три" });
  expect(told.slice(2)).toEqual(["= раз два три", "idle"]);
});

test("nobody goes on speaking to a recogniser that has ended, nor to silence", async () => {
  const { record, tell, microphone } = await openDictation();
  const first = await record();
  tell("stt-ready");
  tell("stt-error", { message: "Голосовой движок остановлен" });
  // A failure is told after "idle", while a text comes before it.
  expect(first.told).toEqual(["recording", "idle", "! Голосовой движок остановлен"]);
  expect(microphone.isOpen).toBe(false);

  const second = await record();
  tell("stt-ready");
  await vi.advanceTimersByTimeAsync(19_000);
  microphone.say(block(0.01));
  await vi.advanceTimersByTimeAsync(19_000);
  microphone.say(block(0.001));
  expect(second.told).toEqual(["recording"]);
  await vi.advanceTimersByTimeAsync(1000);
  // The louder block at 19 seconds counted as speech. At 38 seconds the silence had lasted 19, now
  // it reaches the limit of 20 and the recording stops itself.
  microphone.say(block(0.001));
  expect(second.told).toEqual(["recording", "transcribing"]);
});

test("late words of one dictation never become those of the next", async () => {
  const { record, tell, sent } = await openDictation();
  const cancelled = await record();
  cancelled.recording.cancel();
  const first = await record();
  // Another field takes over while the first text is still being made out.
  const second = await record();
  expect(first.told).toEqual(["recording", "transcribing"]);
  tell("stt-ready");
  // Meant for the cancelled dictation, which keeps its place in the queue. Were it taken out, this
  // empty text would end the first one.
  tell("stt-final", { text: "" });
  tell("stt-ready");
  tell("stt-partial", { text: "первый", isEndpoint: false });
  tell("stt-final", { text: "первый текст" });
  tell("stt-ready");
  second.recording.stop();
  tell("stt-final", { text: "второй" });
  expect(cancelled.told).toEqual(["recording", "idle"]);
  expect(first.told.at(-2)).toBe("= первый текст");
  expect(second.told).toEqual(["recording", "transcribing", "= второй", "idle"]);
  expect(sent().filter((name) => name !== "Feed")).toEqual(["Start", "Cancel", "Start", "Finish", "Start"]);
});

test("without a microphone people are told so", async () => {
  const { record } = await openDictation();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // The rejection has to be a `DOMException`: that type chooses the message about the microphone,
  // other errors are told in their own words.
  navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException("none", "NotFoundError"));
  expect((await record()).told).toEqual([
    "recording",
    "idle",
    expect.stringMatching(/^! Микрофон недоступен/),
  ]);
});

test("a microphone that is granted too late is switched off again", async () => {
  const { record, microphone, sent } = await openDictation();
  const { getUserMedia } = navigator.mediaDevices;
  const granted = Promise.withResolvers<void>();
  navigator.mediaDevices.getUserMedia = (wish) => granted.promise.then(() => getUserMedia(wish));
  const { recording, told } = await record();
  recording.stop();
  // With no microphone open yet there is nothing to transcribe, so `stop()` skips "transcribing"
  // and gives the empty text at once.
  expect(told).toEqual(["recording", "= ", "idle"]);
  granted.resolve();
  await settle();
  expect(microphone.isOpen).toBe(false);
  expect(sent()).toEqual([]);
});

test("while somebody dictates, nothing is read aloud by itself", async () => {
  const { desktop, record } = await openDictation();
  desktop.answers["push.getPrefs"] = { data: { pushVoiceEnabled: true } };
  desktop.answers["voice.ttsSpeak"] = { data: { reqId: 1 } };
  const { ttsPlayer } = await import("./TtsPlayer.ts");
  const { announcePush } = await import("../push/announcePush.ts");
  const notify = () => announcePush({ kind: "message", id: null, body: "Документ готов", subject: "" });
  const spoken = () => desktop.calls.filter(({ name }) => name === "voice.ttsSpeak").length;

  await ttsPlayer.speak("Раз.");
  const { recording } = await record();
  expect(ttsPlayer.isActive()).toBe(false);
  await notify();
  expect(spoken()).toBe(1);
  // From here on the recording is transcribing, which no longer counts as dictating, although its
  // text is still to come.
  recording.stop();
  await notify();
  expect(spoken()).toBe(2);
});
