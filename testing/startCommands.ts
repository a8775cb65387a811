import { onTestFinished } from "vitest";
import { startConnectedDomain } from "./startConnectedDomain.ts";

/** The domain layer as the main process has it: connected groups, commands, and the events it sends. */
export async function startCommands() {
  const domain = await startConnectedDomain();
  const { setChatEventSink } = await import("../src/main-domain/sinks.ts");
  const { currentWindowGroup } = await import("../src/domain/services/groups/WindowGroupContext.ts");
  const events: { kind: string; payload: object; group: string | null }[] = [];
  setChatEventSink((event) => events.push({ ...event, group: currentWindowGroup() }));
  onTestFinished(() => setChatEventSink(null));
  return { ...domain, events };
}
