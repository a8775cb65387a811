import { useEffect, useSyncExternalStore } from "react";
import type { UpdateState } from "../../main-domain/updateCommands.ts";
import { createStore } from "../lib/createStore.ts";
import { callDomain, onUpdateEvent } from "../lib/desktopBridge.ts";
import { readPopoutView } from "../tabs/pageFragment.ts";

type Offer = { version: string; build: string | number | null; notes: string | null };
export type Updates = UpdateState & {
  /** Outlives a check that fails: the download looks for it again. */
  offer: Offer | null;
};

/** The other windows are not told how a download fares, so they ask. */
export const HEARS_UPDATES = readPopoutView(location.hash) === null;
const ASK_EVERY_MS = 1000;

/** One for all screens of the window, so that none offers what another knows to be gone. */
const known = createStore<Updates | null>(null);
let newest = 0;
let isReading = false;
let nextQuestion: ReturnType<typeof setTimeout> | undefined;

onUpdateEvent(({ kind, payload }) => {
  if (kind === "download-progress") {
    known.change((old) => old && { ...old, downloading: true, progress: payload });
  } else if (kind !== "verifying") {
    reloadUpdates();
  }
});

/** What the application knows of updates, from the offer to the installation; null until the first answer. */
export function useUpdates() {
  useEffect(() => {
    // What opens together is served by one reading.
    if (!isReading) reloadUpdates();
  }, []);
  return useSyncExternalStore(known.subscribe, known.get);
}

/** Reads it anew for all screens. When that fails, they go on with what they know. */
export async function reloadUpdates() {
  const turn = ++newest;
  isReading = true;
  const updates = await callDomain("updates.getState").catch(() => null);
  if (turn !== newest) return updates;
  isReading = false;
  if (updates) {
    known.change((old) => {
      // The build that runs finds the one that has been installed newer than itself.
      if (updates.isReplaced) return { ...updates, offer: null };
      const offerBefore = updates.lastCheckError ? old?.offer : null;
      return { ...updates, offer: offerOf(updates) ?? offerBefore ?? null };
    });
  }
  clearTimeout(nextQuestion);
  if (known.get()?.downloading && !HEARS_UPDATES) nextQuestion = setTimeout(reloadUpdates, ASK_EVERY_MS);
  return updates;
}

/** Fetches what is offered, and answers what is known then. Fails with a sentence for the user. */
export async function downloadUpdate() {
  const fetching = callDomain("updates.download");
  // It is known as running from here on, also to those who have to ask.
  reloadUpdates();
  await fetching;
  return reloadUpdates();
}

function offerOf({ decision, manifest }: UpdateState): Offer | null {
  if (decision?.status !== "available" || !manifest) return null;
  const { version, build_number: build = null, notes = null } = manifest;
  return { version, build, notes };
}
