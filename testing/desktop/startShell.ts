import { join } from "node:path";
import type { Page } from "playwright-core";
import type { AppWindow, DesktopShell, SiteWindow } from "../../shell/desktop/DesktopShell.ts";
import type { PlainTransport } from "../../shell/desktop/page/messages.ts";
import { type launchApp, startApp } from "../driver/startApp.ts";
import type { CHANNELS } from "./shellProgram.ts";

/** What a test's function finds in the main process. */
export type Main = {
  shell: DesktopShell;
  window: AppWindow;
  /** Names and details of everything that happened, in order. */
  events: string[];
  open(fragment?: string): AppWindow;
  openSite(): SiteWindow;
  channels: typeof CHANNELS;
};

declare global {
  /** The test program gives its pages the bare transport, and the events of one channel. */
  var desktop: PlainTransport & { early: unknown[] };
}

type Options = Parameters<typeof launchApp>[0];

/** Starts a program that only opens a window of the desktop shell. */
export const SHELL_COMMAND = [process.execPath, join(import.meta.dirname, "shellProgram.ts")] as const;

/** `main` runs a function in the main process of that program. */
export async function startShell(options: Options = {}) {
  const app = await startApp({ command: SHELL_COMMAND, ...options });

  /** The function goes there as text, so it must not use anything from outside itself. */
  async function main<Result>(run: (main: Main) => Result | Promise<Result>, page: Page = app.mainPage) {
    const result = await page.evaluate((text) => desktop.invoke("run", text), String(run));
    return result as Result;
  }
  return Object.assign(app, { main });
}
