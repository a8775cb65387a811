import { diagFileLog } from "../../src/domain/services/diagFileLog.ts";
import { withWindowGroup } from "../../src/domain/services/groups/WindowGroupContext.ts";
import { errorMessage } from "../../src/domain/utils/errorMessage.ts";
import { RETURN_PRESS_MS } from "../../src/domain/utils/returnPressMs.ts";
import { isUnreached } from "../../src/domain/utils/serviceErrors.ts";
import type { dispatch } from "../../src/main-domain/dispatch.ts";
import { setSyncSoon } from "../../src/main-domain/sinks.ts";
import type { DesktopShell } from "../desktop/DesktopShell.ts";
import type { WindowRegistry } from "../windows/WindowRegistry.ts";

/** Counted from the start of one run to that of the next. */
const RUN_PAUSE_MS = 5 * 60_000;
/** After a try that has reached no server, or found no group. */
const REPEAT_PAUSE_MS = 60_000;
/** A server that hangs is left alone for this many times as long. */
const HANG_FACTOR = 15;
/** How soon an interval that was switched off is looked at again. */
const OFF_PAUSE_SEC = 300;
const UNKNOWN_INTERVAL_SEC = 600;

const bgSyncLog = (text: string) => diagFileLog("bg-sync", text);

/**
 * Keeps the groups that windows show up to date: at the interval of the settings, and when the user comes back to a window.
 * A group that was not reached, or has something to send, is synced soon, whether or not a window shows it. It goes on
 * until the application ends, and doesn't keep it from ending.
 */
export function startBackgroundSync(shell: DesktopShell, windows: WindowRegistry, send: typeof dispatch) {
  let isRunning = false;
  let lastRunAt = 0;
  /** There was no group yet, or something else ran, when it was time for a run. */
  let isRunOwed = false;
  let lastIdleNoteAt = 0;
  let repeatTimer: NodeJS.Timeout | undefined;
  /** The groups that are synced out of turn, and from when on. The clock is the one that nobody can set back. */
  const waiting = new Map<string, number>();
  /** Since the start. */
  const tried = new Set<string>();

  setSyncSoon((group) => {
    waitForTurn(group);
    repeatSoon();
  });
  shell.on("window-focused", () => void setTimeout(backgroundGroupsSync, RETURN_PRESS_MS).unref());
  shell.on("woken", syncNow);
  void bgSyncTimer();
  setTimeout(syncUnsent, REPEAT_PAUSE_MS).unref();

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
    if (isRunning) isRunOwed ||= !isRecent(lastRunAt);
    else await syncGroups(takeRun(), windows.liveGroupsNow().filter(isDue));
  }

  /** The groups that windows show, when it is time for them. */
  function takeRun() {
    const groups = windows.liveGroupsNow();
    if (groups.length === 0) {
      noteIdle();
      isRunOwed = true;
    } else if (isRunOwed || !isRecent(lastRunAt)) {
      isRunOwed = false;
      lastRunAt = Date.now();
      return groups;
    }
    return [];
  }

  /** What was written before the application ended may wait in a group that no window shows. */
  async function syncUnsent() {
    const groups = await send("listGroups").catch(() => []);
    for (const { short_name: group } of groups) {
      const isUnsent = await send("hasUnsentWork", group).catch(() => false);
      if (isUnsent && !tried.has(group)) waitForTurn(group);
    }
    await repeat();
  }

  /** After a sleep: half of what runs may have been lost on the way, and a server that hung may not hang any more. */
  function syncNow() {
    isRunOwed = true;
    for (const group of waiting.keys()) waiting.set(group, 0);
    void repeat();
  }

  /** A server that hangs is left alone all the same. */
  function waitForTurn(group: string) {
    if (!waiting.has(group)) waiting.set(group, 0);
  }

  const isDue = (group: string) => (waiting.get(group) ?? Number.POSITIVE_INFINITY) <= performance.now();

  function repeatSoon() {
    // Whoever writes all the time would put it off for ever.
    repeatTimer ??= setTimeout(repeat, REPEAT_PAUSE_MS).unref();
  }

  async function repeat() {
    clearTimeout(repeatTimer);
    repeatTimer = undefined;
    if (isRunning) return;
    await syncGroups(isRunOwed ? takeRun() : [], [...waiting.keys()].filter(isDue));
  }

  async function syncGroups(run: string[], others: string[]) {
    isRunning = true;
    for (const group of new Set([...run, ...others])) {
      // Whatever is written from now on asks for another time.
      waiting.delete(group);
      tried.add(group);
      const startedAt = performance.now();
      if (await syncGroup(group, { isRepeat: !run.includes(group) })) continue;
      const now = performance.now();
      waiting.set(group, now + Math.min(HANG_FACTOR * (now - startedAt), RUN_PAUSE_MS));
    }
    isRunning = false;
    if (isRunOwed || waiting.size > 0) repeatSoon();
  }

  /** Tells whether that is all for now. What fails here, as for a group that was forgotten, waits for no server. */
  async function syncGroup(group: string, { isRepeat }: { isRepeat: boolean }) {
    // The user may have got other rights.
    const isAway = await withWindowGroup(group, () => send("profile.get")).then(() => false, isUnreached);
    if (isAway && isRepeat) return false;
    try {
      const result = await withWindowGroup(group, () => send("sync.runAllQuiet"));
      bgSyncLog(`group ${group}: ${JSON.stringify(result)}`);
      if ("skipped" in result) return result.skipped !== "busy";
      return result.ok ? !result.isLost : !isAway;
    } catch (error) {
      bgSyncLog(`group ${group}: FAILED ${errorMessage(error)}`);
      return true;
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
