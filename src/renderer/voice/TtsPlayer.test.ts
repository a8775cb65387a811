/*
 * Checks when the player starts, queues and drops sound, and what state it shows meanwhile. The
 * tests play the main process: they set the answer to `voice.ttsSpeak`, which gives a reading its
 * number, and then tell states and chunks that bear this number. `played` has the sounds with
 * their start times, and a reading that is ended takes its sounds out of it.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { openFakeWindow } from "../../../testing/fakeWindow.ts";

beforeEach(() => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
});

async function openPlayer() {
  const window = openFakeWindow({ "voice.ttsSpeak": { data: { reqId: 1 } } });
  // Loading the module already creates the window's own player, which subscribes too. It stays
  // idle here, and an idle player ignores these events.
  const { TtsPlayer } = await import("./TtsPlayer.ts");
  const player = new TtsPlayer();
  const states: string[] = [];
  player.subscribe(() => void states.push(player.speech.state));
  return {
    ...window,
    player,
    states,
    answer: (data: object) => Object.assign(window.desktop.answers, { "voice.ttsSpeak": { data } }),
    /** Half a second of a sentence. */
    sound: (reqId: number) =>
      window.tell("tts-chunk", { reqId, index: 0, samples: Array(4000).fill(0), sampleRate: 8000 }),
    // Start times come from the clock of the audio output, the end of a reading from a timeout, so
    // both have to move together.
    pass(seconds: number) {
      window.clock.seconds += seconds;
      vi.advanceTimersByTime(seconds * 1000);
    },
  };
}

test("sentences follow each other, and only the last one ends the reading, however late it comes", async () => {
  const { player, states, tell, sound, pass, played } = await openPlayer();
  expect(await player.speak(" ")).toBe(false);
  expect(await player.speak("Раз. Два. Три.")).toBe(true);
  tell("tts-state", { reqId: 1, state: "playing" });
  sound(1);
  sound(1);
  pass(5);
  expect(player.isActive()).toBe(true);
  sound(1);
  // The second sound follows the first after its 0.5 seconds and a gap of 0.2. The third came when
  // the queue had run dry at 1.42, so it starts 0.02 after the present 5.
  expect(played.map(({ startAt }) => startAt)).toEqual([0.02, 0.72, 5.02]);
  tell("tts-state", { reqId: 1, state: "done" });
  // The voice process may go: everything is here.
  tell("tts-state", { state: "error", init: true, message: "Голосовой движок остановлен" });
  // The last sound and its gap end at 5.72: at 5.6 the reading still goes on, at 5.8 it is over.
  pass(0.6);
  expect(player.isActive()).toBe(true);
  pass(0.2);
  expect(states).toEqual(["preparing", "playing", "idle"]);

  // Nothing but signs: there is no sound to wait for.
  await player.speak("**");
  // With no timeout running for a sound, "done" ends the reading itself.
  tell("tts-state", { reqId: 1, state: "done" });
  expect(player.isActive()).toBe(false);
});

test("of a text that was stopped or replaced nothing more is heard", async () => {
  const { player, tell, sound, answer, played, desktop } = await openPlayer();
  await player.speak("Раз.");
  sound(1);
  answer({ reqId: 2 });
  const second = player.speak("Два.");
  // The second text has no number yet, but 1 was dropped when its reading was replaced, so neither
  // this sound nor the "stopped" below touches the new one.
  sound(1);
  tell("tts-state", { reqId: 1, state: "stopped" });
  expect(played).toEqual([]);
  expect(player.speech).toMatchObject({ state: "preparing", id: "Два." });
  // Its number isn't known yet.
  sound(2);
  expect(played).toHaveLength(1);

  desktop.answers["voice.ttsSpeak"] = { error: "Голосовой пакет не установлен", name: "NoBundle" };
  const stopped = player.speak("Три.");
  // Ends the turn before either answer is in. A refusal that comes for an ended turn is no
  // failure, hence `true` for both.
  player.stop();
  // Nobody has to be offered a voice for it.
  expect(await Promise.all([second, stopped])).toEqual([true, true]);
  for (const reqId of [1, 2, 3]) sound(reqId);
  expect(played).toEqual([]);
  expect(player.isActive()).toBe(false);
  expect(desktop.calls.at(-1)?.name).toBe("voice.ttsStop");
});

test("who goes into a meeting is not followed there by what is being read", async () => {
  const { player, tell, sound, played } = await openPlayer();
  await player.speak("Раз. Два.");
  sound(1);
  tell("tts-state", { reqId: 1, state: "done" });
  // All the sentences are here and "done" was told, but the sound still queued has to go too.
  tell("meeting-entered", {});
  expect(played).toEqual([]);
  expect(player.isActive()).toBe(false);
});

test.each([
  { name: "NoBundle", speech: { state: "idle" } },
  { name: "Error", speech: { state: "error", id: "Раз.", message: "Движок не запустился" } },
])("a refusal by $name", async ({ name, speech }) => {
  const { player, desktop } = await openPlayer();
  desktop.answers["voice.ttsSpeak"] = { error: "Движок не запустился", name };
  expect(await player.speak("Раз.")).toBe(false);
  expect(player.speech).toMatchObject(speech);
});

test("whoever waits more than a minute for the first sound gets a hint", async () => {
  const { player, tell } = await openPlayer();
  vi.spyOn(console, "debug").mockImplementation(() => {});
  const hint = vi.fn();
  player.onSlowHint(hint);
  await player.speak("Раз.");
  // Exactly a minute is not yet slow; only more than that is.
  tell("tts-state", { reqId: 1, state: "playing", firstChunkMs: 60_000 });
  tell("tts-state", { reqId: 1, state: "playing", firstChunkMs: 61_000 });
  expect(hint.mock.calls).toEqual([[{ firstChunkMs: 61_000 }]]);
});

test("a window that hears nothing of speech reads nothing aloud", async () => {
  const { desktop } = openFakeWindow();
  // Set before the import, so that the player's module is loaded in a window of this kind. `speak`
  // then refuses before it changes the state or asks the main process.
  vi.stubGlobal("location", { hash: `#korvan-tab=${encodeURIComponent('{"name":"dialogs"}')}` });
  const { ttsPlayer } = await import("./TtsPlayer.ts");
  expect(await ttsPlayer.speak("Раз.")).toBe(false);
  expect(desktop.calls).toEqual([]);
});
