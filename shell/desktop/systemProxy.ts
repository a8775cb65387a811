import { unescape as decode } from "node:querystring";

/** The proxy that a variable of the system names. As other programs do, the variables may leave out the scheme. */
export function proxyAddress(name: "HTTPS_PROXY" | "HTTP_PROXY", variables = process.env) {
  const address = variables[name.toLowerCase()] || variables[name];
  return address && !address.includes("://") ? `http://${address}` : address;
}

/** The logins that the variables have, each for the proxy at its origin. */
export function proxyLogins() {
  const proxies = (["HTTPS_PROXY", "HTTP_PROXY"] as const).map((name) => URL.parse(proxyAddress(name) ?? ""));
  return proxies.flatMap((proxy) => {
    if (!proxy?.username) return [];
    const { origin, username, password } = proxy;
    return [{ origin, username: decode(username), password: decode(password) }];
  });
}

/** A browser sends also secure WebSockets, and so a meeting, through a proxy that is named for plain requests only. */
export function variablesForBrowser(variables = process.env) {
  if (proxyAddress("HTTPS_PROXY", variables)) return variables;
  return { ...variables, http_proxy: undefined, HTTP_PROXY: undefined };
}
