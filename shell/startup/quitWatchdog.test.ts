/*
 * Checks the deadlines of a quit with a fake shell and fake timers; the log lines and the delays
 * given to the mocked hard kill show which stage was reached. The last test starts a real process
 * instead, because it needs a main thread that is truly stuck.
 */
import { spawnSync } from "node:child_process";
import { fileURLToPath } from "node:url";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { FakeShell, type FakeWindow } from "../desktop/FakeShell.ts";
import { installQuitWatchdog } from "./quitWatchdog.ts";

const START = "before-quit: выход начался — watchdog 5000мс";
const END = "will-quit: штатный выход прошёл — контрольный выход через 3000мс";
const CALLED_OFF = "before-quit: выход отменён окном — watchdog снят";

let shell: FakeShell;
let lines: string[];
const hardKill = { killAfter: vi.fn<(ms: number) => void>(), cancel: vi.fn<() => void>() };

beforeEach(() => {
  vi.useFakeTimers();
  shell = new FakeShell({ folder: "unused" });
  lines = [];
  hardKill.killAfter.mockClear();
});

afterEach(() => {
  vi.useRealTimers();
});

const install = () =>
  installQuitWatchdog({ app: shell, log: (line) => lines.push(line), createHardKill: () => hardKill });

test("a quit that a listener blocks is forced five seconds after its first start", () => {
  shell.on("quit-started", ({ prevent }) => prevent());
  install();
  shell.quit();
  vi.advanceTimersByTime(2000);
  // This quit finds the timer running and starts no new one, so the limit still falls at 2000 +
  // 2999 + 1 = 5000 ms.
  shell.quit();
  vi.advanceTimersByTime(2999);
  expect(shell.exitCode).toBeNull();
  vi.advanceTimersByTime(1);
  expect(shell.exitCode).toBe(0);
  expect(hardKill.killAfter).toHaveBeenLastCalledWith(2000);
  expect(lines).toEqual([START, "graceful quit не завершился за 5000мс → app.exit(0)"]);
});

test("a process that stays after its quit is ended", () => {
  install();
  shell.quit();
  // The 3000 ms of the exit timer plus 2000 ms for the forced exit, so the main thread gets its
  // turn first.
  expect(hardKill.killAfter).toHaveBeenLastCalledWith(5000);
  vi.advanceTimersByTime(3000);
  expect(shell.exitCode).toBe(0);
  expect(lines).toEqual([START, END, "процесс жив через 3000мс после will-quit → app.exit(0)"]);
});

test("a window that asks the user first gets all the time it needs", () => {
  install();
  const window = shell.createWindow({ width: 1, height: 1, title: "" }) as FakeWindow;
  // The refusal calls the quit off and stops its timer, so the later quit logs START again.
  window.refusesToClose = true;
  shell.quit();
  vi.advanceTimersByTime(60_000);
  expect(shell.exitCode).toBeNull();

  window.refusesToClose = false;
  shell.quit();
  expect(lines).toEqual([START, CALLED_OFF, START, END]);
});

test("the hard kill ends a process whose main thread is stuck", () => {
  const module = fileURLToPath(new URL("./quitWatchdog.ts", import.meta.url));
  const script = `
    const { createWorkerHardKill } = require(${JSON.stringify(module)});
    createWorkerHardKill().killAfter(300);
    for (;;);`;
  // If the worker failed, the timeout would end the process with SIGTERM, and the signal would
  // tell the difference.
  const stuck = spawnSync(process.execPath, ["-e", script], {
    timeout: 10_000,
    killSignal: "SIGTERM",
  });
  expect(stuck.signal).toBe("SIGKILL");
});
