import { createStore } from "../lib/createStore.ts";

type Id = number | string;

const statuses = new Map<Id, string | null>();
const live = createStore<ReadonlySet<Id>>(new Set());

/** Which conferences are on right now, as far as the lists that this window has loaded tell. */
export const LiveConferenceRegistry = {
  ingest(rows: { id: Id; status?: string | null }[]) {
    for (const { id, status } of rows) statuses.set(id, status ?? null);
    const ids = new Set([...statuses.keys()].filter((id) => statuses.get(id) === "live"));
    live.change((old) => (ids.symmetricDifference(old).size > 0 ? ids : old));
  },

  /** For a window that goes to another group: its conferences have the same numbers. */
  clear() {
    statuses.clear();
    live.change((old) => (old.size > 0 ? new Set() : old));
  },

  subscribe: live.subscribe,
  /** The same set until another conference begins or ends. */
  liveIds: live.get,
};
