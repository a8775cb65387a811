type Id = number | string;

const statuses = new Map<Id, string | null>();
const subscribers = new Set<() => void>();
let live: ReadonlySet<Id> = new Set();

/** Which conferences are on right now, as far as the lists that this window has loaded tell. */
export const liveConferences = {
  ingest(rows: { id: Id; status?: string | null }[]) {
    for (const { id, status } of rows) statuses.set(id, status ?? null);
    const ids = new Set([...statuses.keys()].filter((id) => statuses.get(id) === "live"));
    if (ids.symmetricDifference(live).size > 0) publish(ids);
  },

  /** For a window that goes to another group: its conferences have the same numbers. */
  clear() {
    statuses.clear();
    if (live.size > 0) publish(new Set());
  },

  subscribe(notify: () => void) {
    subscribers.add(notify);
    return () => {
      subscribers.delete(notify);
    };
  },

  /** The same set until another conference begins or ends. */
  liveIds: () => live,
};

function publish(ids: ReadonlySet<Id>) {
  live = ids;
  for (const notify of [...subscribers]) notify();
}
