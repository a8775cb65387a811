import { useEffect } from "react";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain, onPushEvent, setAppBadge } from "../lib/desktopBridge.ts";
import type { Phase } from "../root/workspace.ts";
import { makeBadgeOverlay } from "./makeBadgeOverlay.ts";

const readUnread = () => callDomain("push.notificationsUnread", {});

/** Unread notifications of all groups, also shown on the application's icon. */
export function useUnreadCount(phase: Phase) {
  const { data, reload } = useLiveData(readUnread, "groups-changed");
  const count = data?.count ?? 0;

  useEffect(() => {
    // What is unread may differ once the user is signed in.
    if (phase !== "loading") reload();
  }, [reload, phase]);

  useEffect(
    () =>
      onPushEvent(({ kind }) => {
        if (kind === "recorded") reload();
      }),
    [reload],
  );

  useEffect(() => {
    // They may have been read in another window.
    const readAgain = () => void reload();
    window.addEventListener("focus", readAgain);
    return () => window.removeEventListener("focus", readAgain);
  }, [reload]);

  useEffect(() => {
    // Some desktops have no place for it.
    setAppBadge(count, makeBadgeOverlay(count)).catch(() => {});
  }, [count]);

  return { count, readCount: reload };
}
