/*
 * Measures the desktop shell on a virtual display: how long a start takes beside a bare browser
 * window, and how long messages need between pages and the main process. `bench` owns the display
 * and lends it to both parts, one after the other. Both kinds of start end in `readStart`, so they
 * are read in the same way. Message times are taken where the message sets out, so no clocks of
 * two processes are compared.
 */
import { spawn } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { chromium, type Page } from "playwright-core";
import { findBrowser } from "../../shell/desktop/findBrowser.ts";
import { startShell } from "../desktop/startShell.ts";
import { startApp } from "../driver/startApp.ts";
import { startDisplay, type VirtualDisplay } from "../driver/startDisplay.ts";
import { median } from "../durations.ts";
import type { Report } from "./run.ts";

type Start = { script: number; screen: number };

/** The medians of five still differ by two hundredths from run to run. */
const STARTS = 15;

export async function bench(report: Report) {
  const display = await startDisplay();
  try {
    await measureStarts(report, display);
    await measureMessages(report, display);
  } finally {
    await display.stop();
  }
}

/**
 * Each round starts the bare browser and then the application, and `await using` disposes of the
 * application before the next round. The bare starts share one profile, and those of the
 * application share the home folder of the first start.
 */
async function measureStarts(report: Report, display: VirtualDisplay) {
  const bare: Start[] = [];
  const own: Start[] = [];
  const profile = mkdtempSync(join(tmpdir(), "korvan-bare-"));
  // People start the application with what earlier runs have left, so the first start of each only prepares.
  await startBareWindow(display, profile);
  await using first = await startApp({ display });
  // Closing the page can cut off the very call that asked for it, so a rejection is ignored here.
  // `ended` tells when the first run is over and its home folder can serve the next.
  await first.mainPage.evaluate(() => window.close()).catch(() => {});
  await first.ended;
  // In turn, so that other work on the machine slows both alike.
  for (let round = 0; round < STARTS; round += 1) {
    bare.push(await startBareWindow(display, profile));
    // `Date.now()` and not `performance.now()`, as `readStart` compares this with the clock of a
    // page in another process.
    const begin = Date.now();
    await using app = await startApp({ display, homeFolder: first.homeFolder });
    own.push(await readStart(app.mainPage, begin));
  }
  // Files may still be busy shortly after the browser has ended, so the removal is tried again up
  // to five times.
  rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
  for (const [key, name, goal] of [
    ["script", "first page script", 1.5],
    ["screen", "first screen drawn", 1.4],
  ] as const) {
    // The quotient is that of two medians: 600 ms against 500 ms gives 1.2.
    const bareTime = median(bare.map((start) => start[key]));
    const ownTime = median(own.map((start) => start[key]));
    report(`start until the ${name}`, ownTime, "ms");
    report(`the same against an empty page in a bare browser window`, ownTime / bareTime, "times", goal);
  }
}

