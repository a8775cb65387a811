import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type RunningApp, startApp } from "./driver/startApp.ts";
import { SAMPLE_PASSWORD } from "./service/sampleGroups.ts";
import { startService } from "./service/startService.ts";

const LIMIT = { timeout: 40_000 };
const IDS = { localId: 1, serverId: 1 };

let service: Awaited<ReturnType<typeof startService>>;
let app: RunningApp;
let browsers: Browser[];

beforeEach(async () => {
  browsers = [];
  service = await startService();
  const switches = ["--remote-debugging-port=0", "--use-fake-device-for-media-stream", service.browserSwitch];
  app = await startApp({
    display: "virtual",
    env: { NODE_EXTRA_CA_CERTS: service.caFile, KORVAN_BROWSER_SWITCHES: switches.join(" ") },
  });
}, 120_000);

afterEach(async () => {
  for (const browser of browsers) await browser.close();
  await app?.stop();
  await service?.stop();
});

const profiles = () => join(app.userDataFolder, "site-browser");
const press = (...keys: string[]) => app.display?.hand("key", ...keys);
const isInFront = (name: string) =>
  expect.poll(() => app.display?.hand("getactivewindow", "getwindowname"), LIMIT).toContain(name);
const asksIn = (page: Page) => page.locator("korvan-question").waitFor({ state: "attached", ...LIMIT });

/** A window with a group, and the ends of rooms that it hears of. */
async function showGroup(group: string) {
  const account = {
    link: `${service.origin}/g/${group}`,
    email: "anna@example.org",
    password: SAMPLE_PASSWORD,
  };
  await app.mainPage.evaluate((request) => window.desktop.domain("connectGroup", request), account);
  const page = await app.waitForWindow(() =>
    app.mainPage.evaluate((pin) => window.desktop.popOutTab({ name: "users" }, "", pin), group),
  );
  const reasons: string[] = [];
  await page.exposeFunction("noteEnd", (reason: string) => reasons.push(reason));
  await page.evaluate(() =>
    window.desktop.onConferenceRoomClosed(({ reason }) => Object(window).noteEnd(reason)),
  );
  return { group, page, reasons };
}

/** Joins the first conference of the group; its page is that of the stand-in service. */
async function joinFrom({ group, page }: { group: string; page: Page }) {
  const url = `${service.origin}/g/${group}/room/1?fullName=Anna&meetingID=${group}`;
  const open = ([address, title]: string[]) =>
    window.desktop.openConferenceRoom(String(address), 1, 1, title);
  expect(await page.evaluate(open, [url, group])).toEqual({ ok: true });
  const room = await vi.waitFor(
    async () => {
      const files = readdirSync(profiles()).map((name) => join(profiles(), name, "DevToolsActivePort"));
      // The last helper of a browser that has ended can leave an empty profile beside that of the next one.
      const file = files.find((path) => existsSync(path));
      if (!file) throw new Error("The browser has not started");
      const port = readFileSync(file, "utf8").split("\n")[0];
      const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
      browsers.push(browser);
      const [context] = browser.contexts();
      context?.on("dialog", () => {});
      const found = context?.pages().find((other) => other.url().startsWith(url));
      if (!found) throw new Error("The room has not opened");
      return found;
    },
    { ...LIMIT, interval: 500 },
  );
  await room.getByRole("button", { name: "Ещё" }).waitFor(LIMIT);
  return room;
}

async function choose(room: Page, command: string) {
  await room.getByRole("button", { name: "Ещё" }).click();
  await room.getByRole("menuitem", { name: command }).click({ noWaitAfter: true });
}

