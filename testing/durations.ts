const RUNS = 15;

/** In milliseconds. */
export async function durationOf(task: () => Promise<unknown>) {
  const startedAt = performance.now();
  await task();
  return performance.now() - startedAt;
}

/** Of several runs, one after the other. */
export async function medianDurationOf(task: () => Promise<unknown>) {
  const durations: number[] = [];
  for (let run = 0; run < RUNS; run++) durations.push(await durationOf(task));
  return median(durations);
}

export const median = (values: number[]) => quantile(values, 0.5);

/** The value that this share of all stays below. */
export const quantile = (values: number[], share: number) =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length * share)] ?? Number.NaN;
