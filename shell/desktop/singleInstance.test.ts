/*
 * Two locks on one folder play the running application and a refused start, all within one
 * process: each opens its own database connection, so the second finds the first one's exclusive
 * transaction. What differs between the cases is the session, set through environment variables or
 * by rewriting the note that the holder leaves beside its lock.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { hostname } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { expect, onTestFinished, test, vi } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { createSingleInstanceLock } from "./singleInstance.ts";

const inSession = (DISPLAY?: string, WAYLAND_DISPLAY?: string) => {
  vi.stubEnv("DISPLAY", DISPLAY);
  vi.stubEnv("WAYLAND_DISPLAY", WAYLAND_DISPLAY);
};

// One matching display is enough: the second case has no DISPLAY but shares wayland-0. The screen
// number does not count, so :0.0 is :0, while :10.0 is another display.
test.each([
  { first: [":0"], second: [":0.0"], isOther: false },
  { first: [":0", "wayland-0"], second: [undefined, "wayland-0"], isOther: false },
  { first: [":0", "wayland-0"], second: [":1", "wayland-1"], isOther: true },
  { first: [":0"], second: [":10.0"], isOther: true },
])("a start on $second while $first has the application", ({ first, second, isOther }) => {
  const folder = temporaryFolder();
  inSession(...first);
  const holder = createSingleInstanceLock(folder);
  onTestFinished(() => holder.release());
  expect(holder.request()).toBe(true);

  inSession(...second);
  const refused = createSingleInstanceLock(folder);
  expect(refused.request()).toBe(false);
  expect(refused.otherHolder()).toBe(isOther ? hostname() : null);
  // The refused start left its letter only if it found its own session, and listen reads waiting
  // letters before it returns, so the count needs no waiting.
  const onSecondStart = vi.fn();
  holder.listen(onSecondStart);
  expect(onSecondStart).toHaveBeenCalledTimes(isOther ? 0 : 1);
});

test.each([
  { change: { computer: "renamed" }, other: null },
  { change: { system: "of office-12", computer: "office-12" }, other: "office-12" },
])("a start while the application runs on a computer with $change", ({ change, other }) => {
  const folder = temporaryFolder();
  const holder = createSingleInstanceLock(folder);
  onTestFinished(() => holder.release());
  holder.request();
  const noted = join(folder, "instance/session");
  // The other fields stay as noted. A new computer name alone keeps the session the same; a
  // different system makes it another.
  writeFileSync(noted, JSON.stringify({ ...JSON.parse(readFileSync(noted, "utf8")), ...change }));

  const refused = createSingleInstanceLock(folder);
  expect(refused.request()).toBe(false);
  expect(refused.otherHolder()).toBe(other);
});

test("an earlier version, which tells nothing of its session, isn't taken for the one that ran before", () => {
  const folder = temporaryFolder();
  inSession(":0");
  const former = createSingleInstanceLock(folder);
  former.request();
  former.release();

  // Takes the lock without noting a session. Had release left the note of :0 behind, this start on
  // :1 would get a computer name instead of null.
  const earlier = new DatabaseSync(join(folder, "instance/lock"));
  onTestFinished(() => earlier.close());
  earlier.exec("BEGIN EXCLUSIVE");
  inSession(":1");
  const refused = createSingleInstanceLock(folder);
  expect(refused.request()).toBe(false);
  expect(refused.otherHolder()).toBeNull();
});
