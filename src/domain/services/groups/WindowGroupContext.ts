import { AsyncLocalStorage } from "node:async_hooks";
import { AuthError } from "../../utils/serviceErrors.ts";

/** What runs for a group, as long as that belongs to the same user. */
export type GroupWork = { readonly group: string; isOver: boolean };

const currentWork = new AsyncLocalStorage<GroupWork | null>();
const works = new Map<string, GroupWork>();
const endings = new Set<(group: string) => void>();

/** Runs the operation, and everything that it starts, for one group. An empty group hides the one around it. */
export function withWindowGroup<Result>(group: string | null | undefined, operation: () => Result): Result {
  return currentWork.run(group ? findWork(group) : null, operation);
}

function findWork(group: string) {
  const work = works.get(group) ?? { group, isOver: false };
  works.set(group, work);
  return work;
}

/**
 * For a group that is forgotten or gets another user: whatever still runs there is over, and reaches neither the data
 * nor the sign-in that come next under this name.
 */
export function endGroupWork(group: string) {
  findWork(group).isOver = true;
  works.delete(group);
  for (const end of endings) end(group);
}

/** For what goes on outside of the calls. */
export function onGroupWorkEnd(end: (group: string) => void) {
  endings.add(end);
}

/** What the running call is part of, if any. It may be over. */
export const currentGroupWork = (): GroupWork | null => currentWork.getStore() ?? null;

/** Lets what is done later still belong to what runs now, even when that is over by then. */
export function keepGroupWork() {
  const work = currentGroupWork();
  return <Result>(operation: () => Result) => currentWork.run(work, operation);
}

/** Whether the running call belongs to a user who has left the group. */
export function isGroupWorkOver() {
  return currentWork.getStore()?.isOver === true;
}

/** The short name of the group that the running call belongs to, if any. */
export function currentWindowGroup(): string | null {
  return currentWork.getStore()?.group ?? null;
}

/** The same for work that needs a group: the active one could change under it, so it never steps in. */
export function requireWindowGroup(): string {
  return requireGroupWork().group;
}

export function requireGroupWork(): GroupWork {
  const work = currentWork.getStore();
  if (!work || work.isOver) throw new AuthError("Missing baseUrl/group");
  return work;
}
