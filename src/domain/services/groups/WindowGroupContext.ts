import { AsyncLocalStorage } from "node:async_hooks";
import { AuthError } from "../../utils/serviceErrors.ts";

const windowGroup = new AsyncLocalStorage<string | null>();

/** Runs the operation, and everything that it starts, for one group. An empty group hides the one around it. */
export function withWindowGroup<Result>(group: string | null | undefined, operation: () => Result): Result {
  return windowGroup.run(group || null, operation);
}

/** The short name of the group that the running call belongs to, if any. */
export function currentWindowGroup(): string | null {
  return windowGroup.getStore() ?? null;
}

/** The same for work that needs a group: the active one could change under it, so it never steps in. */
export function requireWindowGroup(): string {
  const group = currentWindowGroup();
  if (!group) throw new AuthError("Missing baseUrl/group");
  return group;
}
