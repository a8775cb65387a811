import { randomUUID } from "node:crypto";
import { existsSync, rmSync } from "node:fs";
import { rm, rmdir } from "node:fs/promises";
import { join } from "node:path";
import { BrowserOnDemand } from "./BrowserOnDemand.ts";
import { type BrowserOptions, BrowserProcess } from "./BrowserProcess.ts";
import { type BrowserTab, navigate } from "./BrowserTab.ts";
import type { SitePermission, SiteWindowOptions } from "./DesktopShell.ts";
import type { DevToolsSession } from "./DevToolsPipe.ts";
import { makeProfileFolder } from "./profileFolder.ts";
import { proxyLogins } from "./systemProxy.ts";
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
const SILENCE = "The proxy does not answer";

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
    watchRequests(browser.pipe.browser);
    browser.ended.then(async () => {
      await remove(profileFolder);
      // Another profile may be in use by now.
      await rmdir(folder).catch(() => {});
    });
    // Without it the browser asks the user.
    if (proxyLogins().length > 0) await within(PROXY_LIMIT_MS, learnLogin(browser), SILENCE).catch(() => {});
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

/** What is watched comes to this process with all that it sends, so the parts of pages are not, nor what they upload. */
function watchRequests(browser: DevToolsSession) {
  const logins = proxyLogins();
  const hasLogin = logins.length > 0;
  const documents = { urlPattern: "*", resourceType: "Document" } as const;
  const answers = { ...documents, requestStage: "Response" } as const;
  refuseRedirects(browser);
  logIntoProxy(browser, logins);
  browser.post("Fetch.enable", {
    patterns: hasLogin ? [answers, documents] : [answers],
    handleAuthRequests: hasLogin,
  });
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
}

/** The browser takes the proxy from the system's variables, but not the login. */
function logIntoProxy(browser: DevToolsSession, logins: ReturnType<typeof proxyLogins>) {
  const served = new Set<string>();
  browser.on("Fetch.authRequired", ({ requestId, authChallenge: { source, origin } }) => {
    const isNew = source === "Proxy" && !served.has(requestId);
    const login = isNew && logins.find((known) => known.origin === origin);
    served.add(requestId);
    const authChallengeResponse = login
      ? { response: "ProvideCredentials" as const, username: login.username, password: login.password }
      : { response: "Default" as const };
    browser.post("Fetch.continueWithAuth", { requestId, authChallengeResponse });
  });
}

/**
 * The browser uses a login that one document was given for everything else, too. This document exists nowhere, but the
 * proxy wants the login before it looks.
 */
async function learnLogin(browser: BrowserProcess) {
  const page = await browser.openHiddenPage();
  await navigate(page, "https://korvan.invalid").catch(() => {});
  browser.pipe.browser.post("Target.closeTarget", { targetId: page.targetId });
}

async function remove(folder: string) {
  try {
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  } catch (error) {
    console.error("[desktop] profile of a site not removed:", error);
  }
}
