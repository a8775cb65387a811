import { useEffect, useEffectEvent, useState, useSyncExternalStore } from "react";
import { createUploadFlow, type UploadFlow } from "./createUploadFlow.ts";

/** By group: uploads whose screen has gone before it could tell how they went. The next screen does. */
const unfinished = new Map<string | null, UploadFlow>();

/** The upload that a screen offers. `onUploaded` is called whenever files have arrived or wait to be sent. */
export function useUploadFlow(group: string | null, onUploaded: () => void) {
  const [flow] = useState(() => unfinished.get(group) ?? createUploadFlow(group));
  const state = useSyncExternalStore(flow.subscribe, flow.get);

  useEffect(() => {
    unfinished.delete(group);
    flow.loadDraft();
    return () => {
      if (flow.get().isSending) unfinished.set(group, flow);
      else flow.reset();
    };
  }, [flow, group]);

  const tell = useEffectEvent(onUploaded);
  const { uploads } = state;
  useEffect(() => {
    if (uploads > 0) tell();
  }, [uploads]);

  return { flow, state };
}
