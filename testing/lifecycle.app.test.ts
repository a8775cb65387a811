import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { launchApp, type RunningApp, startApp } from "./driver/startApp.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

/** What the log tells, without times, versions and numbers of windows. */
const story = (app: { log(): string }) =>
  app
    .log()
    .split("\n")
    .filter((line) => line.includes("[lifecycle]"))
    .map((line) => line.replace(/^.*\[lifecycle\] /, "").replace(/^startup: v\S+ build .*$/, "startup"));

const eventually = (check: () => void) => vi.waitFor(check, { timeout: 15_000, interval: 100 });

const popOut = (app: RunningApp) =>
  app.waitForWindow(() =>
    app.mainPage.evaluate(() => window.desktop.popOutTab({ name: "tags" }, "Теги", null)),
  );

async function startAgain(app: RunningApp, ...args: string[]) {
  const second = await launchApp({ homeFolder: app.homeFolder, args });
  return second.ended;
}

test("a link opens with the application, and a second start hands its own over", async () => {
  await using app = await startApp({ args: ["korvan://chat"] });
  const { mainPage } = app;
  // It would open a debugger to all accounts of the computer.
  app.kill("SIGUSR1");
  await mainPage.addInitScript(() => {
    window.desktop.onDeepLink((link) => sessionStorage.setItem(link, "arrived"));
  });
  const arrival = (link: string) => mainPage.waitForFunction((key) => sessionStorage.getItem(key), link);
  await mainPage.reload();
  await arrival("korvan://chat");

  // An application that is only busy still has its lock, and answers later.
  app.kill("SIGSTOP");
  expect(await startAgain(app, "korvan://documents?id=5", "--apply-update")).toBe(0);
  app.kill("SIGCONT");
  await arrival("korvan://documents?id=5");
  expect(story(app)).toEqual(["startup", "startup", "second start: main window shown"]);
  expect(app.pages()).toHaveLength(1);
  // Other accounts see the command lines of all processes.
  expect(readFileSync(`/proc/${app.process.pid}/cmdline`, "utf8")).not.toContain("korvan://");
  expect(app.output()).not.toContain("Debugger");
});

test("the application opens where its links cannot be registered, and goes on without a reader of its output", async () => {
  const homeFolder = temporaryFolder();
  writeFileSync(join(homeFolder, ".local"), "a file in the way of the folder");
  await using app = await launchApp({ homeFolder });
  app.process.stdout?.destroy();
  app.process.stderr?.destroy();
  const { mainPage } = await app.connect();
  await mainPage.evaluate(() => window.desktop.domain("about.get"));
  expect(story(app)).toEqual(["startup", expect.stringContaining("links are not registered: ENOTDIR")]);
});

test("a pop-out outlives the main window, and the next start opens a new one", async () => {
  await using app = await startApp();
  const popout = await popOut(app);
  await app.mainPage.close();
  await eventually(() => expect(story(app)).toContain("main window closed, other windows open: 1"));

  const next = await app.waitForWindow(() => startAgain(app));
  expect(next.url()).toBe("https://app.korvan.invalid/");
  expect(story(app)).toContain("second start: new main window");
  expect(popout.isClosed()).toBe(false);
});

test("a page that keeps dying is reloaded three times, then by its user, who still has menus and keys", async () => {
  await using app = await launchApp({ display: "virtual" });
  const press = (...keys: string[]) => app.display?.hand("key", "--delay", "60", ...keys);
  for (let crash = 1; crash <= 4; crash += 1) {
    // The test's own view of a page does not survive a crash, so each one gets another.
    const { mainPage } = await app.connect();
    const devTools = await mainPage.context().newCDPSession(mainPage);
    devTools.send("Page.crash").catch(() => {});
    await eventually(() => expect(story(app).at(-1)).toContain(`crashes/60s=${crash}`));
  }
  expect(story(app).filter((line) => line.endsWith("→ reload"))).toHaveLength(3);

  const { mainPage } = await app.connect();
  await mainPage.getByRole("button", { name: "Перезагрузить" }).waitFor();
  press("alt", "Right", "Right", "Down", "Return");
  await mainPage.getByRole("button", { name: "Войти" }).waitFor();
  press("ctrl+q");
  expect(await app.ended).toBe(0);
});

test("a quit that hangs is ended after five seconds", async () => {
  await using app = await startApp({ env: { KORVAN_TEST_STALL_QUIT: "1" } });
  await app.mainPage.close();
  expect(await app.ended).toBe(0);
  expect(story(app)).toEqual([
    "startup",
    "KORVAN_TEST_STALL_QUIT=1 — выход заблокирован тестом",
    "before-quit: выход начался — watchdog 5000мс",
    "graceful quit не завершился за 5000мс → app.exit(0)",
  ]);
});

test("closing the last window ends the application in order", async () => {
  await using app = await startApp();
  await app.mainPage.close();
  expect(await app.ended).toBe(0);
  expect(story(app)).toEqual([
    "startup",
    "before-quit: выход начался — watchdog 5000мс",
    "will-quit: штатный выход прошёл — контрольный выход через 3000мс",
  ]);
});

test("who opens the application while it is ending gets a new one", async () => {
  await using ending = await startApp();
  ending.mainPage.evaluate(() => window.close()).catch(() => {});
  await vi.waitFor(() => expect(story(ending).at(-1)).toContain("will-quit"), { timeout: 5000, interval: 5 });
  // As long as it takes the next one to start.
  ending.kill("SIGSTOP");
  await using next = await launchApp({ homeFolder: ending.homeFolder });
  const { mainPage } = await next.connect();
  expect(mainPage.url()).toBe("https://app.korvan.invalid/");
  ending.kill("SIGCONT");
  expect(await ending.ended).toBe(0);
});

test("a window that has something to ask calls the quit off, until the next one", async () => {
  await using app = await startApp();
  const { mainPage } = app;
  await mainPage.evaluate(() => {
    const ask = (event: Event) => event.preventDefault();
    addEventListener("beforeunload", ask);
    addEventListener("answered", () => removeEventListener("beforeunload", ask));
  });
  await mainPage.keyboard.press("Control+KeyQ");
  await eventually(() => expect(story(app)).toContain("before-quit: выход отменён окном — watchdog снят"));

  await mainPage.evaluate(() => dispatchEvent(new Event("answered")));
  // The page is gone before the keys are up.
  await mainPage.keyboard.press("Control+KeyQ").catch(() => {});
  expect(await app.ended).toBe(0);
  expect(story(app)).toEqual([
    "startup",
    "before-quit: выход начался — watchdog 5000мс",
    "before-quit: выход отменён окном — watchdog снят",
    "before-quit: выход начался — watchdog 5000мс",
    "will-quit: штатный выход прошёл — контрольный выход через 3000мс",
  ]);
});
