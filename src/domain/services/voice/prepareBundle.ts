import { existsSync } from "node:fs";
import { appendFile, copyFile, mkdir, readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { ZipArchives } from "../zip/ZipArchives.ts";
import type { BundleFile, VoiceBundleManifest } from "./voiceManifest.ts";

/** Marks a folder whose files are all there and in order. */
export const READY = ".ready";

/** Phonemes that the text may bring and the vocabulary may lack, with those that sound most like them. */
const ESPEAK_ALIASES = [
  ["ɭ", "l"],
  ["ɵ", "o"],
  ["ʑ", "ʒ"],
  ["ʐ", "ʒ"],
] as const;

/** What the speech library reads in a model of this kind before it takes it. */
const MODEL_FACTS = {
  sample_rate: "24000",
  version: "1",
  n_speakers: "3",
  has_espeak: "1",
  voice: "ru",
  style_dim: "510,1,256",
};
/** Three speakers of that style in 32-bit floats. */
const VOICES_BYTES = 3 * 510 * 256 * 4;

/**
 * Brings a downloaded Kokoro package into the form that the speech library reads, in a folder of its own. What is there
 * already stays as it is, but for the table of symbols: it follows the vocabulary of the package.
 */
export async function ensureKokoroTransform(
  bundleDir: string,
  manifest: VoiceBundleManifest,
  archives: ZipArchives,
) {
  const outDir = join(bundleDir, "sherpa");
  const pathOf = (entry: BundleFile | null, what: string) => join(bundleDir, named(entry, what));
  await mkdir(outDir, { recursive: true });
  try {
    await refreshTokens(pathOf(manifest.config, "config"), join(outDir, "tokens.txt"));
  } catch {
    // The library speaks only when our own engine can't, and then tells by itself what it misses.
  }
  if (existsSync(join(outDir, READY))) return;

  await completeFile(join(outDir, "model.onnx"), async (partial) => {
    await copyFile(pathOf(manifest.model, "model"), partial);
    await appendFile(partial, buildKokoroMetaAppend());
  });
  await completeFile(join(outDir, "voices.bin"), async (partial) => {
    const voices = await Promise.all(manifest.voices.map(({ file }) => readFile(pathOf(file, "voices"))));
    const data = Buffer.concat(voices);
    // The library would end its whole process over it.
    if (data.length !== VOICES_BYTES) throw new Error("Голоса пакета не подходят к модели");
    await writeFile(partial, data);
  });
  await ensureEspeakData(outDir, pathOf(manifest.espeakData, "espeakData"), archives);
  await writeFile(join(outDir, READY), "1");
}

export async function ensureIrinaPrepare(
  bundleDir: string,
  { espeakData }: VoiceBundleManifest,
  archives: ZipArchives,
) {
  await ensureEspeakData(bundleDir, join(bundleDir, named(espeakData, "espeakData")), archives);
}

async function ensureEspeakData(folder: string, archive: string, archives: ZipArchives) {
  if (existsSync(join(folder, "espeak-data", "phontab"))) return;
  await archives.extractZipToDir(archive, folder);
}

function named(entry: BundleFile | null, what: string) {
  if (!entry) throw new Error(`В голосовом пакете нет файла: ${what}`);
  return entry.file;
}

async function refreshTokens(configFile: string, tokensFile: string) {
  const tokens = buildKokoroTokens(JSON.parse(await readFile(configFile, "utf8")));
  const old = await readFile(tokensFile, "utf8").catch(() => null);
  if (tokens !== old) await writeFile(tokensFile, tokens);
}

/** One symbol and its number on a line. */
export function buildKokoroTokens({ vocab }: { vocab?: Record<string, number> }) {
  if (typeof vocab !== "object") throw new Error("kokoro-config.json без vocab");
  const ids = new Map(Object.entries(vocab));
  const known = [...ids].sort(([, one], [, other]) => one - other);
  const borrowed = ESPEAK_ALIASES.flatMap(([alias, target]) => {
    const id = ids.get(target);
    return ids.has(alias) || id === undefined ? [] : [[alias, id] as const];
  });
  return [...known, ...borrowed].map(([symbol, id]) => `${symbol} ${id}\n`).join("");
}

/**
 * The facts as entries of the model's `metadata_props`: field 14 of the outermost message, with the key in field 1 and the
 * value in field 2. Such a field may follow at the end of the file.
 */
export function buildKokoroMetaAppend() {
  const field = (key: number, value: Buffer) => Buffer.concat([Buffer.of(key, value.length), value]);
  return Buffer.concat(
    Object.entries(MODEL_FACTS).map(([key, value]) =>
      field(114, Buffer.concat([field(10, Buffer.from(key)), field(18, Buffer.from(value))])),
    ),
  );
}

/** A file bears its name only once it is whole; one that is there is not made again. */
async function completeFile(path: string, write: (partial: string) => Promise<void>) {
  if (existsSync(path)) return;
  const partial = `${path}.partial`;
  await write(partial);
  await rename(partial, path);
}
