import { AsyncLocalStorage } from "node:async_hooks";

const windowGroup = new AsyncLocalStorage<string | null>();

/**
 * Runs the operation, and everything that it starts, for the group that a window is pinned to. An empty group
 * hides the one around it.
 */
export function withWindowGroup<Result>(group: string | null | undefined, operation: () => Result): Result {
  return windowGroup.run(group || null, operation);
}

/** The short name of the group that the running call is pinned to, if any. */
export function currentWindowGroup(): string | null {
  return windowGroup.getStore() ?? null;
}
