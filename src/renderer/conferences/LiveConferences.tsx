import { useEffect } from "react";
import { useEvery } from "../kit/hooks/useEvery.ts";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { isLiveOrDue } from "./conferenceTabs.ts";
import { LiveConferenceRegistry } from "./LiveConferenceRegistry.ts";

const REFRESH_MS = 30_000;

const readConferences = () => callDomain("conf.list", {});

/** Follows how meetings begin and end, for the tabs in the background, too: their screens wait until somebody looks. */
export function LiveConferences() {
  const { data: conferences } = useLiveData(readConferences, "conferences-updated");
  useEffect(() => {
    if (conferences) LiveConferenceRegistry.ingest(conferences);
  }, [conferences]);
  // The next group has its own under the same numbers.
  useEffect(() => () => LiveConferenceRegistry.ingest([]), []);

  useEvery(REFRESH_MS, () => {
    // What comes of it is told by its event.
    if (conferences?.some(isLiveOrDue)) callDomain("conf.list", { refresh: true }).catch(() => {});
  });
  return null;
}
