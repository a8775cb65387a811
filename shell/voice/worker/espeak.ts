import { dlopen, getRawPointer, toString as readText } from "node:ffi";
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { EspeakPaths } from "../../../src/domain/utils/voiceEngines.ts";
import { isAscii } from "../../native/asciiShadow.ts";
import { winShortPath } from "../../native/winShortPath.ts";

type Espeak = { toPhonemes: (text: string) => string };

const SYNCHRONOUS_OUTPUT = 2;
/** Otherwise the library ends the process over data that it cannot use. */
const DONT_EXIT = 0x8000;
const UTF8_TEXT = 1;
/** Signs of the phonetic alphabet, those of one phoneme tied by U+0361. */
const TIED_IPA = 0x02 | 0x80 | (0x361 << 8);
/** A text has far fewer clauses; this ends a loop that the library never would. */
const MAX_CLAUSES = 4096;

let running: Espeak | null = null;

/** Starts espeak-ng. It keeps the state of a whole process, so every later call gets what the first one started. */
export function espeakInit({ voice = "ru", ...paths }: EspeakPaths & { voice?: string }) {
  running ??= start(paths, voice);
  return running;
}

function start({ libPath, dataPath }: EspeakPaths, voice: string): Espeak {
  const phonemeTable = join(dataPath, "phontab");
  if (!existsSync(phonemeTable)) throw new Error(`espeak: нет данных (${phonemeTable})`);
  let data: string | null = readablePath(dataPath);
  const library = load(libPath);
  const initialize = () => library.espeak_Initialize(SYNCHRONOUS_OUTPUT, 0, data, DONT_EXIT);
  let sampleRate = initialize();
  if (sampleRate <= 0) {
    // Library and data must be of one version; the system's own data always fit its library.
    data = null;
    sampleRate = initialize();
  }
  if (sampleRate <= 0) throw new Error(`espeak_Initialize failed (bad data path? ${dataPath})`);
  if (library.espeak_SetVoiceByName(voice) !== 0) throw new Error(`espeak_SetVoiceByName failed: ${voice}`);
  console.log(`[tts-kokoro] espeak init ok: sr=${sampleRate} data=${data ?? "system"}`);

  return {
    toPhonemes(text) {
      const bytes = Buffer.from(`${text}\0`);
      // The library moves this pointer on behind each clause, and clears it at the end.
      const rest = BigUint64Array.of(getRawPointer(bytes));
      const clauses: string[] = [];
      for (let count = 0; rest[0] && count <= MAX_CLAUSES; count++) {
        clauses.push(readText(library.espeak_TextToPhonemes(rest, UTF8_TEXT, TIED_IPA)) ?? "");
      }
      // Touched again, so that the text stays in memory for as long as the library reads it.
      bytes.fill(0);
      return clauses.filter(Boolean).join(" ");
    },
  };
}

function load(libPath: string) {
  try {
    return dlopen(libPath, {
      espeak_Initialize: { arguments: ["i32", "i32", "string", "i32"], return: "i32" },
      espeak_SetVoiceByName: { arguments: ["string"], return: "i32" },
      espeak_TextToPhonemes: { arguments: ["buffer", "i32", "i32"], return: "pointer" },
    }).functions;
  } catch (cause) {
    throw new Error(`espeak: ${libPath} не загружается — установите пакет libespeak-ng1`, { cause });
  }
}

/** The library opens its files by functions that know no letters outside ASCII on Windows. */
function readablePath(dataPath: string) {
  if (process.platform !== "win32" || isAscii(dataPath)) return dataPath;
  const short = winShortPath(dataPath);
  if (short && isAscii(short)) return short;
  throw new Error(`espeak: не-ASCII путь, 8.3-имена недоступны (${dataPath})`);
}
