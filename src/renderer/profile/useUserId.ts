import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";

const readUserId = () => callDomain("chat.currentUserId");

/**
 * Who the user is on the server of the group. Null as long as nobody can tell: that may take until a list has come from
 * there, which `refreshed` tells.
 */
export function useUserId(refreshed: "dialogs-updated" | "conferences-updated") {
  return useLiveData(readUserId, refreshed).data ?? null;
}