async function measureMessages(report: Report, display: VirtualDisplay) {
  // The block disposes of this application before the shell below starts on the same display.
  {
    await using app = await startApp({ display });
    const times = await app.mainPage.evaluate(async () => {
      const found: number[] = [];
      const { domain } = window.desktop as unknown as { domain: (command: string) => Promise<unknown> };
      for (let count = 0; count < 300; count += 1) {
        const begin = performance.now();
        await domain("about.get");
        found.push(performance.now() - begin);
      }
      return found;
    });
    report("a command and its reply, median", median(times), "ms", 2);
  }

  await using app = await startShell({ display });
  const arrays = await app.mainPage.evaluate(async () => {
    // At four bytes each, these are 21,840 bytes one way.
    const samples = new Float32Array(5460).map(() => Math.random());
    const found: number[] = [];
    for (let count = 0; count < 100; count += 1) {
      const begin = performance.now();
      await desktop.invoke("echo", { samples });
      found.push(performance.now() - begin);
    }
    return found;
  });
  report("5460 floats to the main process and back, median", median(arrays), "ms");

  // One window is open from the start, so counting from 2 adds nine and makes ten.
  for (let count = 2; count <= 10; count += 1) {
    await app.waitForWindow(() => app.main(({ open }) => void open()));
  }
  for (const page of app.pages()) {
    // Every page must answer before the rounds begin, as a round ends only when no answer is
    // missing.
    await page.evaluate(() => desktop.on("ping", () => desktop.send("pong")));
  }
  const rounds = await app.main(async ({ shell, channels }) => {
    let arrived = () => {};
    // The listener is registered once and calls whatever `arrived` holds at that moment, so each
    // round can put in its own counter.
    shell.onReport(channels.pong, () => arrived());
    const found: number[] = [];
    for (let round = 0; round < 50; round += 1) {
      const begin = performance.now();
      await new Promise<void>((resolve) => {
        // The counter is in place before the first ping leaves, so no answer goes uncounted. With
        // ten windows, the tenth answer ends the round.
        let missing = shell.windows().length;
        arrived = () => {
          missing -= 1;
          if (missing === 0) resolve();
        };
        for (const window of shell.windows()) window.page.send(channels.ping, round);
      });
      found.push(performance.now() - begin);
    }
    return found;
  });
  report("an event to ten windows and their answers, median", median(rounds), "ms");
}

/** An empty page, opened by the same browser without anything of ours. */
async function startBareWindow(display: VirtualDisplay, profile: string) {
  const program = findBrowser(process.env, process.platform);
  if (!program) throw new Error("There is no browser to compare with");
  // The browser writes its debugging port into this file. One left by the start before would send
  // `readPort` to a port that is no longer in use.
  rmSync(join(profile, "DevToolsActivePort"), { force: true });
  const begin = Date.now();
  // Port 0 lets the browser pick a free one. Chromium does not start as root with its sandbox on,
  // hence the extra flag for user 0; where `getuid` does not exist, the flag stays out.
  const child = spawn(
    program,
    [
      `--user-data-dir=${profile}`,
      "--remote-debugging-port=0",
      "--no-first-run",
      "--no-default-browser-check",
      ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
      "--app=data:text/html,<p>Korvan<script type=module>0</script>",
    ],
    { env: { ...process.env, DISPLAY: display.name }, stdio: "ignore" },
  );
  try {
    const port = await readPort(join(profile, "DevToolsActivePort"));
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    const page = browser.contexts()[0]?.pages()[0];
    if (!page) throw new Error("The bare browser has no page");
    return await readStart(page, begin);
  } finally {
    // The listener is attached before the kill, so the exit cannot be missed. Waiting for it
    // matters because the next start uses the same profile.
    const ended = new Promise((resolve) => child.once("exit", resolve));
    child.kill();
    await ended;
  }
}

/**
 * Looks every 20 ms for up to 30 seconds. A missing file and an empty first line both lead to
 * another try.
 */
async function readPort(file: string) {
  for (const limit = Date.now() + 30_000; Date.now() < limit; await sleep(20)) {
    try {
      const [port] = readFileSync(file, "utf8").split("\n");
      if (port) return port;
    } catch {
      // The browser has not got that far.
    }
  }
  throw new Error("The bare browser did not start");
}

/** Milliseconds from `begin`, as the page itself has recorded them. */
async function readStart(page: Page, begin: number): Promise<Start> {
  // Without this wait the paint entry could be missing, and `screen` would fall back to 0.
  await page.waitForFunction(() => performance.getEntriesByName("first-contentful-paint").length > 0);
  const { origin, script, screen } = await page.evaluate(() => {
    const [navigation] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
    const [paint] = performance.getEntriesByName("first-contentful-paint");
    // Module scripts run as soon as the document is parsed.
    return {
      origin: performance.timeOrigin,
      script: navigation?.domInteractive ?? 0,
      screen: paint?.startTime ?? 0,
    };
  });
  // The page counts from its `timeOrigin`, and `begin` counts from the epoch. With a begin of
  // 1,000,000, an origin of 1,000,300 and a script at 50, the result is 350 ms.
  return { script: origin + script - begin, screen: origin + screen - begin };
}
