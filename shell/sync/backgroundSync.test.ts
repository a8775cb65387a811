/*
 * Runs the background sync under a fake clock, with a fake dispatcher that answers its commands.
 * The function start builds the windows and their groups and returns the maps and sets through
 * which a test makes servers vanish, sign-ins pause or work stay unsent while time goes on. Each
 * cycle and each profile request is noted as group and minute, so the expectations read like
 * timetables.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { setDiagLogFolder } from "../../src/domain/services/diagFileLog.ts";
import { currentWindowGroup, withWindowGroup } from "../../src/domain/services/groups/WindowGroupContext.ts";
import { AuthError, NetworkError } from "../../src/domain/utils/serviceErrors.ts";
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

/**
 * Two windows of one group and one of another; `synced` gets the group of every cycle, with its minute, and `asked` that of
 * every look at the own profile.
 */
function start({ intervalSec }: { intervalSec: number | Error }) {
  const folder = temporaryFolder();
  setDiagLogFolder(folder);
  const shell = new FakeShell({ folder });
  const windows = new WindowRegistry();
  // Sales stands in both maps, yet a round is expected to sync it once.
  windows.windowGroups.set(2, "sales");
  windows.windowActiveGroups.set(1, "logistika").set(2, "sales");
  const startedAt = Date.now();
  const synced: string[] = [];
  const asked: string[] = [];
  // `sync.intervalGet` answers with this very object, so a test changes the interval by writing to
  // it.
  const settings = { intervalSec };
  /** The groups whose servers are away, and how many seconds it takes to notice. */
  const away = new Map<string, number>();
  // The groups that report unsent work; a cycle doesn't take them out, so they go on reporting it.
  const unsent = new Set<string>();
  /** The groups whose sessions have ended, while their servers take no sign-ins. */
  const paused = new Set<string>();

  async function answer(command: string, payload?: unknown) {
    if (command === "sync.intervalGet") {
      if (settings.intervalSec instanceof Error) throw settings.intervalSec;
      return settings;
    }
    if (command === "listGroups")
      return ["sales", "logistika", "archive"].map((short_name) => ({ short_name }));
    if (command === "hasUnsentWork") return unsent.has(String(payload));
    // The group comes from the surrounding context, not from the payload; a call outside of one
    // would be noted with an empty name.
    const group = currentWindowGroup() ?? "";
    // Minutes to one decimal: 90,400 ms / 6000 is 15.07, rounded to 15 and noted as 1.5. The 400
    // ms after a focus are thus noted as 0.
    const note = `${group} ${Math.round((Date.now() - startedAt) / (MINUTE_MS / 10)) / 10}`;
    const seconds = away.get(group);
    if (command === "profile.get") {
      asked.push(note);
      if (paused.has(group)) throw new AuthError("Слишком много попыток входа подряд (429).");
      if (seconds === undefined) return {};
      await new Promise((resolve) => setTimeout(resolve, seconds * 1000));
      throw new NetworkError("gone");
    }
    // Noted before the outcome is decided, so failed cycles count too; sales fails each time.
    synced.push(note);
    if (group === "sales") throw new Error("No database");
    if (paused.has(group)) return { ok: false, error: "Слишком много попыток входа подряд (429)." };
    return { ok: true, ran: [], error: null, ...(seconds !== undefined && { isLost: true }) };
  }
  startBackgroundSync(shell, windows, answer as typeof dispatch);
  const window = shell.createWindow({ width: 800, height: 600, minSize: { width: 1, height: 1 }, title: "" });
  // Cuts the first word off each line, so that the rest can be compared literally.
  const log = () => readFileSync(join(folder, "korvan-main.log"), "utf8").replace(/^\S+ /gm, "");
  return { shell, windows, window, synced, asked, settings, away, unsent, paused, log };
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
  // The last round was at minute 6. At minute 36 the half hour has only just run out and there are
  // still four notes; the next round falls within the minute that follows.
  expect(synced).toHaveLength(4);
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  expect(synced).toHaveLength(6);
});

