/*
 * Puts the shell through sudden ends and unfriendly surroundings: a killed browser, killed
 * processes, two starts at once, a small screen and a folder that cannot be made. The tests run
 * `SHELL_COMMAND` and read from its output what happened, in lines such as `page loaded 1` or
 * `closed 1`. Where two runs have to meet, or one has to find what another left, the second gets
 * the `homeFolder` of the first.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { browserPid, launchApp } from "../driver/startApp.ts";
import { startDisplay } from "../driver/startDisplay.ts";
import { temporaryFolder } from "../temporaryFolder.ts";
import { SHELL_COMMAND, startShell } from "./startShell.ts";

/**
 * Starting a browser can take far longer than the one second that `expect.poll` waits by default.
 */
const POLL = { timeout: 15_000 };

const killBrowser = (userDataFolder: string, signal: NodeJS.Signals) =>
  process.kill(browserPid(join(userDataFolder, "browser")) ?? 0, signal);

test("a lost browser comes back with its windows, until it keeps ending", async () => {
  await using app = await launchApp({ command: SHELL_COMMAND });
  // Text with two such lines splits into three parts, hence the minus one. The line break keeps
  // window 1 from being counted for a window 10.
  const loads = (window: number) => app.output().split(`page loaded ${window}\n`).length - 1;
  const { mainPage } = await app.connect();
  // The function crosses as text and runs in the application. `void` keeps the opened window from
  // becoming the answer, which would have to cross back.
  await mainPage.evaluate(() => desktop.invoke("run", '({ open }) => void open("second")'));
  // Each round waits until both windows have loaded as often as the browser was started, then
  // kills it. After the first three losses it comes back, with counts of 2, 3 and 4; the fourth
  // ends the application, still with code 0.
  for (let loss = 1; loss <= 4; loss += 1) {
    await expect.poll(() => [loads(1), loads(2)], POLL).toEqual([loss, loss]);
    if (loss === 2) {
      // The earlier connection ended with the browser it led to, so a new one is needed. The
      // windows must have kept their ids and the address part `#second`.
      const pages = (await app.connect()).pages();
      const ids = pages.map((page) => page.evaluate(() => desktop.invoke("echo")));
      expect(await Promise.all(ids)).toEqual(expect.arrayContaining([{ pageId: 1 }, { pageId: 2 }]));
      expect(pages.map((page) => new URL(page.url()).hash)).toContain("#second");
    }
    killBrowser(app.userDataFolder, "SIGKILL");
  }
  expect(await app.ended).toBe(0);
  expect(app.output()).toMatch(
    /browser lost: SIGKILL\nclosed 1\nclosed 2\nall windows closed\nquit started\nquit ended\n$/,
  );
});

test("when the browser is told to end, as at a logout, the application ends in order", async () => {
  await using app = await startShell();
  // Unlike SIGKILL above, this signal asks for an end, so the browser must not be started again.
  killBrowser(app.userDataFolder, "SIGTERM");
  expect(await app.ended).toBe(0);
  expect(app.output()).toContain("closed 1\nall windows closed\nquit started\nquit ended\n");
});

// A negative number addresses the whole process group, with the browser in it, and not just the
// application.
test.each([
  { end: "of the application", kill: (pid: number) => process.kill(pid, "SIGKILL") },
  // As when somebody logs out: no process can count on another.
  { end: "of all its processes", kill: (pid: number) => process.kill(-pid, "SIGTERM") },
])("what pages have stored outlives a sudden end $end, and no browser stays behind", async ({ kill }) => {
  await using first = await startShell();
  await first.mainPage.evaluate(() => localStorage.setItem("draft", "Черновик"));
  // The browser writes local storage to the disk some time after `setItem`; killed at once, it
  // could lose the draft.
  await first.mainPage.waitForTimeout(3000);
  kill(Number(first.process.pid));
  await first.ended;

  await using second = await startShell({ homeFolder: first.homeFolder });
  expect(await second.mainPage.evaluate(() => localStorage.getItem("draft"))).toBe("Черновик");
});

test("of two starts at the same moment one runs and learns of the other", async () => {
  await using first = await launchApp({ command: SHELL_COMMAND, args: ["korvan://first"] });
  await using second = await launchApp({
    command: SHELL_COMMAND,
    args: ["korvan://second"],
    homeFolder: first.homeFolder,
  });
  await Promise.race([first.ended, second.ended]);
  // Either start may win. The one that was refused is sought in the output, and the other must
  // report the link of the refused one, not its own.
  const [refused, holder] = first.output().includes("refused") ? [first, second] : [second, first];
  expect(refused.output()).toBe("refused\n");
  const link = refused === first ? "korvan://first" : "korvan://second";
  await expect.poll(() => holder.output(), POLL).toContain(`second start ${link}`);
  await expect.poll(() => holder.output(), POLL).toContain("page loaded 1");
});

test("a window that is larger than the screen opens maximised, and gets smaller on request", async () => {
  // Too small both ways for a window of 900 by 600.
  const display = await startDisplay({ width: 880, height: 590 });
  onTestFinished(() => display.stop());
  await using app = await startShell({ display });
  await expect.poll(() => app.main(({ window }) => window.isMaximized()), POLL).toBe(true);
  await app.main(({ window }) => window.restore());
  const overhang = () =>
    app.mainPage.evaluate(() => [outerWidth > screen.width, outerHeight > screen.height]);
  // The size is measured only after the event, since the window manager takes its time to carry
  // out the change.
  await expect.poll(() => app.output(), POLL).toContain("unmaximized 1");
  expect(await overhang()).toEqual([false, false]);
});

test("without a writable folder the window still opens", async () => {
  const homeFolder = temporaryFolder();
  // A file where the folder should be stops even a user with all rights, whom permission bits
  // would not.
  mkdirSync(join(homeFolder, ".config"));
  writeFileSync(join(homeFolder, ".config/korvan"), "a file in the way of the folder");
  await using app = await launchApp({ command: SHELL_COMMAND, homeFolder });
  await expect.poll(() => app.output(), POLL).toContain("page loaded 1");
  expect(app.output()).toContain("cannot be written");
});
