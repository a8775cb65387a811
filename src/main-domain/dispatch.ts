import { inGroupOfCall } from "./callGroup.ts";
import { COMMANDS, type CommandName, isGroupDataCommand } from "./commands.ts";

/** Who sent a command: the page's id, or null for the main process itself, and the group that the page shows. */
export type Caller = { pageId: number | null; shownGroup?: string };

type Handler = (payload: unknown, caller: Caller) => unknown;

const MAIN_PROCESS: Caller = { pageId: null };

/** Runs a command. Payload, answer and failure pass through unchanged. */
export async function dispatch(command: string, payload?: unknown, caller = MAIN_PROCESS): Promise<unknown> {
  if (!Object.hasOwn(COMMANDS, command)) throw new Error(`Unknown domain command: ${command}`);
  const handler = COMMANDS[command as CommandName] as Handler;
  const run = async () => handler(payload, caller);
  return isGroupDataCommand(command) ? inGroupOfCall(run, caller.shownGroup) : run();
}
