import { guardedFetch, RefusedRedirect } from "../../platform/guardedFetch.ts";
import { errorMessage } from "../utils/errorMessage.ts";
import { NetworkError } from "../utils/serviceErrors.ts";
import { validateUpdateHost } from "../utils/updateHostGuard.ts";

/** How long a connection may stand still. */
const IDLE_LIMIT_MS = 20_000;
const STALL_MS = 30_000;
const STALL_CHECK_MS = 3000;

type Options = { headers?: Record<string, string>; signal: AbortSignal };

/**
 * Asks the maker's server for a file and gives the answer to `read`, piece by piece. Redirects lead only to where updates
 * and voices may come from. Neither the server nor the connection can keep anybody waiting for ever.
 */
export async function fetchFromMaker<Result>(
  url: string,
  { headers, signal }: Options,
  read: (status: number, pieces: AsyncIterable<Uint8Array>) => Promise<Result>,
) {
  const transfer = new AbortController();
  const idle = setTimeout(() => transfer.abort(new Error("Таймаут соединения")), IDLE_LIMIT_MS);
  let lastDataAt = Date.now();
  // That timer stands still while the computer sleeps, and the connection is gone when it wakes.
  const watchdog = setInterval(() => {
    if (Date.now() - lastDataAt > STALL_MS) {
      transfer.abort(new Error("Загрузка остановилась — проверьте соединение"));
    }
  }, STALL_CHECK_MS);

  async function* watched(body: AsyncIterable<Uint8Array>) {
    for await (const piece of body) {
      idle.refresh();
      lastDataAt = Date.now();
      yield piece;
    }
  }

  try {
    const response = await guardedFetch(url, {
      // Of a packed file nobody could ask for the rest.
      headers: { ...headers, "Accept-Encoding": "identity" },
      signal: AbortSignal.any([signal, transfer.signal]),
      trusts: (address) => validateUpdateHost(address) !== null,
    });
    return await read(response.status, watched(response.body ?? emptyBody()));
  } catch (error) {
    if (error instanceof RefusedRedirect) return await read(error.status, emptyBody());
    // So `fetch` tells of a server that is not reached and of a connection that breaks.
    if (!(error instanceof TypeError)) throw error;
    throw new NetworkError(`Network error: ${errorMessage(error)}`, { cause: error });
  } finally {
    clearTimeout(idle);
    clearInterval(watchdog);
    // What was not read is not wanted.
    transfer.abort();
  }
}

async function* emptyBody() {}
