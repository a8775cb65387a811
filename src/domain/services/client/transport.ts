import { errorMessage } from "../../utils/errorMessage.ts";
import { ClientError, NetworkError, ServerError } from "../../utils/serviceErrors.ts";

/** How long the header of an answer may take, except for GET. */
export const DEFAULT_TIMEOUT_MS = 30_000;
/** Short, so that a lost server shows soon. */
export const GET_TIMEOUT_MS = 10_000;
const READ_TIMEOUT_MS = 60_000;

const DETAIL_LENGTH = 2000;

export type RequestParts = {
  method?: string;
  headers?: Record<string, string>;
  body?: string | Blob;
  redirect?: RequestRedirect;
  /** Ends the request, or the reading of its answer, with its own reason. */
  signal?: AbortSignal;
};

/**
 * Waits for the header of the answer, whatever its status. While a large body is still being sent, only a
 * standstill counts as time without an answer.
 */
export async function rawFetch(url: string, request: RequestParts, timeoutMs = DEFAULT_TIMEOUT_MS) {
  const { method = "GET" } = request;
  const address = withoutSecrets(url);
  const startedAt = performance.now();
  const elapsed = () => `${Math.round(performance.now() - startedAt)}ms`;
  const timeout = new AbortController();
  const timer = setTimeout(() => timeout.abort(), timeoutMs);
  const { signal } = request;
  try {
    const response = await fetch(url, {
      ...request,
      ...(request.body instanceof Blob && streamed(request.body, request.headers, () => timer.refresh())),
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
    // The message of `fetch` is the same for a server that is down and for a certificate that nobody knows.
    const { code } = ((error as Error).cause ?? {}) as { code?: string };
    console.warn(
      `[SavrionClient] fetch ERROR after ${elapsed()}: ${method} ${address} — ${errorMessage(error)}${code ? ` (${code})` : ""}`,
    );
    throw new NetworkError(`Network error: ${errorMessage(error)}`, { cause: error });
  } finally {
    clearTimeout(timer);
  }
}

/** The whole body. The limit is for each read, so a slow download that keeps coming is never cut. */
export async function readBody(response: Response, timeoutMs = READ_TIMEOUT_MS) {
  if (!response.body) return Buffer.alloc(0);
  const reader = response.body.getReader();
  const chunks: Uint8Array[] = [];
  let isStalled = false;
  const timer = setTimeout(() => {
    isStalled = true;
    // Ends the waiting read as well as the transfer.
    reader.cancel().catch(() => {});
  }, timeoutMs);
  try {
    for (;;) {
      const { done, value } = await reader.read();
      if (done) break;
      timer.refresh();
      chunks.push(value);
    }
  } catch (error) {
    // A broken connection is a `TypeError`; anything else is the reason for which the call was stopped.
    if (!(error instanceof TypeError)) throw error;
    throw new NetworkError(`Network error: ${errorMessage(error)}`, { cause: error });
  } finally {
    clearTimeout(timer);
  }
  if (isStalled) {
    const address = withoutSecrets(response.url);
    console.warn(`[SavrionClient] body TIMEOUT (limit ${timeoutMs}ms): ${address}`);
    throw new NetworkError(`Request timed out after ${timeoutMs}ms: ${address}`);
  }
  return Buffer.concat(chunks);
}

/** The parsed answer; its text when it is not JSON, null when there is none. */
export async function readAnswer(response: Response): Promise<unknown> {
  if (response.status === 204) return null;
  const text = await readText(response);
  if (text === "") return null;
  const answer = parseJson(text);
  return answer === undefined ? text : answer;
}

/** Throws when the server failed or refused. */
export async function checkStatus(response: Response) {
  const { status } = response;
  if (status < 400) return;
  const detail = await readDetail(response);
  if (status >= 500) throw new ServerError(`Server ${status}: ${detail}`, { status });
  throw new ClientError(`Client ${status}: ${detail}`, { status, body: detail });
}

/** What the server says about a refusal: its `detail`, else the body, shortened. */
export async function readDetail(response: Response) {
  return detailOf(await readErrorText(response)).slice(0, DETAIL_LENGTH);
}

function detailOf(text: string) {
  const answer = parseJson(text);
  if (answer === undefined || answer === null) return text;
  const { detail } = answer as { detail?: unknown };
  if (typeof detail === "string") return detail;
  if (Array.isArray(detail)) return JSON.stringify(detail);
  return detail ? text : JSON.stringify(answer);
}

/** The parsed body, null when it cannot be read or is not JSON. */
export async function readJson(response: Response): Promise<unknown> {
  return parseJson(await readErrorText(response)) ?? null;
}

/** For an answer that nobody reads: once it is all here, its connection serves the next request. */
export function dropBody(response: Response) {
  readBody(response).catch(() => {});
}

async function readText(response: Response) {
  return new TextDecoder().decode(await readBody(response));
}

/** The status tells enough when the connection breaks before the text is here. */
async function readErrorText(response: Response) {
  try {
    return await readText(response);
  } catch (error) {
    if (error instanceof NetworkError) return "";
    throw error;
  }
}

/** Undefined for a text that is not JSON. */
function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** A body that reports each piece taken from it. Its length is sent along, as not every server takes chunks. */
function streamed(body: Blob, headers: RequestParts["headers"], onProgress: () => void) {
  const counter = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, controller) {
      onProgress();
      controller.enqueue(chunk);
    },
  });
  return {
    body: body.stream().pipeThrough(counter),
    headers: { ...headers, "Content-Length": String(body.size) },
    duplex: "half" as const,
  };
}

/** Who knows the hash of a guest or moderator link can join, so it stays out of logs and messages. */
function withoutSecrets(url: string) {
  return url.replace(/(\/conferences\/(?:guest|moderator)\/)[^/?]+/, "$1…");
}
