import { createWriteStream } from "node:fs";
import { rename, rm, stat } from "node:fs/promises";
import { pipeline } from "node:stream/promises";
import { sha256File } from "../../src/domain/services/sha256File.ts";
import { fetchFromUpdateHost } from "../../src/domain/services/updates/fetchFromUpdateHost.ts";
import type { UpdateEvents } from "../../src/domain/utils/bridgeEvents.ts";
import { Deadline } from "./Deadline.ts";

type Progress = UpdateEvents["download-progress"];

type Download = {
  url: string;
  target: string;
  /** Holds what has come so far, until it is whole and verified. */
  draft: string;
  userAgent: string;
  sha256: string | null;
  /** 0 when nobody has told. */
  expectedBytes: number;
  /** A file that goes on beyond them is given up. */
  maxBytes: number;
  /** How long the data may stand still. */
  stallMs: number;
  onProgress: (progress: Progress) => void;
  onVerify: (size: number) => void;
};

const HEAD_LIMIT_MS = 60_000;
/** Every event crosses to the window and redraws its screen. */
const PROGRESS_INTERVAL_MS = 150;

/** Answers how many bytes have come. A failure leaves the file that was there before. */
export async function downloadToFile(download: Download) {
  const { url, target, draft, userAgent, sha256, expectedBytes, maxBytes, stallMs } = download;
  const { onProgress, onVerify } = download;
  const deadline = new Deadline();
  onProgress({ percent: 0, received: 0, total: expectedBytes });
  try {
    deadline.set(HEAD_LIMIT_MS, "ETIMEDOUT");
    // Of a packed file the length would say nothing.
    const headers = { "User-Agent": userAgent, "Accept-Encoding": "identity" };
    const response = await fetchFromUpdateHost(url, { headers, signal: deadline.signal });
    if (!response.ok) throw new Error(`download HTTP ${response.status}`);
    const progress = reportProgress(
      Number(response.headers.get("Content-Length")) || expectedBytes,
      onProgress,
    );

    async function* watched(body: AsyncIterable<Uint8Array> | Iterable<Uint8Array>) {
      for await (const piece of body) {
        deadline.set(stallMs, "download stalled");
        if (progress.add(piece.length) > maxBytes) {
          throw new Error("Файл обновления больше, чем объявил сервер, — скачивание остановлено");
        }
        yield piece;
      }
    }
    deadline.set(stallMs, "download stalled");
    await pipeline(watched(response.body ?? []), createWriteStream(draft, { flush: true }));
    deadline.end();
    const size = progress.end();

    if (sha256) onVerify(size);
    if (size === 0 || (await stat(draft)).size !== size) {
      throw new Error("Скачивание повреждено: размер файла на диске не совпал — попробуйте ещё раз");
    }
    if (sha256 && (await sha256File(draft)) !== sha256) {
      throw new Error("Контрольная сумма файла не совпала — скачивание повреждено");
    }
    await rename(draft, target);
    return size;
  } catch (error) {
    await rm(draft, { force: true }).catch(() => {});
    throw error;
  } finally {
    deadline.end();
  }
}

/** Tells only of whole percents, and only where the total is known. They never fall. */
function reportProgress(total: number, onProgress: (progress: Progress) => void) {
  let received = 0;
  let percent = 0;
  let toldAt = 0;
  const tell = ({ isLast }: { isLast: boolean }) => {
    if (total === 0) return;
    const reached = Math.max(percent, Math.min(100, Math.round((received * 100) / total)));
    const isDue = reached !== percent && Date.now() - toldAt >= PROGRESS_INTERVAL_MS;
    if (!isDue && !isLast) return;
    percent = reached;
    toldAt = Date.now();
    onProgress({ percent, received, total });
  };
  return {
    /** Both answer how much has come. */
    add(bytes: number) {
      received += bytes;
      tell({ isLast: false });
      return received;
    },
    end() {
      tell({ isLast: true });
      return received;
    },
  };
}
