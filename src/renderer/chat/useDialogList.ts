import { useCallback, useEffect, useRef, useState } from "react";
import type { DialogAccess, DialogRow } from "../../domain/utils/chat.ts";
import { useLiveData } from "../kit/useLiveData.ts";
import { type ServerRequest, useServerRefresh } from "../kit/useServerRefresh.ts";
import { callDomain, onChatEvent } from "../lib/desktopBridge.ts";

const HOUR_MS = 3_600_000;
const POLL_MS = 2500;
const ACCESS_KEPT_MS = 3000;

type AccessChange = { dialogId: number; accessLevel: DialogAccess; atMs: number };

/**
 * The dialogs of the group, from this computer; the server's are brought in the background. `isWanted` tells which of them
 * are shown.
 */
export function useDialogList(search: string, isWanted: (dialog: DialogRow) => boolean) {
  const changed = useRef<AccessChange>(null);
  const readDialogs = useCallback(async () => {
    const rows = await callDomain("chat.getDialogs", search ? { search } : {});
    const { dialogId, accessLevel, atMs = 0 } = changed.current ?? {};
    if (!accessLevel || performance.now() - atMs > ACCESS_KEPT_MS) return rows;
    // What the server has sent may be older than the choice.
    return rows.map((row) => (row.id === dialogId ? { ...row, access_level: accessLevel } : row));
  }, [search]);
  const list = useLiveData(readDialogs, "dialogs-updated");
  const server = useServerRefresh(askServer, "dialogs-updated", {
    searchedInVain: list.data?.some(isWanted) === false && search,
  });
  useOccasions(server.refresh);

  const { reload } = list;
  // Its dialog has become the newest.
  useEffect(
    () =>
      onChatEvent(({ kind }) => {
        if (kind === "user-message" || kind === "done" || kind === "stopped") reload();
      }),
    [reload],
  );

  async function changeAccess(dialogId: number, accessLevel: DialogAccess) {
    changed.current = { dialogId, accessLevel, atMs: performance.now() };
    reload();
    try {
      await callDomain("chat.updateAccessLevel", { dialogId, accessLevel });
    } catch (error) {
      changed.current = null;
      await reload();
      throw error;
    }
  }

  return { ...list, server, changeAccess, isSynced: useIsSynced(list.data?.length === 0) };
}

/** The rows are read apart from it. */
const askServer = ({ userRefresh, ifOld }: ServerRequest) =>
  callDomain("chat.startupPull", { userAction: userRefresh, ifOld });

/** The server is asked every hour, and when the connection is back. */
function useOccasions(refresh: () => void) {
  useEffect(() => {
    const timer = setInterval(refresh, HOUR_MS);
    const refreshOnline = () => refresh();
    window.addEventListener("online", refreshOnline);
    return () => {
      clearInterval(timer);
      window.removeEventListener("online", refreshOnline);
    };
  }, [refresh]);
}

/** Whether an empty list means that there are no dialogs, and not only that nobody has brought them yet. */
function useIsSynced(isEmpty: boolean) {
  const [isSynced, setIsSynced] = useState(false);
  useEffect(
    () =>
      onChatEvent(({ kind }) => {
        if (kind === "dialogs-updated") setIsSynced(true);
      }),
    [],
  );
  useEffect(() => {
    if (!isEmpty || isSynced) return;
    const ask = () =>
      callDomain("chat.dialogsSyncedState")
        .then((synced) => synced && setIsSynced(true))
        // It is asked again.
        .catch(() => {});
    ask();
    const timer = setInterval(ask, POLL_MS);
    return () => clearInterval(timer);
  }, [isEmpty, isSynced]);
  return isSynced;
}
