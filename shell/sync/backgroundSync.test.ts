import { readFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { setDiagLogFolder } from "../../src/domain/services/diagFileLog.ts";
import { currentWindowGroup } from "../../src/domain/services/groups/WindowGroupContext.ts";
import type { dispatch } from "../../src/main-domain/dispatch.ts";
import { syncSoon } from "../../src/main-domain/sinks.ts";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { FakeShell } from "../desktop/FakeShell.ts";
import { WindowRegistry } from "../windows/WindowRegistry.ts";
import { startBackgroundSync } from "./backgroundSync.ts";

const MINUTE_MS = 60_000;

beforeEach(() => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
});

/** Two windows of one group and one of another; `synced` gets the group of every cycle, with its minute. */
function start({ intervalSec }: { intervalSec: number | Error }) {
  const folder = temporaryFolder();
  setDiagLogFolder(folder);
  const shell = new FakeShell({ folder });
  const windows = new WindowRegistry();
  windows.windowGroups.set(2, "sales");
  windows.windowActiveGroups.set(1, "logistika").set(2, "sales");
  const startedAt = Date.now();
  const synced: string[] = [];
  const settings = { intervalSec };
  const line = { isLost: false };

  async function answer(command: string) {
    if (command === "sync.intervalGet") {
      if (settings.intervalSec instanceof Error) throw settings.intervalSec;
      return settings;
    }
    synced.push(`${currentWindowGroup()} ${(Date.now() - startedAt) / MINUTE_MS}`);
    if (currentWindowGroup() === "sales") throw new Error("No database");
    return { ok: true, ran: [], error: null, ...(line.isLost && { isLost: true }) };
  }
  startBackgroundSync(shell, windows, answer as typeof dispatch);
  const window = shell.createWindow({ width: 800, height: 600, minSize: { width: 1, height: 1 }, title: "" });
  const log = () => readFileSync(join(folder, "korvan-main.log"), "utf8").replace(/^\S+ /gm, "");
  return { shell, windows, window, synced, settings, line, log };
}

test("every group of a window is synced at the interval, at most every five minutes", async () => {
  const { synced, settings, log } = start({ intervalSec: 60 });
  await vi.advanceTimersByTimeAsync(6 * MINUTE_MS);
  expect(synced).toEqual(["sales 1", "logistika 1", "sales 6", "logistika 6"]);
  expect(log()).toMatch(
    /^\[bg-sync\] group sales: FAILED No database\n\[bg-sync\] group logistika: {"ok":true,"ran":\[\],"error":null}\n/,
  );

  settings.intervalSec = 1800;
  await vi.advanceTimersByTimeAsync(30 * MINUTE_MS);
  expect(synced).toHaveLength(4);
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  expect(synced).toHaveLength(6);
});

test.each([
  { interval: "switched off", intervalSec: 0, minutes: [] },
  { interval: "unknown", intervalSec: new Error("No disk"), minutes: [10, 20] },
])("an interval that is $interval syncs after $minutes minutes", async ({ intervalSec, minutes }) => {
  const { synced } = start({ intervalSec });
  await vi.advanceTimersByTimeAsync(25 * MINUTE_MS);
  expect(synced).toEqual(minutes.flatMap((minute) => [`sales ${minute}`, `logistika ${minute}`]));
});

test("coming back to a window syncs, also after the clock was set back, and tells when there is nothing to do", async () => {
  const { windows, window, synced, log } = start({ intervalSec: 0 });
  const comeBack = async () => {
    window.focus();
    await vi.advanceTimersByTimeAsync(1);
  };
  await comeBack();
  await comeBack();
  expect(synced).toHaveLength(2);
  vi.setSystemTime(Date.now() - 60 * MINUTE_MS);
  await comeBack();
  expect(synced).toHaveLength(4);

  windows.forget(1);
  windows.forget(2);
  await comeBack();
  await comeBack();
  expect(log().split("[bg-sync] no live groups (pinned=0, active=0)\n")).toHaveLength(2);
});

test("a run that has found no server or no group is repeated each minute until one has", async () => {
  const { shell, windows, window, synced, line } = start({ intervalSec: 0 });
  windows.windowGroups.clear();
  windows.windowActiveGroups.clear();
  window.focus();
  await vi.advanceTimersByTimeAsync(1.5 * MINUTE_MS);
  windows.windowActiveGroups.set(1, "logistika");
  line.isLost = true;
  await vi.advanceTimersByTimeAsync(2 * MINUTE_MS);
  line.isLost = false;
  await vi.advanceTimersByTimeAsync(10 * MINUTE_MS);
  expect(synced).toEqual(["logistika 2", "logistika 3", "logistika 4"]);

  // A change could not be sent.
  syncSoon();
  await vi.advanceTimersByTimeAsync(10 * MINUTE_MS);
  expect(synced.slice(3)).toEqual(["logistika 14.5"]);
  shell.emit("woken", undefined);
  shell.emit("woken", undefined);
  await vi.advanceTimersByTimeAsync(10 * MINUTE_MS);
  expect(synced.slice(4)).toEqual(["logistika 23.5", "logistika 24.5"]);
});
