import { comesLater } from "./comesLater.ts";

export type SyncSnapshot = {
  intervalSec: number;
  lastSyncAt: string | null;
  lastSyncStatus: "ok" | "partial" | "error" | null;
  lastError: string | null;
  log: {
    id: number;
    entity: string;
    direction: string;
    count: number | null;
    status: string;
    error: string | null;
    created_at: string;
  }[];
};

export type SyncCycleResult = {
  ok?: boolean;
  ran?: string[];
  error?: string | null;
  skipped?: "busy" | "no-credentials" | "offline";
};

export const SYNC_COMMANDS = {
  "sync.runAllQuiet": comesLater<unknown, SyncCycleResult>(),
  "sync.settingsGet": comesLater<unknown, SyncSnapshot>(),
  "sync.now": comesLater<unknown, SyncSnapshot & { result: SyncCycleResult }>(),
};

/** One interval holds for all groups. */
export const SYNC_INTERVAL_COMMANDS = {
  "sync.intervalGet": comesLater<unknown, { intervalSec: number }>(),
  "sync.intervalSet": comesLater<{ intervalSec: number }, { intervalSec: number }>(),
};
