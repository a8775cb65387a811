import { createWriteStream, mkdirSync } from "node:fs";
import { cp, mkdir, readdir, readFile, rename, rm, stat, writeFile } from "node:fs/promises";
import { dirname, join, sep } from "node:path";
import { pipeline } from "node:stream/promises";
import { guardedFetch } from "./guardedFetch.ts";
import { makeAllPrivate, makePrivate } from "./makePrivate.ts";
import { replaceFile } from "./replaceFile.ts";

export type EncodingType = "utf8" | "base64";

export type FileInfo = { exists: boolean; isDirectory: boolean; uri: string; size: number };

export type DownloadResult = {
  uri: string;
  status: number;
  headers: Record<string, string>;
  md5: null;
};

type DownloadOptions = {
  headers?: Record<string, string>;
  signal?: AbortSignal;
  /** Called whenever something of the file has come. */
  onProgress?: () => void;
};

/** Far above any real file; it only ends what would never end. */
export const MAX_DOWNLOAD_BYTES = 4 * 1024 ** 3;

type FromTo = { from?: string | null; to?: string | null };

/** Files and folders by their path or `file://` address. */
export class FileSystem {
  /** The folders end with a separator, so that callers can add a name. */
  readonly documentDirectory: string;
  readonly cacheDirectory: string;
  readonly externalDirectory: string;

  constructor({ dataFolder }: { dataFolder: string | undefined }) {
    this.documentDirectory = dataFolder ? join(dataFolder, "documents") + sep : "/tmp/korvan-documents/";
    this.cacheDirectory = `${this.documentDirectory}cache/`;
    this.externalDirectory = `${this.documentDirectory}external/`;
    try {
      mkdirSync(this.cacheDirectory, { recursive: true });
      makePrivate(dataFolder ?? this.documentDirectory);
    } catch (error) {
      // On a disk that takes no files the application still opens, and shows what it has.
      console.warn("[FileSystem] No cache folder:", error);
    }
  }

  async readAsStringAsync(address: string, { encoding = "utf8" }: { encoding?: EncodingType } = {}) {
    return await readFile(toPath(address), encoding);
  }

  async writeAsStringAsync(
    address: string,
    contents: string,
    { encoding = "utf8" }: { encoding?: EncodingType } = {},
  ) {
    const path = toPath(address);
    await replaceFile(path, async (temporaryPath) => {
      await mkdir(dirname(path), { recursive: true });
      await writeFile(temporaryPath, contents, encoding);
    });
  }

  /** Removes a file, or a folder with everything in it; a missing one is fine. */
  async deleteAsync(address: string) {
    // A virus scanner may hold a file for a moment.
    await rm(toPath(address), { recursive: true, force: true, maxRetries: 3 });
  }

  /** Never fails: what cannot be looked at does not exist. */
  async getInfoAsync(address: string): Promise<FileInfo> {
    try {
      const entry = await stat(toPath(address));
      return { exists: true, isDirectory: entry.isDirectory(), uri: address, size: entry.size };
    } catch {
      return { exists: false, isDirectory: false, uri: address, size: 0 };
    }
  }

  async makeDirectoryAsync(address: string) {
    await mkdir(toPath(address), { recursive: true });
  }

  /** Only this user can open the folder and the files in it. */
  async makePrivateAsync(address: string) {
    makeAllPrivate(toPath(address));
  }

  /** Copies a file or a whole folder over what is there; without both addresses there is nothing to do. */
  async copyAsync({ from, to }: FromTo) {
    if (!from || !to) return;
    const target = toPath(to);
    await mkdir(dirname(target), { recursive: true });
    await cp(toPath(from), target, { recursive: true });
  }

  async moveAsync({ from, to }: FromTo) {
    if (!from || !to) throw new Error("moveAsync: from/to required");
    const target = toPath(to);
    await mkdir(dirname(target), { recursive: true });
    await rename(toPath(from), target);
  }

  async readDirectoryAsync(address: string) {
    return await readdir(toPath(address));
  }

  /** Brings the body of any final answer into the target, errors of the server included: look at `status`. */
  async downloadAsync(
    url: string,
    target: string,
    { headers, signal, onProgress }: DownloadOptions = {},
  ): Promise<DownloadResult> {
    const path = toPath(target);
    await mkdir(dirname(path), { recursive: true });
    const response = await guardedFetch(url, { headers, signal });
    await pipeline(
      response.body ?? [],
      (pieces: AsyncIterable<Uint8Array>) => watchSize(pieces, onProgress),
      createWriteStream(path),
    );
    return { uri: target, status: response.status, headers: Object.fromEntries(response.headers), md5: null };
  }
}

/** The plain path behind an address of either form. */
export function toPath(address: string) {
  return address.startsWith("file://") ? address.slice("file://".length) : address;
}

async function* watchSize(pieces: AsyncIterable<Uint8Array>, onProgress?: () => void) {
  let size = 0;
  for await (const piece of pieces) {
    onProgress?.();
    size += piece.length;
    if (size > MAX_DOWNLOAD_BYTES) throw new Error(`The file has more than ${MAX_DOWNLOAD_BYTES} bytes`);
    yield piece;
  }
}
