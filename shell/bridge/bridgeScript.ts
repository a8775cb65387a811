import { CHANNELS } from "./channels.ts";
import { makeDesktopBridge, type PageFacts } from "./DesktopBridge.ts";

/** A function expression for the page: given its `PageTransport`, it answers the object `desktop`. */
export function bridgeScript(facts: PageFacts) {
  const args = [facts, CHANNELS].map((value) => JSON.stringify(value)).join(", ");
  return `(transport) => (${makeDesktopBridge})(transport, ${args})`;
}
