/*
 * Runs the patch-applying process against a throwaway folder and judges it by its exit code, the
 * log and the mark files it leaves. Each test prepares the folder, hands over a fake lock that
 * decides when the application counts as closed, then reads the results back. The cases are a
 * patch that succeeds, one that fails, and a lock that stays taken.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { runApplyMode } from "./applyMode.ts";
import { createPatchPackage } from "./patchPackage.ts";

/** A user's folder, an empty patch, and a program that notes each of its starts. */
function prepare(installing?: { at: number; forceRun: boolean }) {
  const root = temporaryFolder();
  const resourcesPath = join(root, "resources");
  const patchPath = join(root, "patch.tar.gz");
  const executable = join(root, "korvan");
  const startsFile = join(root, "starts");
  const inUserData = (name: string) => join(root, name);
  mkdirSync(resourcesPath);
  const manifest = { format: "korvan-filepatch", formatVersion: 1, fromBuild: 133, toBuild: 134, files: [] };
  writeFileSync(patchPath, createPatchPackage(manifest as never, []));
  // Appends, so a second start would show as a second line, and writes the argument count, so a
  // stray argument would show too.
  writeFileSync(executable, `#!/bin/sh\necho "started with $# arguments" >> "${startsFile}"\n`, {
    mode: 0o755,
  });
  if (installing) writeFileSync(inUserData("update-installing"), JSON.stringify(installing));
  // An older failure mark lies there from the outset: success must remove it, a new failure
  // overwrites it, and a lock that stays taken leaves it as "{}".
  writeFileSync(inUserData("delta-failed"), "{}");
  const read = (name: string) =>
    existsSync(inUserData(name)) ? readFileSync(inUserData(name), "utf8") : null;
  return {
    options: { patchPath, resourcesPath, userDataFolder: root, executable },
    read,
    // Cuts the 24 characters of the ISO time and the space after it. Without a log this gives one
    // empty string, not an empty list.
    results: () =>
      (read("logs/apply-update.log") ?? "")
        .trim()
        .split("\n")
        .map((line) => line.slice(25)),
  };
}

/** A lock that is free from the given request on. */
function lockFreeAt(request: number) {
  let requests = 0;
  const lock = {
    isHeld: false,
    request() {
      requests += 1;
      // With 2 the first request is refused and the second granted; with Infinity none is.
      lock.isHeld = requests >= request;
      return lock.isHeld;
    },
    release() {
      lock.isHeld = false;
    },
  };
  return lock;
}

test.each([
  { wish: "to restart", installing: { age: 100_000, forceRun: true }, starts: "started with 0 arguments\n" },
  { wish: "to restart, long ago", installing: { age: 120_001, forceRun: true }, starts: null },
  { wish: "to quit", installing: { age: 0, forceRun: false }, starts: null },
  { wish: "for nothing", installing: null, starts: null },
])("after a wish $wish a patched application starts again: $starts", async ({ installing, starts }) => {
  const { options, read, results } = prepare(
    installing ? { at: Date.now() - installing.age, forceRun: installing.forceRun } : undefined,
  );
  const lock = lockFreeAt(2);
  expect(runApplyMode({ ...options, lock })).toBe(0);
  expect(lock.isHeld).toBe(false);
  expect(results()).toEqual(['{"ok":true,"applied":0,"fromBuild":133,"toBuild":134}']);
  expect([read("update-installing"), read("delta-failed")]).toEqual([null, null]);
  // Long enough for a program that nobody should have started.
  if (!starts) await sleep(300);
  // The program runs detached and may write after the call has returned, hence the polling. An
  // expected null would match at once, which is why the wait comes before.
  await expect.poll(() => read("starts")).toBe(starts);
});

test("a patch that fails is remembered, and the application stays closed", () => {
  const { options, read, results } = prepare({ at: Date.now(), forceRun: true });
  // Without `files` the package can be built but not applied; the cast gets it past the type
  // check.
  const manifest = { format: "korvan-filepatch", formatVersion: 1, fromBuild: 133, toBuild: 134 };
  writeFileSync(options.patchPath, createPatchPackage(manifest as never, []));
  expect(runApplyMode({ ...options, lock: lockFreeAt(1) })).toBe(1);
  const failure = '{"ok":false,"applied":0,"error":"манифест без files[]","fromBuild":133,"toBuild":134}';
  expect(results()).toEqual([failure]);
  expect([read("delta-failed"), read("update-installing"), read("starts")]).toEqual([failure, null, null]);

  // Without a path the lock is not even requested, so Infinity does no harm here.
  expect(runApplyMode({ ...options, patchPath: undefined, lock: lockFreeAt(Infinity) })).toBe(1);
  expect(read("delta-failed")).toBe('{"ok":false,"error":"нет пути патча"}');
});

test("while the application goes on running, nothing is changed and the patch stays on offer", () => {
  const { options, read, results } = prepare();
  // Requests come about 500 ms apart: at 500 the limit of 600 is not reached, so a third at about
  // 1000 is the last.
  expect(runApplyMode({ ...options, lock: lockFreeAt(Infinity), lockLimitMs: 600 })).toBe(1);
  expect(results()).toEqual(['{"ok":false,"error":"single-instance lock занят — пропуск применения"}']);
  expect([read("delta-failed"), read("update-installing")]).toEqual(["{}", null]);
  expect(existsSync(options.patchPath)).toBe(true);
});