test("a meeting ends for the user by every road, and each one is told apart", {
  timeout: 240_000,
}, async () => {
  const sales = await showGroup("sales");
  const hears = (...reasons: string[]) => expect.poll(() => sales.reasons, LIMIT).toEqual(reasons);

  const first = await joinFrom(sales);
  await first.locator("body[data-camera=on]").waitFor(LIMIT);
  await isInFront("Видеоконференция — sales");
  press("alt+F4");
  await asksIn(first);
  press("Return");
  await first.locator("korvan-question").waitFor({ state: "detached" });

  await first.getByRole("button", { name: "Комната 1" }).click();
  await isInFront("Комната 1 —");
  await choose(first, "Выйти из конференции");
  await asksIn(first);
  await first.bringToFront();
  await isInFront("Видеоконференция — sales");
  press("Tab", "Return");
  await hears("exit");
  // The breakout room has gone as well, and with the last window all that its browser had stored.
  await expect.poll(() => existsSync(profiles()), LIMIT).toBe(false);

  const second = await joinFrom(sales);
  await choose(second, "Уйти через сервер");
  // On a busy computer it has closed by now.
  await second
    .getByRole("heading", { name: "Вы вышли из видеоконференции" })
    .waitFor(LIMIT)
    .catch(() => {});
  const third = await joinFrom(sales);
  await hears("exit", "exit");
  await sleep(1000);
  await isInFront("Видеоконференция — sales");

  await choose(third, "Завершить конференцию для всех");
  await hears("exit", "exit", "ended");
});

test("a quit waits for the answer of whoever is in a meeting", { timeout: 240_000 }, async () => {
  const sales = await showGroup("sales");
  const room = await joinFrom(sales);
  const quit = () => app.mainPage.keyboard.press("Control+KeyQ");
  await quit();
  await asksIn(room);
  // Longer than a quit may take.
  await sleep(10_000);
  await isInFront("Видеоконференция — sales");
  press("Return");
  await room.locator("korvan-question").waitFor({ state: "detached" });
  expect(app.pages()).toHaveLength(2);
  expect(await app.mainPage.evaluate(() => window.desktop.domain("about.get"))).toBeTruthy();

  await quit();
  await asksIn(room);
  press("Tab", "Return");
  expect(await app.ended).toBe(0);
  // On a busy computer the last helper of the browser makes the folder once more, and leaves it empty.
  const left = existsSync(profiles())
    ? readdirSync(profiles(), { recursive: true, withFileTypes: true })
    : [];
  expect(left.filter((entry) => !entry.isDirectory())).toEqual([]);
});

test("conferences of two groups with equal numbers have rooms of their own", {
  timeout: 240_000,
}, async () => {
  const sales = await showGroup("sales");
  const logistika = await showGroup("logistika");
  const room = await joinFrom(sales);
  const other = await joinFrom(logistika);
  const close = ({ localId, serverId }: typeof IDS) =>
    window.desktop.closeConferenceRooms(localId, serverId, "deleted");
  expect(await logistika.page.evaluate(close, IDS)).toEqual({ ok: true, closed: 1 });
  await expect.poll(() => other.isClosed(), LIMIT).toBe(true);
  await expect.poll(() => logistika.reasons, LIMIT).toEqual(["closed", "closed"]);

  // Another user gets the group, and no meeting in which somebody else speaks.
  const left = await joinFrom(logistika);
  const viktor = { shortName: "logistika", email: "v.belyaev@example.org", password: SAMPLE_PASSWORD };
  // The main window begins anew, often before it would have the answer.
  await sales.page.evaluate((request) => window.desktop.domain("connectGroup", request), viktor);
  await expect.poll(() => left.isClosed(), LIMIT).toBe(true);
  expect(await room.title()).toBe("Видеоконференция — sales");
  expect(sales.reasons).toEqual([]);

  // Not even a page that hangs keeps its window.
  await isInFront("Korvan");
  await choose(room, "Зависнуть").catch(() => {});
  await expect
    .poll(() => app.display?.hand("search", "--name", "— sales$", "windowactivate"), LIMIT)
    .toBe("");
  press("alt+F4");
  await asksIn(room);
  press("Tab", "Return");
  await expect.poll(() => sales.reasons, LIMIT).toEqual(["exit"]);
});
