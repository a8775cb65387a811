import { rm } from "node:fs/promises";
import { BrowserOnDemand } from "./BrowserOnDemand.ts";
import { type BrowserOptions, BrowserProcess } from "./BrowserProcess.ts";
import { freeProfileFolder, makeProfileFolder } from "./profileFolder.ts";

type Options = Omit<BrowserOptions, "profileFolder" | "showsSites">;

/**
 * The browser for pages that are not ours. Its profile is thrown away with its last window, and at the next start of
 * the application when this one is killed before.
 */
export function createSiteBrowser(folder: string, options: () => Options) {
  const removal = removeProfile(folder);

  return new BrowserOnDemand(async () => {
    await removal;
    const profileFolder = makeProfileFolder(folder);
    const browser = await BrowserProcess.start({ ...options(), profileFolder, showsSites: true });
    browser.ended.then(() => removeProfile(profileFolder));
    return browser;
  });
}

async function removeProfile(folder: string) {
  try {
    await freeProfileFolder(folder);
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  } catch (error) {
    console.error(`[desktop] ${folder} is not removed:`, error);
  }
}
