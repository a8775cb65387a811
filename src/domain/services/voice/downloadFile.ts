/*
 * Streams one file into a ".part" beside its target and renames it when the length is exact, so an
 * unfinished transfer never bears the final name. `received` ties the steps together: it starts as
 * the size of the ".part", sets the range to ask for, picks the write mode and is compared with
 * `bytes` at the end.
 */
import { createWriteStream } from "node:fs";
import { mkdir, rename, rm } from "node:fs/promises";
import { basename, dirname } from "node:path";
import { pipeline } from "node:stream/promises";
import { ServerError } from "../../utils/serviceErrors.ts";
import { fetchFromMaker } from "../fetchFromMaker.ts";
import { sha256File } from "../sha256File.ts";
import { sizeOf } from "./sizeOf.ts";
import type { BundleFile } from "./voiceManifest.ts";

type Options = Pick<BundleFile, "bytes" | "sha256"> & {
  signal: AbortSignal;
  /** Takes how much of the file is here. */
  onProgress: (received: number) => void;
};

/** Brings a file to `target`. What an earlier attempt has left in its ".part" is not asked for again. */
export async function downloadFile(url: string, target: string, options: Options) {
  const { bytes, sha256, signal, onProgress } = options;
  const part = `${target}.part`;
  await mkdir(dirname(target), { recursive: true });
  let received = await sizeOf(part);

  // Nothing is left to ask for. Without a checksum only the exact size passes.
  if (received > 0 && received >= bytes) {
    const isWhole = sha256 ? (await sha256File(part, signal)) === sha256 : received === bytes;
    if (isWhole) return await rename(part, target);
    await rm(part);
    throw new Error("Файл повреждён — скачивание начнётся заново");
  }

  const headers: Record<string, string> = received > 0 ? { Range: `bytes=${received}-` } : {};
  await fetchFromMaker(url, { headers, signal }, async (status, pieces) => {
    if (status === 416) throw new Error("Сервер не отдал файл (416)");
    if (status !== 200 && status !== 206) throw new ServerError(`HTTP ${status} for ${url}`, { status });
    // The server knows no ranges.
    if (status === 200) received = 0;

    async function* counted() {
      for await (const piece of pieces) {
        received += piece.length;
        // Thrown before the piece is yielded, so the excess isn't written.
        if (received > bytes) throw new Error("Файл больше ожидаемого — манифест не совпадает");
        onProgress(received);
        yield piece;
      }
    }
    // The flag is chosen before `counted` yields anything: 400 bytes kept and a 206 append, while
    // a 200 has reset the count and overwrites.
    await pipeline(counted, createWriteStream(part, { flags: received > 0 ? "a" : "w" }));
  });
  // The ".part" stays, and the next call resumes from it.
  if (received !== bytes) throw new Error(`Недокачан ${basename(target)}: ${received}/${bytes} байт`);
  await rename(part, target);
}
