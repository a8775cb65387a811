import { existsSync } from "node:fs";
import { readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { EnginePaths, VoiceEngineId } from "../../utils/voiceEngines.ts";
import type { ZipArchives } from "../zip/ZipArchives.ts";
import { ensureIrinaPrepare, ensureKokoroTransform, READY } from "./prepareBundle.ts";
import { sizeOf } from "./sizeOf.ts";
import { VOICE_BUNDLES } from "./voiceBundles.ts";
import { readManifest } from "./voiceManifest.ts";

type Needs = { documentsFolder: string; archives: ZipArchives };

/** The voice packages on this computer, a folder for each. Nothing is remembered: every question reads the disk. */
export class VoiceBundleStorage {
  readonly #documentsFolder: string;
  readonly #archives: ZipArchives;

  constructor({ documentsFolder, archives }: Needs) {
    this.#documentsFolder = documentsFolder;
    this.#archives = archives;
  }

  /** A screen may ask for anything. */
  bundleDir(engineId: VoiceEngineId) {
    if (!Object.hasOwn(VOICE_BUNDLES, engineId)) throw new Error(`Неизвестный голосовой пакет: ${engineId}`);
    const root = process.env.KORVAN_TTS_DIR || join(this.#documentsFolder, "tts");
    return join(root, VOICE_BUNDLES[engineId].dirName);
  }

  /** Whether the package is installed. */
  bundleReady(engineId: VoiceEngineId) {
    return existsSync(join(this.bundleDir(engineId), READY));
  }

  /** Null when there is none that can be read. */
  async loadManifest(engineId: VoiceEngineId) {
    const file = join(this.bundleDir(engineId), "manifest.json");
    try {
      return readManifest(JSON.parse(await readFile(file, "utf8")));
    } catch {
      return null;
    }
  }

  /** `sid` is the number by which the speech library knows a voice, `preview` the file of a short sample. */
  async bundleVoices(engineId: VoiceEngineId) {
    const manifest = await this.loadManifest(engineId);
    return (manifest?.voices ?? []).map(({ id, label, preview }, sid) => ({
      id,
      label,
      sid,
      preview: preview?.file ?? null,
    }));
  }

  /** All that the package takes on the disk; 0 when there is none. */
  async bundleSizeBytes(engineId: VoiceEngineId) {
    const folder = this.bundleDir(engineId);
    if (!existsSync(folder)) return 0;
    const entries = await readdir(folder, { recursive: true, withFileTypes: true });
    const files = entries.filter((entry) => entry.isFile());
    // A download may take a file away between these lines.
    const sizes = await Promise.all(files.map(({ parentPath, name }) => sizeOf(join(parentPath, name))));
    return sizes.reduce((sum, size) => sum + size, 0);
  }

  /** An installed package of before may lack files that its manifest has come to list. */
  async stressDictMissing(engineId: VoiceEngineId) {
    const folder = this.bundleDir(engineId);
    const manifest = await this.loadManifest(engineId);
    return (manifest?.stressDict ?? []).some(({ file }) => !existsSync(join(folder, file)));
  }

  /** The last step of a download, and harmless at any later time. */
  async prepareBundle(engineId: VoiceEngineId) {
    const folder = this.bundleDir(engineId);
    const manifest = await this.loadManifest(engineId);
    if (!manifest) throw new Error("manifest.json не найден — пакет не скачан до конца");
    const prepare = engineId === "kokoro" ? ensureKokoroTransform : ensureIrinaPrepare;
    await prepare(folder, manifest, this.#archives);
    await writeFile(join(folder, READY), "1");
  }

  /** Null when the package is not installed. */
  async enginePaths(engineId: VoiceEngineId): Promise<EnginePaths | null> {
    const folder = this.bundleDir(engineId);
    if (!this.bundleReady(engineId)) return null;
    if (engineId === "irina") {
      return {
        engine: "vits",
        model: join(folder, "ru_RU-irina-medium.onnx"),
        tokens: join(folder, "tokens.txt"),
        dataDir: join(folder, "espeak-data"),
        voicesSid: [{ id: "irina", sid: 0 }],
      };
    }
    const sherpa = join(folder, "sherpa");
    return {
      engine: "kokoro",
      model: join(sherpa, "model.onnx"),
      voices: join(sherpa, "voices.bin"),
      tokens: join(sherpa, "tokens.txt"),
      dataDir: join(sherpa, "espeak-data"),
      dictDir: join(folder, "stress-dict"),
      voicesSid: (await this.bundleVoices(engineId)).map(({ id, sid }) => ({ id, sid })),
    };
  }

  /** Null when the voice has no sample here. */
  async previewPath(engineId: VoiceEngineId, voiceId: string) {
    const voice = (await this.bundleVoices(engineId)).find(({ id }) => id === voiceId);
    const path = voice?.preview ? join(this.bundleDir(engineId), voice.preview) : null;
    return path && existsSync(path) ? path : null;
  }

  async deleteBundle(engineId: VoiceEngineId) {
    const folder = this.bundleDir(engineId);
    // First, so that half a package never counts as installed.
    await rm(join(folder, READY), { force: true });
    await rm(folder, { recursive: true, force: true });
  }
}
