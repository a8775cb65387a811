import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type AxeResults, source as axeSource } from "axe-core";
import { chromium, type Page } from "playwright-core";
import { build, preview } from "vite";
import { onTestFinished } from "vitest";
import { type FakeAnswer, installFakeDesktop } from "./fakeDesktop.ts";

type Options = { answers?: Record<string, FakeAnswer>; width?: number; height?: number };

declare const axe: { run: () => Promise<AxeResults> };

/** Builds the window UI and opens pages of it without a main process behind them. */
export async function startPages() {
  const outDir = await mkdtemp(join(tmpdir(), "korvan-pages-"));
  const pages = join(import.meta.dirname, "../src/renderer");
  const rolldownOptions = { input: [join(pages, "index.html"), join(pages, "kit.html")] };
  await build({ logLevel: "error", build: { outDir, rolldownOptions } });
  const server = await preview({ build: { outDir }, preview: { port: 0 } });
  const browser = await chromium.launch({ executablePath: "/usr/bin/chromium" });
  return {
    async open(path: string, { answers = {}, width = 1280, height = 800 }: Options = {}) {
      const page = await browser.newPage({ viewport: { width, height }, reducedMotion: "reduce" });
      onTestFinished(() => page.close());
      await page.addInitScript(installFakeDesktop, answers);
      await page.goto(new URL(path, server.resolvedUrls?.local[0]).href);
      await page.evaluate(() => document.fonts.ready);
      return page;
    },
    async close() {
      await browser.close();
      await server.close();
      await rm(outDir, { recursive: true });
    },
  };
}

/** What keeps people from using the page: one line for each serious fault. */
export async function findAccessFaults(page: Page) {
  await page.evaluate(axeSource);
  const { violations } = await page.evaluate(() => axe.run());
  return violations
    .filter(({ impact }) => impact === "serious" || impact === "critical")
    .flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`));
}
