import { createQueue } from "../../utils/createQueue.ts";
import { type GroupWork, requireGroupWork } from "../groups/WindowGroupContext.ts";

type Run<Result, Args extends unknown[] = []> = (...args: Args) => Promise<Result>;

/** Whether the same sync has just read the list. */
export type PushOptions = { isListed?: boolean };

type Runs<Pulled, Pushed> = { pull: Run<Pulled>; push: Run<Pushed, [PushOptions?]> };

/**
 * Lets the pulls and pushes of one kind of row take turns within each group: a list must not be read while a new row is
 * on its way to it. Calls that have to wait share one run.
 */
export function groupRuns<Pulled, Pushed>({ pull, push }: Runs<Pulled, Pushed>): Runs<Pulled, Pushed> {
  const groups = new WeakMap<GroupWork, Runs<Pulled, Pushed>>();

  function ofGroup(group: GroupWork) {
    const inTurn = createQueue();
    const runs = { pull: sharedWhileWaiting(inTurn, pull), push: sharedWhileWaiting(inTurn, push) };
    groups.set(group, runs);
    return runs;
  }

  const runs = () => groups.get(requireGroupWork()) ?? ofGroup(requireGroupWork());
  return { pull: async () => runs().pull(), push: async (options) => runs().push(options) };
}

/** Calls that come while the run has to wait for its turn share it. */
export function sharedWhileWaiting<Result, Args extends unknown[]>(
  inTurn: ReturnType<typeof createQueue>,
  run: Run<Result, Args>,
): Run<Result, Args> {
  let waiting: Promise<Result> | null = null;
  return (...args) => {
    waiting ??= inTurn(() => {
      waiting = null;
      return run(...args);
    });
    return waiting;
  };
}
