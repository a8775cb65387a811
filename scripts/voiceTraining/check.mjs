// Speaks with both packages in one process, by both engines, and measures it.
//
//   npm i --ignore-scripts onnxruntime-node sherpa-onnx-node koffi      (beside this file)
//   node check.mjs PACKAGES OUT [sherpa]      the third word loads sherpa-onnx first; needs unzip and libespeak-ng1
import { readFileSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { join } from "node:path";
import { fallback, light, main, wav } from "./engines.mjs";

const [packages, out, first] = process.argv.slice(2),
  require = createRequire(import.meta.url);
if (first) require("sherpa-onnx-node");
const TEXTS = readFileSync(new URL("sentences.txt", import.meta.url), "utf8")
  .trim()
  .split("\n");
const megabytes = () => Math.round(process.memoryUsage().rss / 2 ** 20),
  rows = [{ voice: "none yet", "MB in use": megabytes() }];

async function measure(voice, rate, speak) {
  let spent = 0,
    seconds = 0;
  for (const [i, text] of TEXTS.entries()) {
    const start = performance.now(),
      samples = await speak(text);
    spent += performance.now() - start;
    seconds += samples.length / rate;
    wav(join(out, `${voice}-${i + 1}.wav`), samples, rate);
  }
  rows.push({
    voice,
    "ms per second of speech": Math.round(spent / seconds),
    "seconds spoken": +seconds.toFixed(1),
    "MB in use": megabytes(),
  });
}

const { read, speak } = await main(join(packages, "kokoro-ru-v1.0"), join(out, "main"));
for (const id of ["sveta", "maria", "marina"]) await measure(id, 24000, (text) => speak(text, id));
const second = fallback(join(packages, "kokoro-ru-v1.0"), join(out, "sherpa"));
await measure("sveta-sherpa", 24000, (text) => second(text, 0));
const third = light(join(packages, "irina-v1.0"), join(out, "light"));
await measure("irina", 22050, (text) => third(text));
writeFileSync(join(out, "phonemes.txt"), TEXTS.map((text) => `${read(text)}\n`).join(""));
console.table(rows);
