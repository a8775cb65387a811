/*
 * Sends real speech through VoiceBridge in both directions. Recorded samples are dictated and
 * compared with their written text, and what the voices say is dictated back to see whether it can
 * be understood. The bridge answers by events, which gather in one array; the helpers filter that
 * array and the tests poll it until the expected state or sound has come.
 */
import { cpSync, readFileSync } from "node:fs";
import { basename, join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { VoiceBundleStorage } from "../../src/domain/services/voice/VoiceBundleStorage.ts";
import { ZipArchives } from "../../src/domain/services/zip/ZipArchives.ts";
import { type BridgeEvent, emitInto, type VoiceEvents } from "../../src/domain/utils/bridgeEvents.ts";
import { GAP_S } from "../../src/domain/utils/voiceMessages.ts";
import { editDistance } from "../../testing/editDistance.ts";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { type SpeechOrder, VoiceBridge } from "./VoiceBridge.ts";

const root = join(import.meta.dirname, "../..");
const modelDir = join(root, "resources/models/sherpa-ru");

let events: BridgeEvent<VoiceEvents>[];
let bridge: VoiceBridge;

beforeEach(() => {
  // A new list for each test, because the checks below count events from its beginning.
  events = [];
  bridge = new VoiceBridge({ emit: emitInto<VoiceEvents>((event) => events.push(event)), log: () => {} });
});

function payloads<Kind extends keyof VoiceEvents>(wanted: Kind) {
  // Comparing the kinds does not narrow the type of the payload, hence the cast.
  return events.flatMap(({ kind, payload }) => (kind === wanted ? [payload as VoiceEvents[Kind]] : []));
}

/** Of a package as it is after its download. */
async function install(engineId: SpeechOrder["engineId"]) {
  const documentsFolder = temporaryFolder();
  const storage = new VoiceBundleStorage({ documentsFolder, archives: new ZipArchives() });
  const folder = storage.bundleDir(engineId);
  // The sample package lies under the same folder name as the installed one. It is copied, so that
  // preparing works on a temporary folder.
  cpSync(join(root, "testing/service/voices", basename(folder)), folder, { recursive: true });
  await storage.prepareBundle(engineId);
  const paths = await storage.enginePaths(engineId);
  if (!paths) throw new Error("The package is not installed");
  return paths;
}

/** In pieces of a third of a second, as the microphone gives it. */
async function dictate(sound: Float32Array) {
  await bridge.sttStart({ modelDir });
  // At 16,000 samples a second, 5461 are 0.34 s. The last piece may be shorter, since subarray
  // stops at the end of the sound.
  for (let start = 0; start < sound.length; start += 5461) {
    await bridge.sttFeed({ samples: sound.subarray(start, start + 5461) });
  }
  // Half a second of silence. Finishing a dictation only joins the text found so far and decodes
  // nothing more, so the last words must be pushed through before it.
  await bridge.sttFeed({ samples: new Float32Array(8000) });
  await bridge.sttFinish();
  // The events of a test are never cleared, so a second dictation in the same test would not meet
  // this length.
  await expect.poll(() => payloads("stt-final")).toHaveLength(1);
  return payloads("stt-final")[0]?.text ?? "";
}

function readWav(name: string) {
  const file = readFileSync(join(root, "testing/fixtures/speech", name));
  // The samples begin eight bytes after the start of "data": four letters and a length of four
  // bytes. Everything behind them is read as 16-bit sound, and the division brings it into the
  // range from -1 to 1.
  const data = file.subarray(file.indexOf("data") + 8);
  return Float32Array.from({ length: data.length / 2 }, (_, index) => data.readInt16LE(index * 2) / 32_768);
}

test.each(["help", "number", "conference"])("the recogniser understands the sample %s", async (name) => {
  const text = readFileSync(join(root, "testing/fixtures/speech", `${name}.txt`), "utf8").trim();
  expect(await dictate(readWav(`${name}.wav`))).toBe(text);
  // What was seen before the end grew into the whole.
  const partials = payloads("stt-partial").map((partial) => partial.text);
  expect(partials.length).toBeGreaterThan(2);
  // Every text starts with an empty string, so a missing partial is replaced by a sign that lets
  // the check fail.
  expect(text.startsWith(partials[0] ?? "?")).toBe(true);
});

test.each([
  // A sentence without words is skipped.
  { engineId: "kokoro", voiceId: "marina", pipeline: "kokoro-custom", between: "😀" },
  { engineId: "kokoro", voiceId: "marina", pipeline: "sherpa", between: "" },
  { engineId: "irina", voiceId: "irina", pipeline: "sherpa", between: "" },
] as const)("the recogniser understands what $voiceId reads by $pipeline", async (voice) => {
  const { between, pipeline, engineId, voiceId } = voice;
  const paths = await install(engineId);
  // Without this place for its phonemes the speech library has to read by itself.
  if (pipeline === "kokoro-custom") Object.assign(paths, { espeak: { libPath: "", dataPath: "" } });
  // The asterisks and the emoji must not be heard: the expected words below contain neither.
  const text = `**Создай** конференцию на завтра. ${between} Откройте список документов!`;
  await bridge.speak(Promise.resolve({ engineId, voiceId, paths, text }));
  await expect.poll(() => payloads("tts-state").at(-1)?.state).toBe("done");

  expect(bridge.status()).toMatchObject({ pipeline, workerRunning: true });
  const chunks = payloads("tts-chunk");
  const sound = chunks.flatMap(({ samples, sampleRate }) => {
    // How many samples go into one of the recogniser's. At 24,000 Hz the step is 1.5, and the
    // samples 0, 1, 3, 4 and so on are taken.
    const step = sampleRate / 16_000;
    return Array.from(
      { length: samples.length / step },
      (_, index) => samples[Math.trunc(index * step)] ?? 0,
    );
  });
  const heard = await dictate(Float32Array.from(sound));
  const spoken = "создай конференцию на завтра откройте список документов";
  // The expected text has 55 characters, so up to 18 edits are forgiven.
  expect(editDistance(heard, spoken)).toBeLessThan(spoken.length / 3);
});

test("a long text is spoken about a minute ahead of its listener, and can be stopped at any time", async () => {
  const paths = await install("irina");
  // Must last longer than the 66 seconds awaited below, or the poll would run out of time.
  const text = "Откройте список документов. ".repeat(100);
  const startedAt = performance.now();
  await bridge.speak(Promise.resolve({ engineId: "irina", voiceId: "irina", paths, text }));
  const spokenS = () =>
    payloads("tts-chunk").reduce(
      (sum, { samples, sampleRate }) => sum + samples.length / sampleRate + GAP_S,
      0,
    );
  await expect.poll(spokenS, { timeout: 60_000 }).toBeGreaterThan(66);
  // What lies beyond the first minute has to wait for the listener, so it cannot all arrive at
  // once.
  expect(performance.now() - startedAt).toBeGreaterThan(3000);
  // Whoever only hears of sound would take a pause for the end of the voice process.
  expect(payloads("tts-state").filter(({ state }) => state === "playing").length).toBeGreaterThan(1);

  await bridge.stop();
  await expect.poll(() => payloads("tts-state").at(-1)?.state).toBe("stopped");
});
