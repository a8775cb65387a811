import { useEffect, useRef } from "react";
import { parsePushPayload } from "../../domain/utils/parsePushPayload.ts";
import { onPushEvent } from "../lib/desktopBridge.ts";

/** Notifications about one batch of documents arrive together. */
const BATCH_MS = 3000;

/**
 * Refreshes a list soon after the service has told that documents of the group have changed. `isDue` tells whoever comes to
 * the list before that.
 */
export function usePushedRefresh(group: string | null, refresh: () => void) {
  const isDue = useRef(false);
  useEffect(() => {
    if (!group) return;
    let timer: ReturnType<typeof setTimeout>;
    const unsubscribe = onPushEvent(({ kind, body }) => {
      const payload = kind === "message" ? parsePushPayload(body) : null;
      if (payload?.category !== "documents" || (payload.group && payload.group !== group)) return;
      clearTimeout(timer);
      isDue.current = true;
      timer = setTimeout(() => {
        isDue.current = false;
        refresh();
      }, BATCH_MS);
    });
    return () => {
      clearTimeout(timer);
      isDue.current = false;
      unsubscribe();
    };
  }, [group, refresh]);
  return isDue;
}
