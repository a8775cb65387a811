import { guardedFetch, RefusedRedirect } from "../../../platform/guardedFetch.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { ClientError, NetworkError, ServerError } from "../../utils/serviceErrors.ts";

/** How long the header of an answer may take, except for GET. */
export const DEFAULT_TIMEOUT_MS = 30_000;
/** Short, so that a lost server shows soon. */
export const GET_TIMEOUT_MS = 10_000;

/** What a socket takes at once. A larger piece would count as standing still while a slow line works on it. */
const PIECE_BYTES = 64 * 1024;

export type RequestParts = {
  method?: string;
  headers?: Record<string, string>;
  body?: string | Blob;
  /** Ends the request, or the reading of its answer, with its own reason. */
  signal?: AbortSignal;
};

/**
 * Waits for the header of the answer, whatever its status. While a large body is still being sent, only a
 * standstill counts as time without an answer.
 */
export async function rawFetch(url: string, request: RequestParts, timeoutMs = DEFAULT_TIMEOUT_MS) {
  const { method = "GET", headers, body, signal } = request;
  const address = withoutSecrets(url);
  const startedAt = performance.now();
  const elapsed = () => `${Math.round(performance.now() - startedAt)}ms`;
  const timeout = new AbortController();
  const timer = setTimeout(() => timeout.abort(), timeoutMs);
  try {
    const response = await guardedFetch(url, {
      method,
      // Not every server takes a body whose length it doesn't know.
      headers: { ...headers, ...(body instanceof Blob && { "Content-Length": String(body.size) }) },
      body: body instanceof Blob ? () => piecesOf(body, () => timer.refresh()) : body,
      signal: AbortSignal.any(signal ? [signal, timeout.signal] : [timeout.signal]),
    });
    console.log(`[SavrionClient] fetch ${method} ${address} → HTTP ${response.status} in ${elapsed()}`);
    return response;
  } catch (error) {
    signal?.throwIfAborted();
    if (timeout.signal.aborted) {
      console.warn(`[SavrionClient] TIMEOUT after ${elapsed()} (limit ${timeoutMs}ms): ${method} ${address}`);
      throw new NetworkError(`Request timed out after ${timeoutMs}ms: ${address}`);
    }
    const { cause } = error as Error;
    console.warn(
      `[SavrionClient] fetch ERROR after ${elapsed()}: ${method} ${address} — ${errorMessage(error)}`,
    );
    if (error instanceof RefusedRedirect) throw badGateway(error.message);
    if (cause instanceof DOMException && cause.name === "NotReadableError") {
      throw new ClientError("Файл изменился или исчез, пока отправлялся — попробуйте ещё раз", {
        status: 400,
        cause,
      });
    }
    throw new NetworkError(`Network error: ${errorMessage(error)}`, { cause: error });
  } finally {
    clearTimeout(timer);
  }
}

/** For an answer that the service cannot have meant: as if a gateway had said that it got none. */
export function badGateway(detail: string) {
  return new ServerError(`Server 502: ${detail}`, { status: 502 });
}

/** Who knows the hash of a guest or moderator link can join, and a query tells what somebody looks for. */
export function withoutSecrets(url: string) {
  return url.replace(/\?.*$/s, "").replace(/(\/conferences\/(?:guest|moderator)\/)[^/]+/, "$1…");
}

async function* piecesOf(body: Blob, onProgress: () => void) {
  for await (const chunk of body.stream()) {
    for (let start = 0; start < chunk.length; start += PIECE_BYTES) {
      onProgress();
      yield chunk.subarray(start, start + PIECE_BYTES);
    }
  }
}
