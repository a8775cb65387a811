import { useEffect, useState } from "react";
import type { Damage } from "../../domain/services/backup/DamageNews.ts";
import { type Answer, callDomain, onChatEvent } from "../lib/desktopBridge.ts";

type Check = Answer<"backups.checkRecovery">;

const RELOAD_AFTER_MS = 1000;

/** Asks whether data or sign-ins went missing on this computer or were damaged, and restores the last backup. */
export function useRecovery({ isPopout }: { isPopout: boolean }) {
  const [check, setCheck] = useState<Check>({});
  const [damages, setDamages] = useState<Damage[]>([]);
  const [recoveryBusy, setRecoveryBusy] = useState(false);

  useEffect(() => {
    if (isPopout) return;
    const ask = async () => {
      const answer = await callDomain("backups.checkRecovery", {});
      // Damage is told of once; the next answer is silent about it.
      setDamages((unread) => withoutRepeats([...unread, ...(answer.damages ?? [])]));
      return answer;
    };
    // The start goes on without this help.
    ask().then(setCheck, () => {});
    return onChatEvent(({ kind }) => {
      if (kind === "data-damaged") ask().catch(() => {});
    });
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
    damage: damages[0] ?? null,
    recoveryBusy,
    onRestore,
    onSkipRecovery: () => setCheck({}),
    onAckWarning: () => setCheck({}),
    onAckDamage: () => setDamages(([, ...unread]) => unread),
  };
}

/** Each backup finds the same damage anew, and the user may be away for days. */
function withoutRepeats(damages: Damage[]) {
  return [...new Map(damages.map((damage) => [JSON.stringify(damage), damage])).values()];
}
