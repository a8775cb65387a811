import { useEffect, useEffectEvent, useState, useSyncExternalStore } from "react";
import { onChatEvent } from "../lib/desktopBridge.ts";
import { createUploadFlow, type UploadFlow } from "./createUploadFlow.ts";

/**
 * By group: what was under way when its screen went, as after a switch to another group. The next screen goes on with it,
 * so that no title that was written gets lost, and no word about a file that was refused.
 */
const unfinished = new Map<string | null, UploadFlow>();

/** The upload that a screen offers. `onUploaded` is called whenever files have arrived or wait to be sent. */
export function useUploadFlow(group: string | null, onUploaded: () => void) {
  const [flow, setFlow] = useState(() => createUploadFlow(group));
  const state = useSyncExternalStore(flow.subscribe, flow.get);

  useEffect(() => {
    // Not before: a screen that is loaded anew is drawn while the old one is still there.
    const left = unfinished.get(group);
    // Several tabs come back at once, and nobody knows which of them is looked at: all take it before it is forgotten.
    if (left && left !== flow) return setFlow(left);
    unfinished.delete(group);
    flow.loadDraft();
    return () => {
      const { step, isSending } = flow.get();
      if (step !== "none" || isSending) unfinished.set(group, flow);
    };
  }, [flow, group]);

  useEffect(
    () =>
      onChatEvent(({ kind }) => {
        // Before it was reloaded, this window may have sent the pages of the draft.
        if (kind === "docs-updated" && flow.get().draft) flow.loadDraft();
      }),
    [flow],
  );

  const tell = useEffectEvent(onUploaded);
  const { uploads } = state;
  useEffect(() => {
    if (uploads > 0) tell();
  }, [uploads]);

  return { flow, state };
}
