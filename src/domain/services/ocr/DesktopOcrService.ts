import { existsSync } from "node:fs";
import { readFile, stat } from "node:fs/promises";
import { BackgroundCalls } from "../../../platform/BackgroundCalls.ts";
import type { OcrLine } from "../../utils/ocrLine.ts";
import type { WordBatchCheck } from "../../utils/spellFix.ts";
import { correctLines } from "./correctLines.ts";
import type { RecognitionProcess } from "./recognitionProcess.ts";

export type OcrPageResult = {
  /** The texts of the lines, joined by line feeds. */
  text: string;
  lines: OcrLine[];
  sharpness: number | null;
  /** The whole page, then its top, middle and bottom third. */
  sharpnessZones: number[] | null;
  failed?: true;
};

type Needs = { modelsFolder: string; nativeSwitches?: () => Promise<string[]> };

type OcrEngine = {
  recognize: (path: string, extraDeg: number) => Promise<{ lines: OcrLine[]; sharpnessZones: number[] }>;
  /** Null when the list of words is missing: texts then keep their misread words. */
  lookup: WordBatchCheck | null;
};

const CACHE_LIMIT = 8;
/** Far more than the largest page takes on a slow machine. */
const PAGE_LIMIT_MS = 120_000;

/** Reads the printed text of page images on this machine. A failure is an empty result with `failed` set. */
export class DesktopOcrService {
  readonly #modelsFolder: string;
  readonly #reader: BackgroundCalls<RecognitionProcess>;
  /** Oldest request first; a request for a page that is still being read shares its result. */
  readonly #pages = new Map<string, Promise<OcrPageResult>>();
  #loading: Promise<OcrEngine> | null = null;

  constructor({ modelsFolder, nativeSwitches = async () => [] }: Needs) {
    this.#modelsFolder = modelsFolder;
    this.#reader = new BackgroundCalls(new URL("recognitionProcess.ts", import.meta.url), {
      nativeSwitches,
      readableFolder: modelsFolder,
    });
  }

  /** Like `recognizePage`, but a page that was read a moment ago is not read again. */
  async recognizePageCached(path: string, extraDeg = 0): Promise<OcrPageResult> {
    const rotation = (extraDeg || 0) % 360;
    const file = await stat(path).catch(() => null);
    if (!file) return this.recognizePage(path, { extraDeg: rotation });

    const key = [path, file.mtimeMs, file.size, rotation].join("|");
    const page = this.#pages.get(key) ?? this.recognizePage(path, { extraDeg: rotation });
    this.#pages.delete(key);
    this.#pages.set(key, page);
    for (const oldest of this.#pages.keys()) {
      if (this.#pages.size <= CACHE_LIMIT) break;
      this.#pages.delete(oldest);
    }

    const result = await page;
    // Meanwhile a new attempt may have taken the failed one's place.
    if (result.failed && this.#pages.get(key) === page) this.#pages.delete(key);
    return result;
  }

  /**
   * `extraDeg` turns the picture clockwise, on top of its EXIF orientation.
   * `lookup` takes the place of the shipped list of words.
   */
  async recognizePage(
    path: string,
    { lookup, extraDeg = 0 }: { lookup?: WordBatchCheck; extraDeg?: number } = {},
  ): Promise<OcrPageResult> {
    try {
      const engine = await this.ensureReady();
      const { lines, sharpnessZones } = await engine.recognize(path, extraDeg);
      const corrected = await correctLines(lines, lookup ?? engine.lookup);
      const text = corrected.map((line) => line.text).join("\n");
      return { text, lines: corrected, sharpness: sharpnessZones[0] ?? null, sharpnessZones };
    } catch {
      return { text: "", lines: [], sharpness: null, sharpnessZones: null, failed: true };
    }
  }

  /** Loads the models once for the process; after a failure the next call tries again. */
  ensureReady() {
    this.#loading ??= this.#load().catch((error) => {
      this.#loading = null;
      throw error;
    });
    return this.#loading;
  }

  async #load(): Promise<OcrEngine> {
    const folder = this.#modelsFolder;
    if (!existsSync(folder)) throw new Error("OCR: каталог моделей недоступен");
    const { hasDictionary } = await this.#reader.call(PAGE_LIMIT_MS, "load", folder);
    return {
      recognize: async (path, extraDeg) =>
        this.#reader.call(PAGE_LIMIT_MS, "recognize", folder, await readFile(path), extraDeg),
      lookup: hasDictionary ? (words) => this.#reader.call(PAGE_LIMIT_MS, "knownWords", folder, words) : null,
    };
  }
}
