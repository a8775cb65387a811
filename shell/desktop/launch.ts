import type { BrowserProcess } from "./BrowserProcess.ts";
import { findFolder } from "./folders.ts";
import { createSingleInstanceLock } from "./singleInstance.ts";
import { startAppBrowser } from "./startAppBrowser.ts";

export type Launch = {
  lock: ReturnType<typeof createSingleInstanceLock>;
  /** Null where another application has the lock. */
  browser: Promise<BrowserProcess> | null;
};

/**
 * The first steps of the application. They need little code, so that the browser, which takes longest of all, starts
 * while everything else is still being loaded.
 */
export function launch(appName: string): Launch {
  const userDataFolder = findFolder("userData", appName);
  const lock = createSingleInstanceLock(userDataFolder);
  const browser = lock.request() ? startAppBrowser(userDataFolder) : null;
  // Whoever waits for the browser learns of a failure.
  browser?.catch(() => {});
  return { lock, browser };
}
