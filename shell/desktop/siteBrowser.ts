import { randomUUID } from "node:crypto";
import { rmSync } from "node:fs";
import { rm, rmdir } from "node:fs/promises";
import { join } from "node:path";
import { BrowserOnDemand } from "./BrowserOnDemand.ts";
import { type BrowserOptions, BrowserProcess } from "./BrowserProcess.ts";
import { makeProfileFolder } from "./profileFolder.ts";

type Options = Pick<BrowserOptions, "program" | "isHeadless">;

/**
 * The browser for pages that are not ours. Each time it runs it gets a profile of its own in `folder`, which is thrown
 * away with its last window, or at the next start of the application when this one is killed before.
 */
export function createSiteBrowser(folder: string, options: Options) {
  const leftOvers = remove(folder);
  process.once("exit", () => {
    try {
      rmSync(folder, { recursive: true, force: true });
    } catch {
      // A browser that is still about to end has left something for the next start.
    }
  });

  return new BrowserOnDemand(async () => {
    await leftOvers;
    const profileFolder = makeProfileFolder(join(folder, randomUUID()));
    const browser = await BrowserProcess.start({ ...options, profileFolder, showsSites: true });
    browser.ended.then(async () => {
      await remove(profileFolder);
      // Another profile may be in use by now.
      await rmdir(folder).catch(() => {});
    });
    return browser;
  });
}

async function remove(folder: string) {
  try {
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  } catch (error) {
    console.error("[desktop] profile of a site not removed:", error);
  }
}
