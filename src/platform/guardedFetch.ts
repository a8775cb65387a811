const MAX_REDIRECTS = 5;

type GuardedRequest = {
  method?: string | undefined;
  headers?: Record<string, string> | undefined;
  /** Bytes that come piece by piece start anew for each address that the request is sent to. */
  body?: string | (() => AsyncIterable<Uint8Array>) | undefined;
  signal?: AbortSignal | undefined;
  /** Narrows down where a redirect may lead. */
  trusts?: ((address: URL) => boolean) | undefined;
};

/** The answer pointed to where the request must not go. */
export class RefusedRedirect extends Error {
  override readonly name = "RefusedRedirect";
  /** The HTTP status of that answer. */
  readonly status: number;

  constructor(message: string, status: number) {
    super(message);
    this.status = status;
  }
}

/**
 * `fetch`, but a redirect takes nothing to where it doesn't belong: what was written stays with its server, and so
 * does the session. `url` of the answer tells who gave it in the end.
 */
export async function guardedFetch(url: string, request: GuardedRequest = {}): Promise<Response> {
  for (let redirects = 0; ; redirects++) {
    const { body, trusts, ...parts } = request;
    const response = await fetch(url, {
      ...parts,
      ...(typeof body === "function" ? streamed(body) : { body }),
      redirect: "manual",
    }).catch(failNamingReason);
    const target = targetOf(response, url);
    if (!target) return response;

    await response.body?.cancel();
    const { status } = response;
    if (redirects === MAX_REDIRECTS) {
      throw new RefusedRedirect(`more than ${MAX_REDIRECTS} redirects`, status);
    }
    request = redirected(request, { status, from: new URL(url), to: target });
    url = target.href;
  }
}

/**
 * `fetch` says the same of a refused port, an unknown name, a broken line, a certificate that it refuses and a proxy that
 * refuses it.
 */
function failNamingReason(error: unknown): never {
  const { code = "", cause } = ((error as Error | null)?.cause ?? {}) as { code?: string; cause?: Error };
  if (/CERT|SIGNATURE/.test(code)) throw new TypeError(`certificate refused (${code})`);
  const [, status] = /^Proxy response \((\d+)\)/.exec(cause?.message ?? "") ?? [];
  if (status) throw new TypeError(`proxy answered with ${status}`);
  if (!code) throw error;
  const { message, cause: reason } = error as Error;
  throw new TypeError(`${message} (${code})`, { cause: reason });
}

/** The types are those of browsers, whose `fetch` takes no bytes that are made while it sends. */
function streamed(body: () => AsyncIterable<Uint8Array>) {
  return { body: body() as unknown as ReadableStream, duplex: "half" };
}

function targetOf({ status, headers }: Response, url: string) {
  const location = headers.get("Location");
  return [301, 302, 303, 307, 308].includes(status) && location !== null ? new URL(location, url) : null;
}

function redirected(request: GuardedRequest, { status, from, to }: { status: number; from: URL; to: URL }) {
  const { method = "GET", headers = {}, trusts = () => true } = request;
  const isElsewhere = to.origin !== from.origin;
  const isSafe = (to.protocol === "https:" || to.protocol === from.protocol) && trusts(to);
  if (!isSafe || (isElsewhere && method !== "GET")) {
    throw new RefusedRedirect(`${method} redirected to ${to.origin}`, status);
  }
  if (isElsewhere) return { ...request, headers: without(/^(cookie|authorization)$/i, headers) };
  // "See other": the request has been done, and its outcome lies there.
  if (status !== 303) return request;
  return { ...request, method: "GET", body: undefined, headers: without(/^content-/i, headers) };
}

function without(name: RegExp, headers: Record<string, string>) {
  return Object.fromEntries(Object.entries(headers).filter(([known]) => !name.test(known)));
}
