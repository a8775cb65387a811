// What the sync log says besides failures. Later pulls, and the journal in the settings, know a note by its beginning.

/** A pull that put off its deletions. */
export const REAP_DEFERRED = "reap deferred";

/** A pull that had to pass over rows; their number follows. */
export const TOO_LONG = "too long: ";

/** A pull that brought what this version can't keep; the number of such rows follows. */
export const NOT_KEPT = "not kept: ";

/** A push of which the server refused a part; a list of `RefusedRows` follows as JSON. */
export const REJECTED = "Rejected: ";

export type RefusedRows = { names: string[]; reason: string };
