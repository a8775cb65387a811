import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";

const readUser = () => callDomain("group.activeUser");

/** Whether the user administers the group of the window; false until that is known. */
export function useIsAdmin() {
  return useLiveData(readUser, "groups-changed").data?.isAdmin ?? false;
}
