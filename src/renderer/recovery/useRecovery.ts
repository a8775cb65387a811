import { useEffect, useState } from "react";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";

type Check = Answer<"backups.checkRecovery">;

const RELOAD_AFTER_MS = 1000;

/** Asks once whether data or sign-ins went missing on this computer, and restores the last backup. */
export function useRecovery({ isPopout }: { isPopout: boolean }) {
  const [check, setCheck] = useState<Check>({});
  const [recoveryBusy, setRecoveryBusy] = useState(false);

  useEffect(() => {
    // The start goes on without this help.
    if (!isPopout) callDomain("backups.checkRecovery", {}).then(setCheck, () => {});
  }, [isPopout]);

  async function onRestore() {
    const uri = check.recovery?.backup.uri;
    if (!uri) return;
    setRecoveryBusy(true);
    try {
      await callDomain("backups.restore", { uri });
      // Busy until then: everything that the page knows is out of date.
      setTimeout(() => location.reload(), RELOAD_AFTER_MS);
    } catch {
      setRecoveryBusy(false);
    }
  }

  return {
    recovery: check.recovery ?? null,
    secureWarning: check.recovery ? null : (check.secureStoreWarning ?? null),
    recoveryBusy,
    onRestore,
    onSkipRecovery: () => setCheck({}),
    onAckWarning: () => setCheck({}),
  };
}
