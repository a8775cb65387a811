import { unescape as decode } from "node:querystring";
import type { DevToolsSession } from "./DevToolsPipe.ts";

/** The proxy that a variable of the system names. As other programs do, the variables may leave out the scheme. */
export function proxyAddress(name: "HTTPS_PROXY" | "HTTP_PROXY", variables = process.env) {
  const address = variables[name.toLowerCase()] || variables[name];
  return address && !address.includes("://") ? `http://${address}` : address;
}

/** The login that the variables have for the proxy at `origin`, if they name that one. */
function proxyLogin(origin: string) {
  const proxies = (["HTTPS_PROXY", "HTTP_PROXY"] as const).map((name) => URL.parse(proxyAddress(name) ?? ""));
  const proxy = proxies.find((named) => named?.origin === origin && named.username);
  return proxy ? { username: decode(proxy.username), password: decode(proxy.password) } : null;
}

/**
 * The browser takes the proxy from the system's variables, but not the login. Once given to a page it serves all that the
 * page asks for.
 */
export function logIntoProxy(session: DevToolsSession) {
  const served = new Set<string>();
  session.on("Fetch.authRequired", ({ requestId, authChallenge: { source, origin } }) => {
    const login = source === "Proxy" && !served.has(requestId) ? proxyLogin(origin) : null;
    served.add(requestId);
    const authChallengeResponse = login
      ? { response: "ProvideCredentials" as const, ...login }
      : { response: "Default" as const };
    session.post("Fetch.continueWithAuth", { requestId, authChallengeResponse });
  });
}

/** A browser sends also secure WebSockets, and so a meeting, through a proxy that is named for plain requests only. */
export function variablesForBrowser(variables = process.env) {
  if (proxyAddress("HTTPS_PROXY", variables)) return variables;
  return { ...variables, http_proxy: undefined, HTTP_PROXY: undefined };
}
