import { useState } from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { useTimedState } from "../kit/hooks/useTimedState.ts";
import { callDomain } from "../lib/desktopBridge.ts";

/** By then an error was read, and the server may be there again. */
const OLD_AFTER_MS = 30_000;

/** Fetches the file of a document and has the system open it, one at a time. Ids are those of the server. */
export function useFileOpener() {
  const [openingId, setOpeningId] = useState<number | null>(null);
  const [error, setError] = useTimedState<string | null>(null, OLD_AFTER_MS);

  /** Answers whether it was opened. */
  async function open(serverId: number) {
    if (openingId !== null) return false;
    setOpeningId(serverId);
    setError(null);
    try {
      await callDomain("docs.downloadFile", { serverId, mode: "open" });
      return true;
    } catch (error) {
      setError(errorMessage(error));
      return false;
    } finally {
      setOpeningId(null);
    }
  }

  return { openingId, error, open };
}
