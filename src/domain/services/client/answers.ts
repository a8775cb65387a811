import { MAX_DOWNLOAD_BYTES } from "../../../platform/FileSystem.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { ClientError, NetworkError, OversizedAnswer, ServerError } from "../../utils/serviceErrors.ts";
import { badGateway, withoutSecrets } from "./transport.ts";

const READ_TIMEOUT_MS = 60_000;
/** Some bytes every second keep a read alive for ever, so a whole answer has a limit, too. */
const ANSWER_TIMEOUT_MS = 120_000;
/** Added to that limit by what has arrived: a large list may come over a slow line. */
const MS_PER_BYTE = 1;
const MAX_ANSWER_BYTES = 64 * 1024 ** 2;
const MAX_ERROR_BYTES = 64 * 1024;
const DETAIL_LENGTH = 2000;

type TimeLimits = {
  /** Of each read. */
  timeoutMs?: number;
  /** Of the whole body, as long as little of it comes. */
  totalMs?: number;
};

/** The whole body, unpacked. Without `totalMs` a slow download that keeps coming is never cut. */
export async function bufferWithTimeout(
  response: Response,
  { maxBytes = MAX_DOWNLOAD_BYTES, ...limits }: TimeLimits & { maxBytes?: number } = {},
) {
  const announcedSize = Number(response.headers.get("Content-Length"));
  const pieces: Uint8Array[] = [];
  let size = 0;
  for await (const piece of piecesOf(response, limits)) {
    size += piece.length;
    // One that says beforehand how long it is need not come here to be refused.
    if (size > maxBytes || announcedSize > maxBytes) {
      throw new OversizedAnswer(`Server 502: an answer of more than ${maxBytes} bytes`, { status: 502 });
    }
    pieces.push(piece);
  }
  return Buffer.concat(pieces, size);
}

/** The parsed answer; its text when it is not JSON, null when there is none. */
export async function readAnswer(response: Response): Promise<unknown> {
  if (response.status === 204) return null;
  const limits = { maxBytes: MAX_ANSWER_BYTES, totalMs: ANSWER_TIMEOUT_MS };
  const body = await bufferWithTimeout(response, limits);
  // `TextDecoder` takes thirty times as long over Russian texts, and every window waits meanwhile.
  const text = body.toString().replace(/^\uFEFF/, "");
  if (text === "") return null;
  const answer = parseJson(text);
  if (answer !== undefined) return answer;
  // The service answers in JSON or a few words. A page comes from whatever stands before it: a maintenance notice,
  // or the sign-in of a hotel's network.
  if (/^\s*<[a-z!?]/i.test(text)) throw badGateway(text.slice(0, DETAIL_LENGTH));
  return text;
}

/** The members that an answer should have, of whatever kind they are. */
export function membersOf<Answer>(answer: unknown): { [Member in keyof Answer]?: unknown } {
  return typeof answer === "object" ? { ...answer } : {};
}

/** Throws when the server failed or refused. */
export async function checkStatus(response: Response) {
  const { status } = response;
  if (status < 400) return;
  const detail = await safeDetail(response);
  if (status >= 500) throw new ServerError(`Server ${status}: ${detail}`, { status });
  throw new ClientError(`Client ${status}: ${detail}`, { status, body: detail });
}

/** What the server says about a refusal: its `detail`, else the body, shortened. */
export async function safeDetail(response: Response) {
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

/** What the server says about a refusal as it was sent, null when it cannot be read or is not JSON. */
export async function safeJson(response: Response): Promise<unknown> {
  return parseJson(await readErrorText(response)) ?? null;
}

/** For an answer that nobody reads: once it is all here, its connection serves the next request. */
export function dropBody(response: Response) {
  readErrorText(response).catch(() => {});
}

/** The beginning of the body; nothing when the connection breaks, as the status tells enough. */
async function readErrorText(response: Response) {
  const pieces: Uint8Array[] = [];
  let size = 0;
  try {
    for await (const piece of piecesOf(response, { totalMs: ANSWER_TIMEOUT_MS })) {
      pieces.push(piece);
      size += piece.length;
      if (size >= MAX_ERROR_BYTES) break;
    }
  } catch (error) {
    if (error instanceof NetworkError) return "";
    throw error;
  }
  return new TextDecoder().decode(Buffer.concat(pieces));
}

/** Whoever stops reading ends the transfer. */
async function* piecesOf(
  response: Response,
  { timeoutMs = READ_TIMEOUT_MS, totalMs = Number.POSITIVE_INFINITY }: TimeLimits,
) {
  const reader = response.body?.getReader();
  if (!reader) return;
  const cancel = () => reader.cancel().catch(() => {});
  const startedAt = performance.now();
  let size = 0;
  let passedLimitMs: number | null = null;
  const timer = setTimeout(() => {
    passedLimitMs = timeoutMs;
    // Ends the waiting read as well.
    cancel();
  }, timeoutMs);
  try {
    for (;;) {
      const { done, value } = await reader.read();
      if (done) break;
      size += value.length;
      const limitMs = totalMs + size * MS_PER_BYTE;
      if (performance.now() - startedAt > limitMs) {
        passedLimitMs = limitMs;
        break;
      }
      timer.refresh();
      yield value;
    }
  } catch (error) {
    // A broken connection is a `TypeError`; anything else is the reason for which the call was stopped.
    if (!(error instanceof TypeError)) throw error;
    throw new NetworkError(`Network error: ${errorMessage(error)}`, { cause: error });
  } finally {
    clearTimeout(timer);
    cancel();
  }
  if (passedLimitMs !== null) {
    const address = withoutSecrets(response.url);
    console.warn(`[SavrionClient] body TIMEOUT (limit ${passedLimitMs}ms): ${address}`);
    throw new NetworkError(`Request timed out after ${passedLimitMs}ms: ${address}`);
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
