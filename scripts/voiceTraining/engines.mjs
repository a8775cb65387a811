// Both packages, each behind a function that takes text and gives samples.
import { execFileSync } from "node:child_process";
import { appendFileSync, copyFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { join } from "node:path";
import { espeak, phonemes, stresses } from "./phonemes.mjs";

const require = createRequire(import.meta.url);
const THREADS = { numThreads: 4, provider: "cpu", debug: false };
const readsText = () => Number(require("sherpa-onnx-node/package.json").version.split(".")[0]) < 2;

function unpacked(folder, archive) {
  mkdirSync(folder, { recursive: true });
  if (!existsSync(join(folder, "espeak-data"))) execFileSync("unzip", ["-q", archive, "-d", folder]);
  return join(folder, "espeak-data");
}

/** The main package by onnxruntime-node: `speak` (text, voice id) gives samples, 24 kHz; `read` gives a text's phonemes. */
export async function main(folder, work) {
  const ort = require("onnxruntime-node"),
    manifest = JSON.parse(readFileSync(join(folder, "manifest.json")));
  const { vocab } = JSON.parse(readFileSync(join(folder, "kokoro-config.json")));
  const style = Object.fromEntries(
    manifest.voices.map((v) => [
      v.id,
      new Float32Array(new Uint8Array(readFileSync(join(folder, v.file))).buffer),
    ]),
  );
  const model = await ort.InferenceSession.create(join(folder, manifest.model.file), {
    intraOpNumThreads: 4,
    graphOptimizationLevel: "all",
  });
  const ipa = espeak("libespeak-ng.so.1", unpacked(work, join(folder, manifest.espeakData.file))),
    stress = stresses(join(folder, "stress-dict"));
  const read = (text) => phonemes(ipa, stress(text));
  const speak = async (text, voice) => {
    const ids = [...read(text)].map((c) => vocab[c]).filter(Boolean),
      row = (ids.length - 1) * 256,
      [a, b, c] = model.inputNames;
    const result = await model.run({
      [a]: new ort.Tensor("int64", BigInt64Array.from([0, ...ids, 0], BigInt), [1, ids.length + 2]),
      [b]: new ort.Tensor("float32", style[voice].slice(row, row + 256), [1, 256]),
      [c]: new ort.Tensor("float32", [1], [1]),
    });
    return result[model.outputNames[0]].data;
  };
  return { read, speak };
}

/** sherpa-onnx reads text by its own espeak-ng up to version 1; since version 2 it wants the phonemes. */
function speaker(config, data) {
  const { OfflineTts } = require("sherpa-onnx-node"),
    tts = new OfflineTts({ maxNumSentences: 1, ...config });
  const speak = readsText() || espeak("libespeak-ng.so.1", data);
  const spoken = (text) =>
    text
      .split(/([,.!?;:]\s*)/)
      .map((part, i) => (i % 2 || !part ? part : speak(part, 2).replace(/\([^)]+\)/g, "")))
      .join("");
  return (text, sid = 0) =>
    tts.generate(
      readsText()
        ? { text, sid, speed: 1, enableExternalBuffer: false }
        : {
            text: "",
            enableExternalBuffer: false,
            generationConfig: {
              sid,
              speed: 1,
              phonemeCodepoints: [[...spoken(text)].map((c) => c.codePointAt(0))],
            },
          },
    ).samples;
}

/** The main package by sherpa-onnx: (text, voice number) => samples, 24 kHz. WORK takes the files derived for it. */
export function fallback(folder, work) {
  const manifest = JSON.parse(readFileSync(join(folder, "manifest.json"))),
    { vocab } = JSON.parse(readFileSync(join(folder, "kokoro-config.json")));
  const near = [
    ["ɭ", "l"],
    ["ɵ", "o"],
    ["ʑ", "ʒ"],
    ["ʐ", "ʒ"],
  ]
    .filter(([a, b]) => !(a in vocab) && b in vocab)
    .map(([a, b]) => [a, vocab[b]]);
  const dataDir = unpacked(work, join(folder, manifest.espeakData.file)),
    [model, voices, tokens] = ["model.onnx", "voices.bin", "tokens.txt"].map((name) => join(work, name));
  writeFileSync(
    tokens,
    [...Object.entries(vocab).sort((a, b) => a[1] - b[1]), ...near]
      .map((line) => `${line.join(" ")}\n`)
      .join(""),
  );
  writeFileSync(voices, Buffer.concat(manifest.voices.map((v) => readFileSync(join(folder, v.file)))));
  copyFileSync(join(folder, manifest.model.file), model);
  const sized = (text) => [text.length, ...Buffer.from(text)];
  for (const [key, value] of Object.entries({
    sample_rate: "24000",
    version: "1",
    n_speakers: "3",
    has_espeak: "1",
    voice: "ru",
    style_dim: "510,1,256",
  })) {
    const entry = [10, ...sized(key), 18, ...sized(value)];
    appendFileSync(model, Buffer.from([114, entry.length, ...entry]));
  }
  const speak = speaker(
    {
      model: {
        ...THREADS,
        kokoro: { model, voices, tokens, ...(readsText() && { dataDir, lang: "ru" }), lengthScale: 1 },
      },
    },
    dataDir,
  );
  const stress = stresses(join(folder, "stress-dict"));
  return (text, sid) => speak(stress(text), sid);
}

/** The light package by sherpa-onnx: text => samples, 22050 Hz. */
export function light(folder, work) {
  const manifest = JSON.parse(readFileSync(join(folder, "manifest.json"))),
    dataDir = unpacked(work, join(folder, manifest.espeakData.file));
  return speaker(
    {
      model: {
        ...THREADS,
        vits: {
          model: join(folder, manifest.model.file),
          tokens: join(folder, manifest.tokens.file),
          ...(readsText() && { dataDir }),
        },
      },
      silenceScale: 0.2,
    },
    dataDir,
  );
}

export function wav(path, samples, rate) {
  const file = Buffer.alloc(44 + samples.length * 2);
  file.write("RIFF");
  file.writeUInt32LE(file.length - 8, 4);
  file.write("WAVEfmt ", 8);
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20);
  file.writeUInt16LE(1, 22);
  file.writeUInt32LE(rate, 24);
  file.writeUInt32LE(rate * 2, 28);
  file.writeUInt16LE(2, 32);
  file.writeUInt16LE(16, 34);
  file.write("data", 36);
  file.writeUInt32LE(samples.length * 2, 40);
  for (const [i, x] of samples.entries()) file.writeInt16LE(Math.round(x * 32767), 44 + i * 2);
  writeFileSync(path, file);
}
