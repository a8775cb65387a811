import { guardedFetch } from "../../../platform/guardedFetch.ts";
import { resolveUpdateFileUrl } from "../../utils/updateHostGuard.ts";

/** Like `fetch`. A redirect that leaves the server fails with a `RefusedRedirect`: what comes from there may run. */
export function fetchFromUpdateHost(
  url: string,
  request: { headers: Record<string, string>; signal: AbortSignal },
) {
  const { origin } = new URL(url);
  return guardedFetch(url, {
    ...request,
    trusts: ({ href }) => resolveUpdateFileUrl(href, origin) !== null,
  });
}
