import { proxyAddress } from "../desktop/systemProxy.ts";

/** What sends the requests of `fetch` and `WebSocket`, and where the runtime keeps it. */
type Dispatcher = { dispatch(request: { origin: string | URL }, handler: unknown): boolean };
const DISPATCHER = Symbol.for("undici.globalDispatcher.2");

/**
 * Sends every `fetch` and `WebSocket` of this process through the proxy that the system's variables name. This computer
 * itself is never reached through one.
 */
export function followSystemProxy(variables = process.env) {
  const secureProxy = proxyAddress("HTTPS_PROXY", variables);
  const plainProxy = proxyAddress("HTTP_PROXY", variables);
  const direct = [variables.no_proxy || variables.NO_PROXY, "localhost", "127.0.0.1", "[::1]"];
  try {
    // An import would load all that the runtime has for the network, long before anybody asks for something there.
    const stopFollowing = process.getBuiltinModule("node:http").setGlobalProxyFromEnv({
      HTTPS_PROXY: secureProxy,
      HTTP_PROXY: plainProxy,
      NO_PROXY: direct.filter(Boolean).join(),
    });
    if (plainProxy && !secureProxy) sendSecureDirectly(stopFollowing);
  } catch (error) {
    // The message may quote the address, and with it a password.
    console.warn("[network] The system's proxy is not followed:", (error as { code?: string }).code);
  }
}

/** The runtime sends secure requests through a proxy for plain ones, too, which often knows only those. */
function sendSecureDirectly(stopFollowing: () => void) {
  const following: Dispatcher | undefined = Reflect.get(globalThis, DISPATCHER);
  if (!following) {
    console.warn("[network] This runtime sends also secure requests through the proxy for plain ones");
    return;
  }
  stopFollowing();
  const usual: Dispatcher = Reflect.get(globalThis, DISPATCHER);
  const dispatch: Dispatcher["dispatch"] = (request, handler) => {
    const isSecure = String(request.origin).startsWith("https:");
    return (isSecure ? usual : following).dispatch(request, handler);
  };
  Reflect.set(globalThis, DISPATCHER, { dispatch });
}
