import { withWindowGroup } from "../../src/domain/services/groups/WindowGroupContext.ts";
import { isUnexplained } from "../../src/domain/utils/humanizeError.ts";
import type { Caller } from "../../src/main-domain/dispatch.ts";
import type { DesktopShell } from "../desktop/DesktopShell.ts";
import type { WindowRegistry } from "../windows/WindowRegistry.ts";
import { CHANNELS, type DomainReply, type DomainRequest } from "./channels.ts";

type RunCommand = (command: string, payload: unknown, caller: Caller) => Promise<unknown>;
type OwnCommands = Record<string, (payload: never) => Promise<unknown>>;

/** Answers every command of the pages, each in the group of its window: `own` ones here, the others by `run`. */
export function registerDomainCalls(
  shell: DesktopShell,
  windows: WindowRegistry,
  run: RunCommand,
  own: OwnCommands = {},
) {
  shell.handle(CHANNELS.domainCall, async (request, pageId): Promise<DomainReply> => {
    const { command, payload } = (request ?? {}) as DomainRequest;
    const load = windows.pageLoads.get(pageId);
    const caller = {
      pageId,
      shownGroup: windows.windowActiveGroups.get(pageId),
      isGone: () => windows.pageLoads.get(pageId) !== load,
    };
    const answer = () =>
      Object.hasOwn(own, command) ? own[command]?.(payload as never) : run(command, payload, caller);
    try {
      return { ok: true, data: await withWindowGroup(windows.windowGroups.get(pageId), answer) };
    } catch (error) {
      if (isUnexplained(error)) console.error(`[domain] ${command} failed:`, error);
      return { ok: false, error: error instanceof Error ? { message: error.message, name: error.name } : {} };
    }
  });
}
