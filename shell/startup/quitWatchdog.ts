import { Worker } from "node:worker_threads";
import type { DesktopShell } from "../desktop/DesktopShell.ts";

/** Ends the process from outside its main thread, which may be stuck. */
type HardKill = { killAfter(ms: number): void; cancel(): void };

type Options = {
  app: Pick<DesktopShell, "on" | "exit">;
  log: (text: string) => void;
  /** From the start of a quit until all windows are gone. */
  timeoutMs?: number;
  /** From there until the process has ended. */
  exitTimeoutMs?: number;
  createHardKill?: () => HardKill;
};

const FORCED_EXIT_MS = 2000;

/** Gives a quit that has begun a limited time; whatever hangs is then ended by force. */
export function installQuitWatchdog({
  app,
  log,
  timeoutMs = 5000,
  exitTimeoutMs = 3000,
  createHardKill = createWorkerHardKill,
}: Options) {
  const hardKill = createHardKill();
  let quitTimer: NodeJS.Timeout | undefined;
  let exitTimer: NodeJS.Timeout | undefined;
  let isForced = false;

  const stopQuitTimer = () => {
    clearTimeout(quitTimer);
    quitTimer = undefined;
  };

  const forceExit = (reason: string) => {
    isForced = true;
    log(`${reason} → app.exit(0)`);
    hardKill.killAfter(FORCED_EXIT_MS);
    app.exit(0);
  };

  app.on("quit-started", () => {
    clearTimeout(exitTimer);
    hardKill.cancel();
    if (quitTimer || isForced) return;
    log(`before-quit: выход начался — watchdog ${timeoutMs}мс`);
    const reason = `graceful quit не завершился за ${timeoutMs}мс`;
    quitTimer = setTimeout(forceExit, timeoutMs, reason).unref();
  });

  // The window asks the user something, and he may take his time.
  app.on("quit-called-off", () => {
    if (!quitTimer) return;
    stopQuitTimer();
    log("before-quit: выход отменён окном — watchdog снят");
  });

  app.on("quit-ended", () => {
    stopQuitTimer();
    if (isForced) return;
    log(`will-quit: штатный выход прошёл — контрольный выход через ${exitTimeoutMs}мс`);
    // Also for a main thread that no longer runs its own timers.
    hardKill.killAfter(exitTimeoutMs + FORCED_EXIT_MS);
    const reason = `процесс жив через ${exitTimeoutMs}мс после will-quit`;
    clearTimeout(exitTimer);
    exitTimer = setTimeout(forceExit, exitTimeoutMs, reason).unref();
  });
}

/** The thread starts when it is first needed. */
export function createWorkerHardKill(): HardKill {
  let worker: Worker | undefined;
  return {
    killAfter(ms) {
      try {
        worker ??= startThread();
        worker.postMessage({ killAfterMs: ms });
      } catch {
        // The timers of the main thread remain.
      }
    },
    cancel() {
      worker?.postMessage({ cancel: true });
    },
  };
}

function startThread() {
  const thread = new Worker(new URL("./hardKillThread.ts", import.meta.url));
  thread.on("error", () => {});
  thread.unref();
  return thread;
}
