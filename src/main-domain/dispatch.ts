import { inGroupOfCall } from "./callGroup.ts";
import {
  COMMANDS,
  type CommandName,
  isAboutGroupData,
  needsStart,
  type PayloadArguments,
} from "./commands.ts";
import { initDomain } from "./initDomain.ts";

/** Who sent a command. */
export type Caller = {
  /** Null for the main process itself. */
  pageId: number | null;
  /** The group that the page shows. */
  shownGroup?: string;
  /** For what a user has begun on a page: it was closed or loaded anew since, and nobody reads the answer. */
  isGone?: () => boolean;
};

type Handler = (payload: unknown, caller: Caller) => unknown;

const MAIN_PROCESS: Caller = { pageId: null };

/** Runs a command for the main process itself. Payload, answer and failure pass through unchanged. */
export function dispatch<Command extends CommandName>(
  command: Command,
  ...payload: PayloadArguments<(typeof COMMANDS)[Command]>
): Promise<Awaited<ReturnType<(typeof COMMANDS)[Command]>>>;
/** Runs what a page has sent, whose names and payloads can be anything. */
export function dispatch(command: string, payload: unknown, caller: Caller): Promise<unknown>;
export async function dispatch(command: string, payload?: unknown, caller = MAIN_PROCESS): Promise<unknown> {
  if (!Object.hasOwn(COMMANDS, command)) throw new Error(`Unknown domain command: ${command}`);
  const handler = COMMANDS[command as CommandName] as Handler;
  if (needsStart(command)) await initDomain();
  const run = async () => handler(payload, caller);
  return isAboutGroupData(command) ? inGroupOfCall(run, caller.shownGroup) : run();
}
