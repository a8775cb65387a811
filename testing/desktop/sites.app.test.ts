/*
 * Checks how an ordinary site lives beside the application: when its window closes, what happens
 * on a reload, and what is left of its browser afterwards. The page reports to a local server by
 * the addresses it requests, so the tests judge it mostly from the list `requests`, while the main
 * process speaks through the printed output. Each test gets a new server and a new shell, so the
 * counts begin at nothing. The server has to listen before the shell starts, because its address
 * goes into the environment.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { SiteWindow } from "../../shell/desktop/DesktopShell.ts";
import { findBrowser } from "../../shell/desktop/findBrowser.ts";
import { browserPid } from "../driver/startApp.ts";
import { startShell } from "./startShell.ts";

/** Somebody else's page: it forbids framing, tells its server what it sees, and wants to keep its window. */
const SITE = `<!doctype html><title>Название сайта</title>
  <a style="position: fixed; inset: 0" href="/child" target="_blank">Комната</a>
  <script>
    addEventListener("beforeunload", (event) => event.preventDefault());
    addEventListener("keydown", ({ key }) => {
      // Impatient people click until something happens.
      if (key === "n") setInterval(() => (location.href = "/next"), 20);
    });
    fetch("/sees/" + typeof desktop);
    setInterval(() => fetch("/alive"), 100);
  </script>`;

declare global {
  var site: SiteWindow;
}

let app: Awaited<ReturnType<typeof startShell>>;
let server: Server;
let requests: (string | undefined)[];
let siteAddress: string;

