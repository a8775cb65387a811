import type { Host } from "../platform/Host.ts";

// Every service and repository of the domain layer is created here, once, when the layer is loaded, and is
// handed what it needs. Creating one opens no database, starts no timer and sends no request.

let installedHost: Host | null = null;

/** The main process calls this right after loading the domain layer. */
export function installHost(host: Host) {
  installedHost = host;
}

export function host() {
  if (!installedHost) throw new Error("The desktop shell has not been installed into the domain layer");
  return installedHost;
}
