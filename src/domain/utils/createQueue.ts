/** Runs tasks one at a time, in the order in which they came; a failed task does not hold up the next. */
export function createQueue() {
  let last: Promise<unknown> = Promise.resolve();
  return function inTurn<Result>(task: () => Promise<Result>): Promise<Result> {
    const run = last.then(task, task);
    last = run.catch(() => {});
    return run;
  };
}

/** A queue for each key: what has another key waits for nobody. */
export function createQueues() {
  const queues = new Map<string, ReturnType<typeof createQueue>>();
  return function inTurn<Result>(key: string, task: () => Promise<Result>): Promise<Result> {
    const queue = queues.get(key) ?? createQueue();
    queues.set(key, queue);
    return queue(task);
  };
}
