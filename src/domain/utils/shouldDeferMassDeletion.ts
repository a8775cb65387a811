const MASS_REAP_MIN_ROWS = 5;
const MASS_REAP_SHARE = 0.5;

type Counts = {
  /** How many rows the server has just listed. */
  seenCount: number;
  /** How many rows here it did not list. */
  missingCount: number;
  /** How many it listed the last time that nobody had doubts; null when nobody knows. */
  previousCleanCount?: number | null;
};

/**
 * Whether a list looks too short to be true, so that the rows which it lacks must stay for now. An expired session and
 * a server in trouble answer with few rows or none.
 */
export function shouldDeferMassDeletion({ seenCount, missingCount, previousCleanCount }: Counts) {
  if (!Number.isFinite(seenCount) || !Number.isFinite(missingCount)) return false;
  if (seenCount <= 0) return true;
  if (missingCount < MASS_REAP_MIN_ROWS) return false;
  if (missingCount < MASS_REAP_SHARE * (seenCount + missingCount)) return false;
  return previousCleanCount != null && seenCount < MASS_REAP_SHARE * previousCleanCount;
}
