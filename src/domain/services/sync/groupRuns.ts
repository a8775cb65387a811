import { createQueue } from "../../utils/createQueue.ts";
import { requireWindowGroup } from "../groups/WindowGroupContext.ts";

type Run<Result> = () => Promise<Result>;

/**
 * Lets the pulls and pushes of one kind of row take turns within each group: a list must not be read while a new row is
 * on its way to it. Calls that have to wait share one run.
 */
export function groupRuns<Pulled, Pushed>({ pull, push }: { pull: Run<Pulled>; push: Run<Pushed> }) {
  const groups = new Map<string, { pull: Run<Pulled>; push: Run<Pushed> }>();

  function ofGroup(group: string) {
    const inTurn = createQueue();
    const runs = { pull: sharedWhileWaiting(inTurn, pull), push: sharedWhileWaiting(inTurn, push) };
    groups.set(group, runs);
    return runs;
  }

  const runs = () => groups.get(requireWindowGroup()) ?? ofGroup(requireWindowGroup());
  return { pull: async () => runs().pull(), push: async () => runs().push() };
}

function sharedWhileWaiting<Result>(inTurn: ReturnType<typeof createQueue>, run: Run<Result>): Run<Result> {
  let waiting: Promise<Result> | null = null;
  return () => {
    waiting ??= inTurn(() => {
      waiting = null;
      return run();
    });
    return waiting;
  };
}
