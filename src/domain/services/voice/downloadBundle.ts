/*
 * Fetches a package's manifest, stores it, checks the disk and then brings the files one after
 * another. `bringFile` decides per file whether a copy on the disk will do, leaves the transfer to
 * `downloadFile` and checks the result. Progress counts bytes over the whole package. A failure
 * ends the loop but keeps the files already finished, so a later call can skip those with a
 * matching checksum.
 */
import { existsSync } from "node:fs";
import { mkdir, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { replaceFile } from "../../../platform/replaceFile.ts";
import type { VoiceEvents } from "../../utils/bridgeEvents.ts";
import { ServerError } from "../../utils/serviceErrors.ts";
import { fetchFromMaker } from "../fetchFromMaker.ts";
import { freeDiskBytes } from "../freeDiskBytes.ts";
import { sha256File } from "../sha256File.ts";
import { downloadFile } from "./downloadFile.ts";
import { type BundleFile, fileListFromManifest, readManifest } from "./voiceManifest.ts";

type Options = {
  /** Of the package on the server. */
  root: string;
  folder: string;
  signal: AbortSignal;
  /** Takes how far the download has come. */
  tell: (progress: Partial<VoiceEvents["voice-download"]>) => void;
};

/** Room that stays on the disk beside the package. */
const MIN_FREE_DISK = 100 * 1024 * 1024;
const PROGRESS_EMIT_MS = 400;
const MAX_MANIFEST_BYTES = 1024 * 1024;
const MANIFEST_LIMIT_MS = 60_000;

/** Brings every file of a package that is not here yet. */
export async function downloadBundle({ root, folder, signal, tell }: Options) {
  await mkdir(folder, { recursive: true });
  const json = await fetchJson(`${root}/manifest.json`, signal);
  const files = fileListFromManifest(readManifest(json));
  // Saved only after `readManifest` has accepted it, and from the raw JSON, so fields that the
  // reader ignores are kept too.
  await replaceFile(join(folder, "manifest.json"), (path) => writeFile(path, JSON.stringify(json, null, 2)));

  const totalBytes = files.reduce((sum, { bytes }) => sum + bytes, 0);
  // Counts the whole package, even files already here: 330,000,000 bytes need 434,857,600 free,
  // shown as 435 МБ.
  const neededBytes = totalBytes + MIN_FREE_DISK;
  if ((await freeDiskBytes(folder)) < neededBytes) {
    throw new Error(`Недостаточно места на диске (нужно ≈${Math.round(neededBytes / 1_000_000)} МБ)`);
  }

  let finishedBytes = 0;
  let lastProgressAt = 0;
  for (const [index, entry] of files.entries()) {
    const tellBytes = (bytes: number) => {
      // A manifest without sizes adds up to 0, and the division would give NaN.
      const progress = totalBytes ? Math.min(1, bytes / totalBytes) : 0;
      const fileCount = files.length;
      tell({ phase: "downloading", bytes, totalBytes, progress, fileIndex: index + 1, fileCount });
    };
    signal.throwIfAborted();
    tellBytes(finishedBytes);
    await bringFile(entry, { root, folder, signal }, (received) => {
      // `lastProgressAt` outlives the single file, so many small files share one throttle; the
      // calls before and after each file bypass it.
      if (Date.now() - lastProgressAt < PROGRESS_EMIT_MS) return;
      lastProgressAt = Date.now();
      tellBytes(finishedBytes + received);
    });
    // Skipped files count as well, by their manifest size: files of 30 and 70 bytes lead to 30,
    // then 100.
    finishedBytes += entry.bytes;
    tellBytes(finishedBytes);
  }
}

async function bringFile(
  { file, bytes, sha256 }: BundleFile,
  { root, folder, signal }: Pick<Options, "root" | "folder" | "signal">,
  onProgress: (received: number) => void,
) {
  const target = join(folder, file);
  const isIntact = async () => (await sha256File(target, signal)) === sha256;
  // Without a checksum nothing proves the old copy, so such a file is downloaded again.
  if (sha256 && existsSync(target) && (await isIntact())) return;
  // Encoded part by part to keep the slashes: "voices/a b.bin" becomes "voices/a%20b.bin".
  const address = `${root}/${file.split("/").map(encodeURIComponent).join("/")}`;
  await downloadFile(address, target, { bytes, sha256, signal, onProgress });
  if (!sha256 || (await isIntact())) return;
  // No broken copy stays under the real name.
  await rm(target);
  throw new Error(`Файл ${file} не прошёл проверку целостности`);
}

async function fetchJson(url: string, signal: AbortSignal): Promise<unknown> {
  const limited = AbortSignal.any([signal, AbortSignal.timeout(MANIFEST_LIMIT_MS)]);
  const text = await fetchFromMaker(url, { signal: limited }, async (status, pieces) => {
    if (status !== 200) throw new ServerError(`HTTP ${status} for ${url}`, { status });
    const body: Uint8Array[] = [];
    let size = 0;
    for await (const piece of pieces) {
      size += piece.length;
      // The piece that passes the limit is dropped, so at most 1 MiB reaches the parser.
      if (size > MAX_MANIFEST_BYTES) break;
      body.push(piece);
    }
    return Buffer.concat(body).toString();
  });
  try {
    return JSON.parse(text);
  } catch (cause) {
    // A page, perhaps: the sign-in of a hotel's network, or a maintenance notice.
    throw new Error("Сервер прислал непонятный ответ — попробуйте ещё раз позже", { cause });
  }
}
