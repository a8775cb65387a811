import { useCallback, useEffect, useState } from "react";
import { callDomain, onPushEvent, setAppBadge } from "../lib/desktopBridge.ts";
import { makeBadgeOverlay } from "../push/makeBadgeOverlay.ts";
import type { Phase } from "./workspace.ts";

/** Unread notifications of all groups, also shown on the application's icon. */
export function useUnreadCount(phase: Phase) {
  const [count, setCount] = useState(0);

  const readCount = useCallback(() => {
    // The old count is better than none.
    callDomain("push.notificationsUnread", {}).then(
      ({ count = 0 }) => setCount(count),
      () => {},
    );
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what is unread may differ once the user is signed in
  useEffect(readCount, [readCount, phase]);

  useEffect(
    () =>
      onPushEvent(({ kind }) => {
        if (kind === "recorded") readCount();
      }),
    [readCount],
  );

  useEffect(() => {
    // Some desktops have no place for it.
    setAppBadge(count, makeBadgeOverlay(count)).catch(() => {});
  }, [count]);

  return { count, readCount };
}
