import type { SyncLogRow } from "../domain/repositories/SyncLogRepository.ts";
import { diagFileLog } from "../domain/services/diagFileLog.ts";
import type { SavrionState } from "../domain/services/groups/SavrionCredentials.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { savrionCredentials, syncEngine, syncLog } from "./services.ts";

export const SYNC_COMMANDS = {
  "sync.runAllQuiet": () => syncEngine.runAllQuiet(),
  "sync.settingsGet": syncSettingsGet,
  "sync.now": syncNow,
};

/** One interval holds for all groups. */
export const SYNC_INTERVAL_COMMANDS = {
  "sync.intervalGet": syncIntervalGet,
  "sync.intervalSet": syncIntervalSet,
};

/** In seconds; 0 switches the sync in the background off. */
const SYNC_INTERVAL_CHOICES = [60, 300, 600, 900, 1800, 0];
const DEFAULT_INTERVAL_SEC = 900;

/** The last sync is that of any group, the log that of the group which asks. */
export type SyncSnapshot = Pick<SavrionState, "lastSyncAt" | "lastSyncStatus" | "lastError"> & {
  intervalSec: number;
  log: SyncLogRow[];
};

export async function syncSettingsGet(): Promise<SyncSnapshot> {
  const { lastSyncAt, lastSyncStatus, lastError } = await savrionCredentials.load();
  return {
    ...(await syncIntervalGet()),
    lastSyncAt: lastSyncAt || null,
    lastSyncStatus: lastSyncStatus || null,
    lastError: lastError || null,
    log: await recentLog(),
  };
}

export async function syncNow() {
  diagFileLog("sync", "manual «Синхронизировать сейчас»");
  const result = await syncEngine.runAllQuiet();
  return { ...(await syncSettingsGet()), result };
}

export async function syncIntervalGet() {
  const { syncIntervalSec } = await savrionCredentials.load();
  return { intervalSec: syncIntervalSec ?? DEFAULT_INTERVAL_SEC };
}

export async function syncIntervalSet({ intervalSec: wanted }: { intervalSec: number }) {
  const intervalSec = Number(wanted);
  if (!SYNC_INTERVAL_CHOICES.includes(intervalSec)) throw new Error("Недопустимый интервал синхронизации");
  await savrionCredentials.save({ syncIntervalSec: intervalSec });
  return { intervalSec };
}

/** The settings also open where no group is connected, or its database is damaged. */
async function recentLog() {
  try {
    return await syncLog.getRecent(10);
  } catch (error) {
    console.warn("[main-domain] sync log not read:", errorMessage(error));
    return [];
  }
}
