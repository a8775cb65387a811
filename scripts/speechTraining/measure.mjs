// Hears WAV files as the application does: measure.mjs MODEL_FOLDER THREADS FILE.wav... ; FILE.txt holds what was said.
import fs from "node:fs";
import { createRequire } from "node:module";

const sherpa = createRequire(process.cwd() + "/")("sherpa-onnx-node");
const [folder, threads, ...files] = process.argv.slice(2);
const rate = 16000;
const recogniser = new sherpa.OnlineRecognizer({
  featConfig: { sampleRate: rate, featureDim: 80 },
  modelConfig: {
    transducer: {
      encoder: `${folder}/encoder.onnx`,
      decoder: `${folder}/decoder.onnx`,
      joiner: `${folder}/joiner.onnx`,
    },
    tokens: `${folder}/tokens.txt`,
    numThreads: Number(threads),
    provider: "cpu",
    debug: 0,
  },
  decodingMethod: "greedy_search",
  enableEndpoint: 1,
});

function samples(file) {
  const wav = fs.readFileSync(file);
  const data = wav.subarray(wav.indexOf("data") + 8);
  return Float32Array.from({ length: data.length >> 1 }, (_, i) => data.readInt16LE(2 * i) / 32768);
}

function hear(speech) {
  const stream = recogniser.createStream(),
    parts = [];
  const all = new Float32Array(speech.length + rate / 2);
  all.set(speech);
  for (let i = 0; i < all.length; i += 0.12 * rate) {
    stream.acceptWaveform({ sampleRate: rate, samples: all.slice(i, i + 0.12 * rate) });
    while (recogniser.isReady(stream)) recogniser.decode(stream);
    const text = recogniser.getResult(stream).text.trim();
    if (recogniser.isEndpoint(stream) && text) {
      parts.push(text);
      recogniser.reset(stream);
    }
  }
  parts.push(recogniser.getResult(stream).text.trim());
  return parts.filter(Boolean).join(" ");
}

function distance(a, b) {
  let row = b.map((_, j) => j + 1);
  a.forEach((x, i) => {
    let diagonal = i,
      left = i + 1;
    row = row.map((up, j) => {
      const d = Math.min(up + 1, left + 1, diagonal + (x === b[j] ? 0 : 1));
      diagonal = up;
      left = d;
      return d;
    });
  });
  return b.length ? row.at(-1) : a.length;
}

let words = 0,
  wrong = 0,
  letters = 0,
  wrongLetters = 0,
  seconds = 0,
  busy = 0;
for (const file of files) {
  const speech = samples(file),
    said = fs.readFileSync(file.replace(/wav$/, "txt"), "utf8").trim();
  const start = performance.now();
  const heard = hear(speech);
  busy += (performance.now() - start) / 1000;
  seconds += speech.length / rate + 0.5;
  wrong += distance(said.split(" "), heard.split(" "));
  words += said.split(" ").length;
  wrongLetters += distance([...said], [...heard]);
  letters += said.length;
  if (process.env.SHOW) console.log(`${said}\n${heard}\n`);
}
console.log(
  `${files.length} files, ${seconds.toFixed(0)} s: word errors ${((100 * wrong) / words).toFixed(1)} %, letter errors ${((100 * wrongLetters) / letters).toFixed(1)} %, real-time factor ${(busy / seconds).toFixed(4)}`,
);
