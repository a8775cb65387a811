import { randomUUID } from "node:crypto";
import { existsSync, rmSync } from "node:fs";
import { rm, rmdir } from "node:fs/promises";
import { join } from "node:path";
import { BrowserOnDemand } from "./BrowserOnDemand.ts";
import { type BrowserOptions, BrowserProcess } from "./BrowserProcess.ts";
import { type BrowserTab, closeTab, navigate } from "./BrowserTab.ts";
import type { SitePermission, SiteWindowOptions } from "./DesktopShell.ts";
import type { DevToolsSession } from "./DevToolsPipe.ts";
import { makeProfileFolder } from "./profileFolder.ts";
import { logIntoProxy, proxyAddress } from "./systemProxy.ts";
import { within } from "./within.ts";

type Options = Pick<BrowserOptions, "program" | "isHeadless" | "pageColor">;

type Permissions = NonNullable<SiteWindowOptions["permissions"]>;

/** How the browser calls what pages may ask for. */
const PERMISSIONS: Record<SitePermission, string[]> = {
  media: ["camera", "microphone"],
  geolocation: ["geolocation"],
  notifications: ["notifications"],
  midi: ["midi"],
  "clipboard-read": ["clipboard-read"],
};

const END_LIMIT_MS = 2000;
const PROXY_LIMIT_MS = 1000;

/**
 * The browser for pages that are not ours. Each time it runs it gets a profile of its own in `folder`, which is thrown
 * away with its last window, or at the next start of the application when this one is killed before.
 */
export function createSiteBrowser(folder: string, options: Options) {
  const leftOvers = remove(folder);
  process.once("exit", () => {
    // The last helpers of the browser still write there for a moment. What a slow one leaves goes at the next start.
    for (const end = Date.now() + END_LIMIT_MS; existsSync(folder) && Date.now() < end; ) {
      try {
        rmSync(folder, { recursive: true, force: true });
      } catch {}
    }
  });

  return new BrowserOnDemand(async () => {
    await leftOvers;
    const profileFolder = makeProfileFolder(join(folder, randomUUID()));
    const browser = await BrowserProcess.start({ ...options, profileFolder, showsSites: true });
    for (const name of Object.values(PERMISSIONS).flat()) {
      browser.pipe.browser.post("Browser.setPermission", { permission: { name }, setting: "denied" });
    }
    refuseRedirects(browser.pipe.browser);
    browser.ended.then(async () => {
      await remove(profileFolder);
      // Another profile may be in use by now.
      await rmdir(folder).catch(() => {});
    });
    // Without it the browser asks the user for the login.
    if (proxyAddress("HTTPS_PROXY")?.includes("@")) await learnLogin(browser).catch(() => {});
    return browser;
  });
}

/** Gives the pages of an origin what they need until the last window that wanted it for them has closed. */
export function createSitePermissions() {
  const origins: string[] = [];

  return ({ browser, closed }: BrowserTab, { origin, isAllowed }: Permissions) => {
    const names = (Object.keys(PERMISSIONS) as SitePermission[]).filter(isAllowed);
    const setAll = (setting: "granted" | "denied") => {
      for (const name of names.flatMap((allowed) => PERMISSIONS[allowed])) {
        browser.post("Browser.setPermission", { permission: { name }, setting, origin });
      }
    };
    origins.push(origin);
    setAll("granted");
    closed.then(() => {
      origins.splice(origins.indexOf(origin), 1);
      if (!origins.includes(origin)) setAll("denied");
    });
  };
}

/**
 * No server sends a page or one of its frames on to another program. The browser would ask the user about that, and ends
 * altogether when a frame is sent on to an address that its preferences refuse.
 */
function refuseRedirects(browser: DevToolsSession) {
  browser.on("Fetch.requestPaused", ({ requestId, request, responseHeaders = [] }) => {
    const location = responseHeaders.find(({ name }) => name.toLowerCase() === "location")?.value;
    const protocol = (location && URL.parse(location, request.url)?.protocol) || "https:";
    if (/^https?:$/.test(protocol)) browser.post("Fetch.continueRequest", { requestId });
    else browser.post("Fetch.failRequest", { requestId, errorReason: "Aborted" });
  });
  const patterns = [{ urlPattern: "*", resourceType: "Document", requestStage: "Response" } as const];
  browser.post("Fetch.enable", { patterns });
}

/**
 * A login that was given to one document serves all that the browser asks for, also parts of pages. This document exists
 * nowhere, but the proxy wants the login before it looks.
 */
async function learnLogin(browser: BrowserProcess) {
  const page = await browser.openHiddenPage();
  const { session } = page;
  logIntoProxy(session);
  session.on("Fetch.requestPaused", ({ requestId }) => session.post("Fetch.continueRequest", { requestId }));
  session.post("Fetch.enable", { handleAuthRequests: true });
  const answer = navigate(page, "https://korvan.invalid");
  await within(PROXY_LIMIT_MS, answer, "The proxy does not answer").catch(() => {});
  closeTab(page);
}

async function remove(folder: string) {
  try {
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  } catch (error) {
    console.error("[desktop] profile of a site not removed:", error);
  }
}
