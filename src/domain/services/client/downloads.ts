/*
 * Fetches documents and their versions, either into memory or straight into a cache file. The
 * memory path goes through send and readFile, which the module also exports. The disk path runs
 * downloadTo inside requests.inSession and leaves the writing to the platform's file system. Both
 * judge the status with checkDownload and take the file name from the same header, with a default
 * built from the id.
 */
import type { FileSystem } from "../../../platform/FileSystem.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { AuthError, ClientError, NetworkError } from "../../utils/serviceErrors.ts";
import { bufferWithTimeout, dropBody } from "./answers.ts";
import { addressOf, cookieHeader, type GroupRequests } from "./groupRequests.ts";
import { path } from "./paths.ts";
import { requireArgument } from "./requireArgument.ts";

type Id = number | string;

export type DownloadedFile = { buffer: Buffer<ArrayBuffer>; mimeType: string; filename: string };

const HEADER_TIMEOUT_MS = 60_000;
/** Only a standstill counts: a large file on a slow line takes as long as it needs. */
const STANDSTILL_MS = 60_000;
const HEADERS = { Accept: "*/*" };
const BYTES = "application/octet-stream";

export function downloadCalls(requests: GroupRequests, files: FileSystem) {
  return {
    async downloadDocumentBuffer(id: Id) {
      requireArgument(id, "serverId");
      return await download(requests, path`/api/documents/${id}/download`, `document-${id}`);
    },

    async downloadDocumentVersionBuffer(id: Id, version: number) {
      requireArgument(id, "serverId");
      requireArgument(version, "version");
      const address = path`/api/documents/${id}/versions/${version}/download`;
      return await download(requests, address, `document-${id}-v${version}`);
    },

    /** Straight to a file of the cache folder, so its size does not matter. */
    async downloadDocument(id: Id) {
      requireArgument(id, "serverId");
      // The encoding keeps slashes in an id from leading out of the folder: "a/b" becomes
      // document-a%2Fb-<time>.bin. The time keeps repeated downloads of one document apart.
      const target = `${files.cacheDirectory}document-${encodeURIComponent(id)}-${Date.now()}.bin`;
      try {
        // The callback may run a second time after a new sign-in, so address and cookie are taken
        // from the connection it is given.
        const { status, headers } = await requests.inSession("downloadDocument", async (connection) => {
          const address = addressOf(connection) + path`/api/documents/${id}/download`;
          return await downloadTo(files, target, address, {
            headers: { ...HEADERS, ...cookieHeader(connection) },
            signal: requests.signal,
          });
        });
        // The status is known only once the download is over; throwing here leads to the catch,
        // which removes the target file.
        checkDownload(status);
        return {
          uri: target,
          mimeType: headers["content-type"] ?? BYTES,
          filename: fileNameOf(headers["content-disposition"]) || `document-${id}`,
          size: headers["content-length"] ?? null,
        };
      } catch (error) {
        // A failed deletion is ignored so that the caller gets the error that mattered.
        await files.deleteAsync(target).catch(() => {});
        throw error;
      }
    },
  };
}

async function download({ send }: GroupRequests, address: string, defaultName: string) {
  const response = await sendForFile(send, address);
  if (response.status >= 400) dropBody(response);
  checkDownload(response.status);
  return await readFile(response, { name: defaultName, type: BYTES });
}

/** The answer may set a cookie, which stays out of the stored session. */
export function sendForFile(send: GroupRequests["send"], address: string) {
  const compose = () => ({ headers: HEADERS, timeoutMs: HEADER_TIMEOUT_MS });
  return send(address, compose, { name: "download", keepsCookie: false });
}

/**
 * fileNameOf gives an empty string when there is no name, hence || for the name but ?? for the
 * type, which is null when missing.
 */
export async function readFile(
  response: Response,
  otherwise: { name: string; type: string },
): Promise<DownloadedFile> {
  return {
    buffer: await bufferWithTimeout(response),
    mimeType: response.headers.get("content-type") ?? otherwise.type,
    filename: fileNameOf(response.headers.get("content-disposition")) || otherwise.name,
  };
}

function checkDownload(status: number) {
  // Has to come before the general check, which 401 would also meet.
  if (status === 401) throw new AuthError("Download failed after re-login");
  if (status >= 400) throw new ClientError(`Download ${status}`, { status });
}

async function downloadTo(
  files: FileSystem,
  target: string,
  url: string,
  { headers, signal }: { headers: Record<string, string>; signal: AbortSignal | undefined },
) {
  const standstill = new AbortController();
  const timer = setTimeout(() => standstill.abort(), STANDSTILL_MS);
  try {
    return await files.downloadAsync(url, target, {
      headers,
      signal: AbortSignal.any(signal ? [signal, standstill.signal] : [standstill.signal]),
      // Starts the same timer over, so the limit counts from the last progress and not from the
      // beginning.
      onProgress: () => timer.refresh(),
    });
  } catch (error) {
    // The order decides the error: an outside cancellation keeps its own reason, then comes the
    // standstill, and only what is left counts as a failed download.
    signal?.throwIfAborted();
    if (standstill.signal.aborted) throw new NetworkError("Превышено время загрузки файла (60 с)");
    throw new NetworkError(`Download failed: ${errorMessage(error)}`, { cause: error });
  } finally {
    clearTimeout(timer);
  }
}

/** The first name in the header, of either form. Some servers encode it twice. */
function fileNameOf(disposition: string | null | undefined) {
  // Reads up to a quote or semicolon: filename*=UTF-8''a%20b.pdf gives a%20b.pdf, which decoding
  // turns into "a b.pdf".
  const name = disposition?.match(/filename\*?=(?:UTF-8'')?["']?([^"';]*)/i)?.[1] ?? "";
  return decodeName(decodeName(name));
}

function decodeName(name: string) {
  // Without a percent sign followed by two hex digits there is nothing to decode, so "100%.pdf"
  // stays as it is.
  if (!/%[0-9a-f]{2}/i.test(name)) return name;
  try {
    return decodeURIComponent(name);
  } catch {
    // One broken escape makes decodeURIComponent throw for the whole name, which is then kept
    // undecoded.
    return name;
  }
}