beforeEach(async () => {
  requests = [];
  server = createServer((request, response) => {
    requests.push(request.url);
    response.setHeader("Content-Type", "text/html; charset=utf-8");
    response.setHeader("X-Frame-Options", "DENY");
    if (request.url === "/broken") response.statusCode = 502;
    if (request.url === "/login") response.writeHead(401, { "WWW-Authenticate": "Basic" });
    if (request.url === "/file") response.setHeader("Content-Disposition", "attachment");
    // Its scripts run, and the rest never comes.
    if (request.url === "/endless") return void response.write(SITE);
    // Such a page may be too busy to be asked.
    response.end(request.url === "/broken" ? "<script>while (performance.now() < 3000);</script>" : SITE);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  siteAddress = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  // It also plays a proxy that knows only plain requests.
  server.on("connect", ({ url }, client) => {
    // A browser that wants a tunnel through a proxy sends the host and port instead of a path.
    // They go into the same list, and the connection is dropped.
    requests.push(url);
    client.destroy();
  });
  // The server is named as proxy for plain requests only. The two variables for encrypted ones are
  // cleared, so that a setting of the machine can't change the result.
  const env = {
    TEST_SITE: siteAddress,
    http_proxy: siteAddress,
    HTTPS_PROXY: undefined,
    https_proxy: undefined,
  };
  app = await startShell({ display: "virtual", env });
});

afterEach(async () => {
  await app?.stop();
  server.closeAllConnections();
  server.close();
});

const POLL = { timeout: 40_000 };
const hand = (...action: string[]) => app.display?.hand(...action);
const happens = (event: string) => expect.poll(() => app.output(), POLL).toContain(event);
const times = (url: string) => requests.filter((request) => request === url).length;
const profiles = () => join(app.userDataFolder, "site-browser");

/** Empty for a process that has ended. */
function readCommandLine(pid: string) {
  try {
    // The parts of the command line are separated by null characters, which doesn't disturb a
    // search for text within one part.
    return readFileSync(`/proc/${pid}/cmdline`, "utf8");
  } catch {
    return "";
  }
}

/** Waits until the site runs after `action`, in front and with the name that we gave its window. */
async function startsAfter(action: () => unknown) {
  // The page sends the type of `desktop` in this address, so "undefined" also proves that it can't
  // see that object. The count is taken before the action, or a quick page could be missed.
  const before = times("/sees/undefined");
  await action();
  await expect.poll(() => times("/sees/undefined"), POLL).toBeGreaterThan(before);
  await expect.poll(() => hand("getactivewindow", "getwindowname"), POLL).toBe("Чужое");
}

async function staysAlive() {
  const before = times("/alive");
  // The page reports every 100 ms. At least four further reports show that it runs now, and not
  // only that it once did.
  await expect.poll(() => times("/alive"), POLL).toBeGreaterThan(before + 3);
}

test("a site runs apart from our pages, and the main process decides when its window closes", async () => {
  await startsAfter(() =>
    app.main(({ openSite }) => {
      // This variable lives in the main process and has nothing to do with the list of the same
      // name here. Requests 1 and 2 are prevented, and the third lets the window close.
      let requests = 0;
      openSite().on("close-requested", ({ prevent }) => {
        requests += 1;
        console.log(`close requested ${requests}`);
        if (requests < 3) prevent();
      });
    }),
  );

  // The page may go elsewhere without a question.
  const pressAndLook = () => {
    // Presses only until the first request for "/next" arrives, since each press starts another
    // interval in the page.
    if (!requests.includes("/next")) hand("key", "n");
    return requests;
  };
  await startsAfter(() => expect.poll(pressAndLook, POLL).toContain("/next"));
  expect(app.output()).not.toContain("close requested");
  // A press that came late leads on once more, and between two pages nobody hears a key.
  const isSettled = async () => {
    const before = times("/next");
    await staysAlive();
    return times("/next") === before;
  };
  // The page has settled when it reports itself alive several times while no further request for
  // "/next" comes in.
  await expect.poll(isSettled, POLL).toBe(true);

  hand("key", "alt+F4");
  await happens("close requested 1");
  await app.main(({ shell }) => shell.quit());
  // The second request comes from quitting, and preventing it calls off the quitting of the whole
  // application.
  await happens("close requested 2\nquit called off");
  await staysAlive();

  const [profile = ""] = readdirSync(profiles());
  // Has to be read while the browser still runs, because its folder is gone by the time its end is
  // checked.
  const browser = browserPid(join(profiles(), profile));
  expect(browser).not.toBeNull();
  hand("key", "alt+F4");
  await happens("close requested 3");
  await expect.poll(() => existsSync(profiles()), POLL).toBe(false);
  // Signal 0 is not delivered and only asks whether the process exists. ESRCH means that it
  // doesn't.
  expect(() => process.kill(browser ?? 0, 0)).toThrow("ESRCH");

  // A new site has to start although the browser and the folder of the first have both been
  // removed.
  await startsAfter(() => app.main(({ openSite }) => void openSite()));
});

test("whoever hits F5 by mistake loses no meeting, and the main process waits for no answer to that", async () => {
  await startsAfter(() =>
    app.main(({ openSite }) => {
      globalThis.site = openSite();
      site.on("close-requested", ({ prevent }) => {
        console.log("close requested");
        prevent();
      });
    }),
  );
  /** While the browser asks, the page stands still. */
  const asksAfterF5 = async () => {
    hand("key", "F5");
    const standsStill = async () => {
      const before = times("/alive");
      await sleep(1000);
      // Some ten reports would come in this second if the page were running, so none means that
      // the browser's question holds it up.
      return times("/alive") === before;
    };
    await expect.poll(standsStill, POLL).toBe(true);
  };
  await asksAfterF5();
  hand("key", "Escape");
  await staysAlive();
  // One request for the page in all: Escape has kept the meeting and nothing was loaded anew.
  expect(times("/")).toBe(1);
  // What the browser asked before is no answer to this.
  hand("key", "alt+F4");
  await happens("close requested");
  await staysAlive();

  await asksAfterF5();
  await startsAfter(() => hand("key", "Return"));

  await asksAfterF5();
  // Loads another address while the question still stands, and expects the new page to run without
  // anybody answering it.
  await startsAfter(() => app.main(() => void site.page.load(`${process.env.TEST_SITE}endless`)));
  // Splitting gives one part more than there are matches, so two parts mean one request. Neither
  // the reload nor the new address may have added to it.
  const closeRequests = () => app.output().split("close requested").length - 1;
  expect(closeRequests()).toBe(1);
  hand("key", "alt+F4");
  await expect.poll(closeRequests, POLL).toBe(2);
  await staysAlive();
});

test("a window that a site opens is reported and asks its server for nothing", async () => {
  await startsAfter(() => app.main(({ openSite }) => void openSite()));
  const clickAndLook = () => {
    // The link covers the whole page, so the click is sure to meet it. It is repeated because a
    // first one may come too early.
    hand("mousemove", "500", "400", "click", "1");
    return app.output();
  };
  await expect.poll(clickAndLook, POLL).toMatch(/window requested http:.*\/child\n/);
  await staysAlive();
  expect(requests).not.toContain("/child");
});

test("whoever closes the last window and opens another at once gets it, and no browser is left over", async () => {
  // It still looks for the running browser when that one has long ended.
  const program = join(app.homeFolder, "slow-browser");
  // Calls without "--no-first-run" wait a second before they reach the real browser, the others go
  // through at once.
  const wait = `case "$*" in *--no-first-run*) ;; *) sleep 1 ;; esac`;
  writeFileSync(program, `#!/bin/sh\n${wait}\nexec ${findBrowser(process.env, "linux")} "$@"\n`, {
    mode: 0o700,
  });
  await using slow = await startShell({
    display: app.display ?? "virtual",
    env: { KORVAN_BROWSER: program, TEST_SITE: siteAddress },
  });
  await slow.main(({ open, openSite, window }) => {
    const first = openSite();
    const stop = first.page.on("navigated", () => {
      // Stops listening first, so the steps below happen once. They all follow in one turn, which
      // leaves the old browser no time to end before the new windows are asked for.
      stop();
      first.destroy();
      openSite();
      window.destroy();
      open();
    });
  });
  // The first window, two sites and then the new window make it the fourth. Only the application's
  // own windows print this line.
  await expect.poll(slow.output, POLL).toContain("page loaded 4");
  await staysAlive();

  const browsers = () => {
    // Child processes of a browser carry "--type=", so leaving them out counts each browser once.
    // The folder of this run keeps other browsers on the machine out of the count.
    const isOurs = (text: string) =>
      text.includes(`--user-data-dir=${slow.homeFolder}`) && !text.includes("--type=");
    return readdirSync("/proc").filter((pid) => /^\d+$/.test(pid) && isOurs(readCommandLine(pid)));
  };
  // One for the application's own pages and one for the site.
  expect(browsers()).toHaveLength(2);
  slow.kill("SIGTERM");
  await expect.poll(browsers, POLL).toEqual([]);
});

test("what is no page of the site fails to load, unless the browser asks for a password first", async () => {
  await app.main(({ openSite }) => {
    for (const name of ["file", "broken", "login"]) {
      const load = openSite().page.load(process.env.TEST_SITE + name);
      // The file and the status 502 reject the load, while the 401 of "login" lets it go on, as
      // the user can still give a password.
      load.then(
        () => console.log(`goes on: ${name}`),
        (error) => console.log(`not loaded: ${error}`),
      );
    }
  });
  await happens("goes on: login");
  await happens("not loaded: FileAddress: The address leads to a file");
  await happens("not loaded: Error: The server answers with 502");
});

test("a site outlives the windows of the application, which can open anew, but not the application", async () => {
  await app.main(({ openSite, open, window }) => {
    openSite();
    setTimeout(() => window.close(), 1000);
    // For 2 seconds the site is the only window, which must not count as all windows closed. The
    // window opened then is the third.
    window.on("closed", () => setTimeout(open, 2000));
  });
  await happens("page loaded 3");
  await staysAlive();
  expect(app.output()).not.toContain("all windows closed");

  // SIGKILL can't be caught, so the application has no chance to remove the folder. The next start
  // with the same home folder has to do it.
  app.kill("SIGKILL");
  await app.ended;
  expect(existsSync(profiles())).toBe(true);
  await using _next = await startShell({ homeFolder: app.homeFolder });
  await expect.poll(() => existsSync(profiles()), POLL).toBe(false);
});

test("a proxy for plain requests gets no WebSocket of a meeting", async () => {
  await app.main(async ({ openSite }) => {
    const { page } = openSite();
    // A window begins with a page of the browser's own.
    await new Promise<void>((resolve) =>
      page.on("navigated", ({ url }) => url.startsWith("http:") && resolve()),
    );
    // The parameter is called `fail` but resolves the promise, so `run` ends as soon as the socket
    // fails. That is certain, since names under "invalid" are reserved and never exist.
    const connect = `new Promise((fail) => { new WebSocket("wss://korvan.invalid").onerror = () => fail(); })`;
    await page.run(connect, { limitMs: 40_000 });
  });
  // Had the browser tried the proxy, the server would have noted this host and port.
  expect(requests).not.toContain("korvan.invalid:443");
});
