import { useState } from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { callDomain } from "../lib/desktopBridge.ts";

/** Fetches the file of a document and has the system open it, one at a time. Ids are those of the server. */
export function useFileOpener() {
  const [openingId, setOpeningId] = useState<number | null>(null);
  const [error, setError] = useState<string | null>(null);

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
