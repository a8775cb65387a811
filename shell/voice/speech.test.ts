import { readFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { extractZipToDir } from "../../src/domain/services/zip/unzip.ts";
import { type BridgeEvent, emitInto, type VoiceEvents } from "../../src/domain/utils/bridgeEvents.ts";
import type { EnginePaths } from "../../src/domain/utils/voiceEngines.ts";
import { editDistance } from "../../testing/editDistance.ts";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { type SpeechOrder, VoiceBridge } from "./VoiceBridge.ts";

const root = join(import.meta.dirname, "../..");
const modelDir = join(root, "resources/models/sherpa-ru");

let events: BridgeEvent<VoiceEvents>[];
let bridge: VoiceBridge;

beforeEach(() => {
  events = [];
  bridge = new VoiceBridge({ emit: emitInto<VoiceEvents>((event) => events.push(event)), log: () => {} });
});

function payloads<Kind extends keyof VoiceEvents>(wanted: Kind) {
  return events.flatMap(({ kind, payload }) => (kind === wanted ? [payload as VoiceEvents[Kind]] : []));
}

function enginePaths(engineId: SpeechOrder["engineId"]): EnginePaths {
  const folder = join(root, "testing/service/voices", engineId === "irina" ? "irina-v1.0" : "kokoro-ru-v1.0");
  const unpacked = temporaryFolder();
  extractZipToDir(join(folder, "espeak-data.zip"), unpacked);
  const common = {
    tokens: join(folder, "tokens.txt"),
    dataDir: join(unpacked, "espeak-data"),
    voicesSid: [],
  };
  if (engineId === "irina") {
    return { engine: "vits", model: join(folder, "ru_RU-irina-medium.onnx"), ...common };
  }
  const espeak = { libPath: "", dataPath: "" };
  return { engine: "kokoro", model: "", voices: "", dictDir: join(folder, "stress-dict"), espeak, ...common };
}

/** In pieces of a third of a second, as the microphone gives it. */
async function dictate(sound: Float32Array) {
  await bridge.sttStart({ modelDir });
  for (let start = 0; start < sound.length; start += 5461) {
    await bridge.sttFeed({ samples: sound.subarray(start, start + 5461) });
  }
  await bridge.sttFeed({ samples: new Float32Array(8000) });
  await bridge.sttFinish();
  await expect.poll(() => payloads("stt-final")).toHaveLength(1);
  return payloads("stt-final")[0]?.text ?? "";
}

function readWav(name: string) {
  const file = readFileSync(join(root, "testing/fixtures/speech", name));
  const data = file.subarray(file.indexOf("data") + 8);
  return Float32Array.from({ length: data.length / 2 }, (_, index) => data.readInt16LE(index * 2) / 32_768);
}

test.each(["help", "number", "conference"])("the recogniser understands the sample %s", async (name) => {
  const text = readFileSync(join(root, "testing/fixtures/speech", `${name}.txt`), "utf8").trim();
  expect(await dictate(readWav(`${name}.wav`))).toBe(text);
  // What was seen before the end grew into the whole.
  const partials = payloads("stt-partial").map((partial) => partial.text);
  expect(partials.length).toBeGreaterThan(2);
  expect(text.startsWith(partials[0] ?? "?")).toBe(true);
});

test.each([
  // A sentence without words is skipped.
  { engineId: "kokoro", voiceId: "marina", pipeline: "kokoro-custom", between: "😀" },
  { engineId: "irina", voiceId: "irina", pipeline: "sherpa", between: "" },
] as const)("the recogniser understands what $voiceId reads", async ({ between, pipeline, ...voice }) => {
  const text = `**Создай** конференцию на завтра. ${between} Откройте список документов!`;
  await bridge.speak(Promise.resolve({ ...voice, paths: enginePaths(voice.engineId), text }));
  await expect.poll(() => payloads("tts-state").at(-1)?.state).toBe("done");

  expect(bridge.status()).toMatchObject({ pipeline, workerRunning: true });
  const chunks = payloads("tts-chunk");
  const sound = chunks.flatMap(({ samples, sampleRate }) => {
    const step = sampleRate / 16_000;
    return Array.from(
      { length: samples.length / step },
      (_, index) => samples[Math.trunc(index * step)] ?? 0,
    );
  });
  const heard = await dictate(Float32Array.from(sound));
  const spoken = "создай конференцию на завтра откройте список документов";
  expect(editDistance(heard, spoken)).toBeLessThan(spoken.length / 3);
});
