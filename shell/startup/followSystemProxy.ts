/**
 * Sends every `fetch` and `WebSocket` of this process through the proxy that the system's variables name. This computer
 * itself is never reached through one.
 */
export function followSystemProxy(variables = process.env) {
  const read = (name: string) => variables[name.toLowerCase()] || variables[name];
  const addressOf = (name: string) => {
    const address = read(name);
    // As other programs do, the variables may leave out the scheme.
    return address && !address.includes("://") ? `http://${address}` : address;
  };
  try {
    // An import would load all that the runtime has for the network, long before anybody asks for something there.
    process.getBuiltinModule("node:http").setGlobalProxyFromEnv({
      HTTPS_PROXY: addressOf("HTTPS_PROXY"),
      HTTP_PROXY: addressOf("HTTP_PROXY"),
      NO_PROXY: [read("NO_PROXY"), "localhost", "127.0.0.1", "[::1]"].filter(Boolean).join(),
    });
  } catch (error) {
    // The message may quote the address, and with it a password.
    console.warn("[network] The system's proxy is not followed:", (error as { code?: string }).code);
  }
}
