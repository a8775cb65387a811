import { createStore } from "../lib/createStore.ts";

type Id = number | string;

const live = createStore<ReadonlySet<Id>>(new Set());

/** Which conferences of the window's group are on right now. */
export const LiveConferenceRegistry = {
  /** Takes all conferences of the group. */
  ingest(conferences: { id: Id; status?: string | null }[]) {
    const ids = new Set(conferences.filter(({ status }) => status === "live").map(({ id }) => id));
    live.change((old) => (ids.symmetricDifference(old).size > 0 ? ids : old));
  },

  subscribe: live.subscribe,
  /** The same set until another conference begins or ends. */
  liveIds: live.get,
};
