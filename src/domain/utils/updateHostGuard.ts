/** As `URL.host` writes it: lower case, the port only when it is not the default. */
const LOCAL_HOST_RE = /^(?:localhost|127\.\d+\.\d+\.\d+|\[::1\])(?::\d+)?$/i;

/** The origin of a server that may send updates, voices and notifications; null when it may not. */
export function validateUpdateHost(candidate: unknown): string | null {
  if (candidate === null || candidate === undefined) return null;
  const url = URL.parse(String(candidate));
  return url && isTrustedScheme(url) ? url.origin : null;
}

/** The whole address of a file that a server names, resolved on that server; null when it lies anywhere else. */
export function resolveUpdateFileUrl(file: unknown, hostOrigin: string | null | undefined): string | null {
  // An empty reference would name the server itself.
  const reference = String(file ?? "").trim();
  const host = hostOrigin ? URL.parse(hostOrigin) : null;
  if (!reference || !host) return null;
  const url = URL.parse(reference, host);
  return url && isTrustedScheme(url) && url.origin === host.origin ? url.href : null;
}

function isTrustedScheme({ protocol, host }: URL) {
  return protocol === "https:" || (protocol === "http:" && LOCAL_HOST_RE.test(host));
}