// Zero stops the rounds at an interval, while a setting that can't be read leads to one every ten
// minutes.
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
    // Pins the delay to the millisecond: the count taken at 399 ms must not yet hold the round
    // that 400 ms brings.
    await vi.advanceTimersByTimeAsync(399);
    const before = synced.length;
    await vi.advanceTimersByTimeAsync(1);
    return before;
  };
  // The press that leads there hits first what stands there.
  expect(await comeBack()).toBe(0);
  // This return comes too soon after the last round and adds nothing, so the count stays at two.
  await comeBack();
  expect(synced).toHaveLength(2);
  // The last round now lies an hour in the future, which must not pass for a recent one.
  vi.setSystemTime(Date.now() - 60 * MINUTE_MS);
  await comeBack();
  expect(synced).toHaveLength(4);

  windows.forget(1);
  windows.forget(2);
  await comeBack();
  await comeBack();
  // Two parts mean that the line was logged once, although the user came back twice.
  expect(log().split("[bg-sync] no live groups (pinned=0, active=0)\n")).toHaveLength(2);
});

test("a group is looked for and its server asked each minute until both are there, and after a sleep", async () => {
  const { shell, windows, window, synced, asked, away } = start({ intervalSec: 0 });
  windows.windowGroups.clear();
  windows.windowActiveGroups.clear();
  window.focus();
  await vi.advanceTimersByTimeAsync(1.5 * MINUTE_MS);
  windows.windowActiveGroups.set(1, "logistika");
  away.set("logistika", 0);
  await vi.advanceTimersByTimeAsync(3 * MINUTE_MS);
  away.clear();
  await vi.advanceTimersByTimeAsync(10 * MINUTE_MS);
  // The group appears at minute 1.5 and is tried at 2, where its server is lost. It is asked again
  // at 3 and 4, answers at 5 and is synced then; after that the questions end.
  expect(asked).toEqual(["logistika 2", "logistika 3", "logistika 4", "logistika 5"]);
  expect(synced).toEqual(["logistika 2", "logistika 5"]);

  shell.emit("woken", undefined);
  shell.emit("woken", undefined);
  await vi.advanceTimersByTimeAsync(10 * MINUTE_MS);
  // Two wakings at minute 14.5 give one cycle at once and one a minute later, not two at once.
  expect(synced.slice(2)).toEqual(["logistika 14.5", "logistika 15.5"]);
});

test("a group whose server is away is synced once that answers, though the others do and no window shows it", async () => {
  const { shell, window, synced, asked, away } = start({ intervalSec: 0 });
  window.focus();
  await vi.advanceTimersByTimeAsync(400);
  // Archive belongs to no window and fails at once; logistika needs ten seconds to fail, which
  // makes its questions rarer.
  away.set("archive", 0).set("logistika", 10);
  // Something was written in both and could not be sent.
  for (const group of away.keys()) withWindowGroup(group, syncSoon);
  await vi.advanceTimersByTimeAsync(5 * MINUTE_MS);
  expect(asked.filter((note) => note.startsWith("archive"))).toHaveLength(4);
  // It hangs, and is asked more rarely.
  expect(asked.filter((note) => note.startsWith("logistika"))).toHaveLength(3);

  away.clear();
  shell.emit("woken", undefined);
  await vi.advanceTimersByTimeAsync(20 * MINUTE_MS);
  // Neither lost group got a cycle while its server was away. Waking at minute 5 brings the groups
  // of the windows and archive, and the next twenty minutes add nothing.
  expect(synced).toEqual(["sales 0", "logistika 0", "sales 5", "logistika 5", "archive 5"]);
});

test("a minute after the start every group is synced that still has something to send, once", async () => {
  const { window, synced, unsent } = start({ intervalSec: 0 });
  unsent.add("logistika").add("archive");
  window.focus();
  await vi.advanceTimersByTimeAsync(20 * MINUTE_MS);
  // Logistika was already synced on the focus, so minute 1 leaves only archive, which no window
  // shows. Both still report unsent work afterwards, and yet no further cycle follows.
  expect(synced).toEqual(["sales 0", "logistika 0", "archive 1"]);
});

test("a group that can't sign in, since too many have, is synced as soon as it can", async () => {
  const { window, synced, paused } = start({ intervalSec: 0 });
  paused.add("logistika");
  window.focus();
  await vi.advanceTimersByTimeAsync(2.5 * MINUTE_MS);
  paused.clear();
  await vi.advanceTimersByTimeAsync(20 * MINUTE_MS);
  // The cycle at 0 is refused. The pause ends at minute 2.5, and the next try at 3 succeeds
  // without another focus.
  expect(synced).toEqual(["sales 0", "logistika 0", "logistika 3"]);
});
