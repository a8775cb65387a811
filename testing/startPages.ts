import { type AxeResults, source as axeSource } from "axe-core";
import { chromium, type Page } from "playwright-core";
import { expect, inject, onTestFinished } from "vitest";
import { findBrowser } from "../shell/desktop/findBrowser.ts";
import { drawLate, LATE_MS } from "./drawLate.ts";
import { type FakeAnswer, installFakeDesktop } from "./fakeDesktop.ts";

type Options = { answers?: Record<string, FakeAnswer>; width?: number; height?: number };

declare const axe: { run: () => Promise<AxeResults> };

/** Opens pages of the window UI without a main process behind them. */
export async function startPages() {
  const executablePath = findBrowser(process.env, process.platform) ?? undefined;
  const browser = await chromium.launch({ executablePath });
  return {
    async open(path: string, { answers = {}, width = 1280, height = 800 }: Options = {}) {
      const page = await browser.newPage({ viewport: { width, height }, reducedMotion: "reduce" });
      const errors: Error[] = [];
      page.on("pageerror", (error) => errors.push(error));
      onTestFinished(async () => {
        await page.close();
        expect(errors, "thrown in the page").toEqual([]);
      });
      // Whoever reads a page too early fails here already, and not only on a slower computer.
      await page.addInitScript(drawLate, LATE_MS ?? 50);
      await page.addInitScript(installFakeDesktop, answers);
      await page.goto(new URL(path, inject("pagesAddress")).href);
      await page.evaluate(() => document.fonts.ready);
      return page;
    },
    close: () => browser.close(),
  };
}

/** What keeps people from using the page: one line for each serious fault. */
export async function findAccessFaults(page: Page) {
  // Through a splash that still fades, every text looks pale.
  await page.locator(".splash").waitFor({ state: "detached" });
  // So does one that is just coming or changing its colour. What turns without an end is a sign of work, and what follows
  // a scrollbar never ends either.
  await page.waitForFunction(() =>
    document.getAnimations().every(({ playState, timeline, effect }) => {
      const isEndless = effect?.getComputedTiming().endTime === Number.POSITIVE_INFINITY;
      return playState !== "running" || timeline !== document.timeline || isEndless;
    }),
  );
  await page.evaluate(axeSource);
  const { violations } = await page.evaluate(() => axe.run());
  return violations
    .filter(({ impact }) => impact === "serious" || impact === "critical")
    .flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`));
}
