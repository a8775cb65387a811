/*
 * Plays starts of the application against a fake shell: some find the lock taken and must explain
 * themselves, others are answered by the running application with its main window. The last table
 * checks on plain argument lists how links and switches are told apart.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { FakeShell, type FakeWindow } from "../desktop/FakeShell.ts";
import { createWindow } from "../windows/createWindow.ts";
import { WindowRegistry } from "../windows/WindowRegistry.ts";
import { extractDeeplink, hasSwitch } from "./commandLine.ts";
import { takeSingleInstanceLock, welcomeSecondStarts } from "./singleInstance.ts";

let shell: FakeShell;

beforeEach(() => {
  shell = new FakeShell({ folder: temporaryFolder() });
});

// An installation mark counts for less than 120 seconds: at 119,000 ms the box still appears, at
// 120,000 ms it doesn't. The marks are functions so that their age is measured when the test runs,
// not when the table is built.
test.each([
  { marker: undefined, boxes: 0 },
  { marker: () => ({ at: Date.now() - 119_000 }), boxes: 1 },
  { marker: () => ({ at: Date.now() - 120_000 }), boxes: 0 },
  { marker: () => ({ at: 0 }), boxes: 0 },
  { marker: () => ({ forceRun: true }), boxes: 0 },
])("a second start during an update explains itself ($boxes)", ({ marker, boxes }) => {
  mkdirSync(shell.folder("userData"), { recursive: true });
  if (marker) writeFileSync(join(shell.folder("userData"), "update-installing"), JSON.stringify(marker()));
  shell.isLockFree = false;
  expect(takeSingleInstanceLock(shell)).toBe(false);
  expect(shell.messageBoxes).toHaveLength(boxes);
});

test("a start says that the application is open in another session, and where", () => {
  shell.isLockFree = false;
  shell.otherSession = "office-12";
  expect(takeSingleInstanceLock(shell)).toBe(false);
  expect(shell.messageBoxes).toMatchObject([{ message: expect.stringContaining("«office-12»") }]);
});

test("a second start hands its link to the main window and brings it up", async () => {
  const windows = new WindowRegistry();
  const started = Promise.withResolvers<void>();
  // One turn of the event loop, enough for the handler to go on after its `await started`.
  const answer = () => new Promise(setImmediate);
  welcomeSecondStarts(shell, windows, started.promise);
  shell.emit("second-start", ["korvan", "korvan://documents?id=5"]);
  await answer();
  // The start isn't finished, so the handler still waits and must not have opened a window of its
  // own.
  expect(shell.windows()).toEqual([]);

  const main = createWindow(shell, windows) as FakeWindow;
  main.state = "minimized";
  started.resolve();
  await answer();
  expect(main.page.sent).toEqual([{ channel: "deep-link", payload: "korvan://documents?id=5" }]);
  expect(main).toMatchObject({ state: "normal", hasFocus: true });

  main.close();
  shell.emit("second-start", ["korvan", "korvan://chat"]);
  await answer();
  const next = windows.mainWindow as FakeWindow;
  // A new window gets its link only on `loaded`, unlike the open one above, which got it at once.
  next.page.emit("loaded", undefined);
  expect(next.page.sent).toContainEqual({ channel: "deep-link", payload: "korvan://chat" });
});

test.each([
  { args: ["korvan", "KORVAN://chat", "korvan://hub"], link: "KORVAN://chat", updates: false },
  { args: ["korvan", "see korvan://chat"], link: null, updates: false },
  { args: ["korvan", "--apply-update", "a.patch"], link: null, updates: true },
  { args: ["korvan", "korvan://chat", "--apply-update"], link: "korvan://chat", updates: false },
])("command line $args", ({ args, link, updates }) => {
  // Case is ignored, but the scheme must begin the argument. In the last row only `korvan` stands
  // before the link, so the switch behind it isn't found.
  expect(extractDeeplink(args)).toBe(link);
  expect(hasSwitch(args, "--apply-update")).toBe(updates);
});
