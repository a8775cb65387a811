import { diagFileLog } from "../../src/domain/services/diagFileLog.ts";
import { withWindowGroup } from "../../src/domain/services/groups/WindowGroupContext.ts";
import { errorMessage } from "../../src/domain/utils/errorMessage.ts";
import type { dispatch } from "../../src/main-domain/dispatch.ts";
import { setSyncSoon } from "../../src/main-domain/sinks.ts";
import type { DesktopShell } from "../desktop/DesktopShell.ts";
import type { WindowRegistry } from "../windows/WindowRegistry.ts";

/** Counted from the start of one run to that of the next. */
const RUN_PAUSE_MS = 5 * 60_000;
/** After a run that has reached no server, or found no group. */
const REPEAT_PAUSE_MS = 60_000;
/** How soon an interval that was switched off is looked at again. */
const OFF_PAUSE_SEC = 300;
const UNKNOWN_INTERVAL_SEC = 600;

const bgSyncLog = (text: string) => diagFileLog("bg-sync", text);

/**
 * Keeps the groups that windows show up to date: at the interval of the settings, when the user comes back to a window,
 * and soon after a connection was missing. It goes on until the application ends, and doesn't keep it from ending.
 */
export function startBackgroundSync(shell: DesktopShell, windows: WindowRegistry, send: typeof dispatch) {
  let isRunning = false;
  let lastRunAt = 0;
  let lastIdleNoteAt = 0;
  let repeatTimer: NodeJS.Timeout | undefined;

  setSyncSoon(repeatSoon);
  shell.on("window-focused", () => void backgroundGroupsSync());
  shell.on("woken", syncNow);
  void bgSyncTimer();

  async function bgSyncTimer() {
    const intervalSec = await readIntervalSec();
    const isOn = intervalSec > 0;
    const timer = setTimeout(
      async () => {
        if (isOn) await backgroundGroupsSync();
        void bgSyncTimer();
      },
      (isOn ? intervalSec : OFF_PAUSE_SEC) * 1000,
    );
    timer.unref();
  }

  async function readIntervalSec() {
    try {
      return (await send("sync.intervalGet")).intervalSec;
    } catch {
      return UNKNOWN_INTERVAL_SEC;
    }
  }

  async function backgroundGroupsSync() {
    if (isRunning) return;
    const groups = windows.liveGroupsNow();
    if (groups.length === 0) {
      noteIdle();
      return repeatSoon();
    }
    if (isRecent(lastRunAt)) return;
    clearTimeout(repeatTimer);
    repeatTimer = undefined;
    isRunning = true;
    lastRunAt = Date.now();
    let hasReached = false;
    for (const group of groups) hasReached = (await syncGroup(group)) || hasReached;
    isRunning = false;
    if (!hasReached) repeatSoon();
  }

  function syncNow() {
    // Half of it may have been lost on the way.
    if (isRunning) return repeatSoon();
    lastRunAt = 0;
    void backgroundGroupsSync();
  }

  /** What was written without a connection should not wait for the interval. */
  function repeatSoon() {
    lastRunAt = 0;
    // Whoever writes all the time would put it off for ever.
    repeatTimer ??= setTimeout(repeat, REPEAT_PAUSE_MS).unref();
  }

  function repeat() {
    repeatTimer = undefined;
    syncNow();
  }

  /** Tells whether the server was reached. */
  async function syncGroup(group: string) {
    try {
      const result = await withWindowGroup(group, () => send("sync.runAllQuiet"));
      bgSyncLog(`group ${group}: ${JSON.stringify(result)}`);
      return "ok" in result && !("isLost" in result);
    } catch (error) {
      bgSyncLog(`group ${group}: FAILED ${errorMessage(error)}`);
      return false;
    }
  }

  function noteIdle() {
    if (isRecent(lastIdleNoteAt)) return;
    lastIdleNoteAt = Date.now();
    const { windowGroups, windowActiveGroups } = windows;
    bgSyncLog(`no live groups (pinned=${windowGroups.size}, active=${windowActiveGroups.size})`);
  }
}

/** A time that lies ahead comes from a clock that was set back, and is none to wait for. */
function isRecent(time: number) {
  const ago = Date.now() - time;
  return ago >= 0 && ago < RUN_PAUSE_MS;
}
