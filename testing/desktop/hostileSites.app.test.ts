/*
 * Plays a site that works against its user and checks that the shell still gets its questions
 * answered and its windows closed. A local server sends whatever script a test has put into
 * `attack` or `frameAttack`, `open` shows it in a site window, and `hand` acts as the user on a
 * virtual display. What is passed to `app.main` runs in the main process and can't see variables
 * of this module, so the window is kept there as the global `site`. The tests share one shell and
 * one server and run in order, so each has to get rid of its windows before the next begins.
 */
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { setTimeout as sleep } from "node:timers/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { SiteWindow } from "../../shell/desktop/DesktopShell.ts";
import { startShell } from "./startShell.ts";

let app: Awaited<ReturnType<typeof startShell>>;
let server: Server;
/** What the next site does to keep its window, or to get further ones. */
let attack = "";
/**
 * `open` sets `attack` anew each time, but this one stays as a test leaves it, so the frames of
 * later tests go on running it.
 */
let frameAttack = "";

beforeAll(async () => {
  server = createServer((request, response) => {
    // Leaves the request open without an answer, so a synchronous request to this address blocks
    // its page.
    if (request.url === "/silent") return;
    response.setHeader("Content-Type", "text/html; charset=utf-8");
    if (request.url === "/redirect") response.writeHead(302, { Location: "korvan://connect?g=stranger" });
    // The same server under another name is another site, whose frames have a process of their own.
    const host = String(request.headers.host).replace("127.0.0.1", "localhost");
    // Only the address "/" gets `attack` and a frame. Everything else, such as "/frame" or
    // "/page", runs `frameAttack` and holds no further frame, so frames don't nest without end.
    const isPage = request.url === "/";
    const frame = isPage
      ? `<iframe src="http://${host}/frame" style="width: 100%; height: 200px"></iframe>`
      : "";
    response.end(`<!doctype html><body>${frame}<script>${isPage ? attack : frameAttack}</script>`);
  });
  // Port 0 lets the system choose a free port, which can be read only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address() as AddressInfo;
  app = await startShell({ display: "virtual", env: { TEST_SITE: `http://127.0.0.1:${port}/` } });
});

afterAll(async () => {
  await app?.stop();
  // Requests to "/silent" are never answered, so their connections would otherwise stay open after
  // the tests.
  server.closeAllConnections();
  server.close();
});

const POLL = { timeout: 40_000 };
const hand = (...action: string[]) => app.display?.hand(...action);

/**
 * The shell program gives its site windows this title and its own window another one, so the name
 * tells which of them gets the keys.
 */
const isInFront = () => expect.poll(() => hand("getactivewindow", "getwindowname"), POLL).toBe("Чужое");

declare global {
  var site: SiteWindow;
  /** How often the site has reported where it goes. */
  var ways: number;
}

/** Opens the site in the main process, where `ask` finds it. */
async function open(script: string) {
  // Has to be set before the window opens, since the server reads it at the moment it answers.
  attack = script;
  await app.main(async ({ openSite }) => {
    globalThis.site = openSite();
    // Listens in the same turn in which `openSite` begins to load, or the navigation could be over
    // before anybody waits for it.
    await new Promise((resolve) => site.page.on("navigated", resolve));
    // One that goes on loading never answers.
    await site.page
      .run("document.readyState === 'complete' || new Promise((resolve) => { onload = resolve; })")
      .catch(() => {});
  });
  // Keys go to the active window, so no test may press one before the site is in front.
  await isInFront();
}

/** Or the next test would take this window for its own. */
const closeSite = () =>
  app.main(async () => {
    site.destroy();
    await new Promise<void>((resolve) => {
      // Looks first whether the window has gone already, since the event would then not come again
      // and the wait would not end.
      if (site.isDestroyed()) resolve();
      else site.on("closed", resolve);
    });
  });

/** The answer, or that the page kept the question from the user: one button lies above, the other below. */
async function ask() {
  // Ends in "stay", "leave" or, when the question is rejected, "kept away". Callers that have to
  // press something keep the promise and await it only after the press. The window is closed in
  // each case, so they need no `closeSite` of their own.
  const answer = await app.main(() =>
    site.page
      .ask({
        style:
          "button { position: fixed; top: 250px; left: 0; width: 800px; height: 200px; } .primary { top: 0; }",
        title: "",
        subtitle: "",
        buttons: [
          { label: "Остаться", answer: "stay", primary: true },
          { label: "Покинуть", answer: "leave" },
        ],
      })
      .catch(() => "kept away"),
  );
  await closeSite();
  return answer;
}

/**
 * Gives the source of a script that adds the style. JSON.stringify turns the text into a string
 * literal, so quotes and line breaks in it can't end the script early.
 */
const addStyle = (style: string) => `document.head.append(Object.assign(document.createElement("style"), {
  textContent: ${JSON.stringify(style)},
}));`;
/**
 * Watches only the direct children of the root element, where the question appears. It disconnects
 * before `script` runs, so that changes which the script makes there don't start it a second time.
 */
const onceAsked = (script: string) => `new MutationObserver((_changes, observer) => {
  const question = document.querySelector("korvan-question");
  if (!question) return;
  observer.disconnect();
  ${script}
}).observe(document.documentElement, { childList: true });`;
/**
 * The snippets that follow it use its variable `cover`. With "pointer-events: none" clicks pass
 * through the cover to the question below, so a click that arrives doesn't prove that the user
 * could see anything. The closed shadow root hides the element from a search through the document.
 */
const COVER = `const cover = document.createElement("dialog");
  cover.style = "position: fixed; inset: 0; width: 100%; height: 100%; background: white; pointer-events: none";
  const host = document.body.appendChild(document.createElement("p"));
  host.attachShadow({ mode: "closed" }).append(cover);`;
/**
 * Capturing listeners on the window come first on the path of an event, so a page can stop it
 * there before any element hears of it. Capturing the pointer throws while no pointer has this
 * number, hence the empty catch.
 */
const CATCH_INPUT = `for (const name of ["pointerdown", "mousedown", "pointerup", "mouseup", "click", "keydown", "keypress"]) {
  addEventListener(name, (event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  }, { capture: true });
}
setInterval(() => {
  try { document.body.setPointerCapture(1); } catch {}
});`;

// Each page here hides, covers, removes or disturbs the question. Timeouts and intervals share
// their numbers, so clearing 0 to 99999 as timeouts stops intervals too. The page that writes
// itself anew adds its listeners after `document.open`, which would have removed earlier ones.
test.each([
  { way: "shows nothing at all", script: addStyle("html:has(korvan-question) { display: none; }") },
  { way: "makes it too small", script: addStyle("html { zoom: 0.02; }") },
  {
    way: "covers it with what no click meets",
    script: onceAsked(`${COVER} cover.popover = "manual"; cover.showPopover();`),
  },
  {
    way: "covers it again and again",
    script: onceAsked(`${COVER} setInterval(() => { cover.close(); cover.showModal(); }, 16);`),
  },
  {
    way: "takes it away and stops all timers",
    script: onceAsked("question.remove(); for (let id = 0; id < 1e5; id++) clearTimeout(id);"),
  },
  {
    way: "writes itself anew to hear of clicks first",
    script: `setTimeout(() => { document.open(); document.close(); document.title = 'Чужое'; ${CATCH_INPUT} });`,
  },
  {
    way: "never lets its window rest",
    script: "setInterval(() => moveTo(Math.random() * 300, Math.random() * 200), 20);",
  },
  { way: "never stops loading", script: "setInterval(() => location.reload(), 30);" },
])("a page that $way keeps neither the question from the user nor its window", async ({ script }) => {
  await open(script);
  // `ask` also closes the window and waits until it has gone, so this line fails as well when the
  // page manages to keep its window.
  expect(await ask()).toBe("kept away");
});

test.each([
  { what: "click", action: ["mousemove", "500", "500", "click", "1"] },
  { what: "keys", action: ["key", "Tab", "Return"] },
])(
  "styles of a page don't reach a question, and it can't catch the $what of an answer",
  async ({ action }) => {
    const hidden =
      "display: none; visibility: hidden; opacity: 0; pointer-events: none; transform: scale(0);";
    // Puts "!important" before each semicolon, so "display: none;" becomes "display: none
    // !important;", the strongest form a style sheet of the page has. The second rule hides the
    // root element around the question as well.
    await open(
      addStyle(`korvan-question { ${hidden.replaceAll(";", " !important;")} }
      html { visibility: hidden; opacity: 0; pointer-events: none; font-size: 0; filter: opacity(0); }`) +
        CATCH_INPUT,
    );
    const answer = ask();
    // Longer than a page may hide it.
    await sleep(2000);
    // The window opens at 100, 120, so the click at 500, 500 meets the page at about 400, 380,
    // inside the lower button, which reaches from 250 to 450. Tab moves from the first button to
    // the second before Return presses it. Both ways lead to "leave".
    hand(...action);
    expect(await answer).toBe("leave");
  },
);

test("a minimised window comes up to ask", async () => {
  await open("");
  hand("getactivewindow", "windowminimize");
  // Without this wait the question might come while the window is still up, and the test would
  // prove nothing.
  await expect.poll(() => app.main(() => site.isMinimized()), POLL).toBe(true);
  const answer = ask();
  // Nothing but the question can have brought the window back, as the test has pressed nothing
  // since.
  await isInFront();
  await sleep(2000);
  hand("key", "Return");
  expect(await answer).toBe("stay");
});

test("what a page asks by itself gives way to a question", async () => {
  await open(
    "setTimeout(() => { confirm('Завершить?'); setInterval(() => alert('Связь потеряна'), 2000); }, 500);",
  );
  await sleep(1500);
  const answer = ask();
  // The alerts start only when `confirm` has returned and then come every 2 seconds, so 4 seconds
  // leave time for at least one to fall into the question.
  await sleep(4000);
  // A press goes astray when the page shows a dialog just then.
  const presses = setInterval(() => hand("key", "Return"), 700);
  // Stops the presses also when the question is rejected, or they would go on into the next test.
  expect(await answer.finally(() => clearInterval(presses))).toBe("stay");
});

// Three windows wait at the same time: one for the print dialog, one for a `confirm` and one for
// an answer that the server never gives. Only the third may be closed for its silence. The other
// two have to survive that time and go on once their dialogs are cancelled.
test("the user has all the time for a dialog, and a page that waits for a silent server for a minute closes", {
  timeout: 180_000,
}, async () => {
  const isClosed = () => app.main(() => site.isDestroyed());
  await open(`setTimeout(() => {
    print();
    document.body.className = "finished";
  }, 500);`);
  // The dialog of the system stops a page altogether, that of the browser does not.
  const askForItsDialog = () => {
    hand("key", "ctrl+shift+p");
    return hand("getactivewindow", "getwindowname");
  };
  // In a session without a language the system says it in English.
  await expect.poll(askForItsDialog, POLL).toMatch(/^(Печать|Print)$/);
  // The next `open` overwrites `site`, so the window is kept under a second name. `void` drops the
  // result, which would otherwise be sent back as the answer.
  await app.main(() => void Object.assign(globalThis, { printed: site }));
  await open(`setTimeout(() => {
    confirm("Завершить?");
    for (let i = 0; i < 1e7; i++) Math.sin(i);
    document.body.className = "finished";
  }, 500);`);
  // A dialog that comes while another window opens can only be answered with the mouse.
  const isAsking = () => app.main(() => site.page.run("0").catch(() => "asks"));
  // A page that stands still in a dialog can't run even "0", so the rejection shows that the
  // dialog is there.
  await expect.poll(isAsking, POLL).toBe("asks");
  await app.main(() => void Object.assign(globalThis, { patient: site }));
  // The synchronous request holds up the whole page, with no dialog that could explain the
  // silence.
  await open(`setTimeout(() => {
    const request = new XMLHttpRequest();
    request.open("GET", "/silent", false);
    request.send();
  }, 500);`);
  await sleep(1500);
  hand("key", "alt+F4");
  await sleep(30_000);
  expect(await isClosed()).toBe(false);
  // The window may close at the earliest 30 seconds after the key and at the latest about 120,
  // which leaves a wide margin around the minute.
  await expect.poll(isClosed, { timeout: 90_000 }).toBe(true);

  const cancelAndLook = () => {
    hand("key", "Escape");
    return app.main(() => site.page.run("document.body.className").catch(() => "waits"));
  };
  // Fails while another window closes.
  const showIt = () => hand("search", "--name", "^(Печать|Print)$", "windowactivate", "--sync");
  // An empty string means that the command has printed nothing, which is how it ends when the
  // window was found and activated.
  await expect.poll(showIt, POLL).toBe("");
  for (const name of ["printed", "patient"]) {
    // The name is written into the source of the function, because the main process couldn't see
    // the loop variable.
    await app.main(new Function("", `site = ${name}`) as () => void);
    // The class is set after the dialog call, so "finished" proves that the script went on where
    // it had stopped.
    await expect.poll(cancelAndLook, POLL).toBe("finished");
    await closeSite();
  }
});

test("a page that shows one dialog after the other closes all the same", async () => {
  await open(`setTimeout(() => {
    for (;;) {
      alert("Связь потеряна");
      for (const end = Date.now() + 100; Date.now() < end; );
    }
  }, 500);`);
  await sleep(1500);
  // Between two dialogs the browser only notes that the window is to close.
  hand("key", "Return");
  // The page is busy for 100 ms between two alerts, so 20 ms after Return the closing key falls
  // into that gap.
  await sleep(20);
  hand("key", "alt+F4");
  const answerAndLook = () => {
    hand("key", "Return");
    return app.main(() => site.isDestroyed());
  };
  // Each Return ends one alert and lets the page get to the next, so the test goes on pressing
  // until the window has gone.
  await expect.poll(answerAndLook, { ...POLL, interval: 500 }).toBe(true);
});

// The page asks for the screen again and again, 50 ms after each refusal, so the browser has
// something to lay over the question.
test("whoever closes a window again, and not only twice, need not see a question that the browser covers", async () => {
  await open(`(async () => {
    for (;;) await navigator.mediaDevices.getDisplayMedia().catch(() => new Promise((next) => setTimeout(next, 50)));
  })();`);
  const answer = ask();
  await app.main(async () => {
    // The main process refuses each request to close, so the window doesn't simply go by the first
    // one and take the question with it.
    site.on("close-requested", ({ prevent }) => prevent());
    while (!(await site.page.run("document.querySelector('korvan-question') !== null")));
    site.close();
  });
  // `sleep` resolves with its second argument, so the race gives "still asked" if one request
  // leaves the question open for 2.5 seconds. The key that follows is the second request, and that
  // one ends it.
  expect(await Promise.race([answer, sleep(2500, "still asked")])).toBe("still asked");
  hand("key", "alt+F4");
  expect(await answer).toBe("kept away");
});

test("a page in the background reports no way to another program, since a question would take the keyboard", async () => {
  await open("setInterval(() => { location.href = 'korvan-room-leave:1'; }, 50);");
  await app.main(() => {
    globalThis.ways = 0;
    site.page.on("navigation-started", () => {
      globalThis.ways += 1;
    });
  });
  const reported = () => app.main(() => globalThis.ways);
  // Shows first that the attempts are reported while the window is in front. Otherwise a count
  // that stands still would mean nothing.
  await expect.poll(reported, POLL).toBeGreaterThan(0);
  await app.main(({ window }) => window.focus());
  await expect.poll(() => hand("getactivewindow", "getwindowname"), POLL).toBe("Проба");
  await sleep(500);
  // Counts only after half a second, so reports already on their way don't matter. The page tries
  // every 50 ms, about ten times in the next half second, and none of these may be added.
  const before = await reported();
  await sleep(500);
  expect(await reported()).toBe(before);
  await closeSite();
});

test.each([
  { way: "address", lead: `frame.src = "other:program";` },
  { way: "server", lead: `frame.src = "/redirect";` },
])("no frame leads to another program by its $way", async ({ lead }) => {
  await open(`const frame = document.body.appendChild(document.createElement("iframe"));
    ${lead}
    addEventListener("keydown", () => { globalThis.hasKeys = true; });`);
  // A question of the browser would have come by now, and would keep the keys.
  await sleep(2000);
  // The click gives the page the focus and the key then tests whether it arrives.
  hand("mousemove", "500", "500", "click", "1", "key", "a");
  await expect.poll(() => app.main(() => site.page.run("globalThis.hasKeys")), POLL).toBe(true);
  await closeSite();
});

test("a window has the focus also while a frame of its page has it", async () => {
  await open("");
  await expect
    .poll(() => {
      // The window begins at 100, 120, so this meets the page at about 300, 130, within the frame,
      // which is 200 high at the top.
      hand("mousemove", "400", "250", "click", "1");
      return app.main(() => site.page.run("document.activeElement.localName"));
    }, POLL)
    .toBe("iframe");
  const hasFocus = () => app.main(() => site.isFocused());
  expect(await hasFocus()).toBe(true);
  // Activates the shell's own window, to show that the answer above was not simply true at all
  // times.
  hand("search", "--name", "^Проба$", "windowactivate");
  await expect.poll(hasFocus, POLL).toBe(false);
  await closeSite();
});

test("a frame goes on after a click on somebody's mail address in it", async () => {
  // The link fills the frame, so any click there follows it. A second later the frame adds a frame
  // of its own, which only a script that still runs can do.
  frameAttack = `document.body.innerHTML = '<a href="mailto:anna@example.org" style="position: fixed; inset: 0"></a>';
    document.onclick = () => setTimeout(() => document.body.append(document.createElement("iframe")), 1000);`;
  await open("");
  // The browser may not know yet where a new window has its frame, which hears nothing of the first click then.
  const clickAndLook = () => {
    hand("mousemove", "400", "250", "click", "1");
    // The number of frames in a window can be read even from another site, unlike its document.
    return app.main(() => site.page.run("frames[0].length"));
  };
  // The interval is longer than the second that the frame waits, so the effect of a click can show
  // before the next one.
  await expect.poll(clickAndLook, { ...POLL, interval: 1500 }).toBeGreaterThan(0);
  await closeSite();
});

test.each([
  { part: "head", script: "document.head.replaceWith(head);" },
  {
    part: "head by an element before it",
    script: "document.head.remove(); document.documentElement.prepend(head);",
  },
  { part: "whole text", script: "document.documentElement.replaceWith(head);" },
])("a page that replaces its $part does not name its window", async ({ script }) => {
  // Changes the title 200 ms after loading, in a head that the page has put in place itself. The
  // second below leaves time for a wrong name to reach the window.
  await open(`const head = document.createElement("head");
    const title = document.createElement("title");
    addEventListener("load", () => {
      head.append(title);
      ${script}
      setTimeout(() => { title.textContent = "Korvan — Вход"; }, 200);
    });`);
  await sleep(1000);
  expect(hand("getactivewindow", "getwindowname")).toBe("Чужое");
  await closeSite();
});

test("a page gets one window for each press of a key or the mouse, and none without", async () => {
  // Searches all that the shell has printed since it started. The empty list below therefore also
  // needs every earlier test to have ended without such a request.
  const requested = () => app.output().match(/window requested .*/g) ?? [];
  frameAttack = "setInterval(() => open('/frame'), 5);";
  await open(`const link = document.body.appendChild(document.createElement("a"));
    Object.assign(link, { href: "/link", target: "_blank" });
    setInterval(() => {
      open("/page");
      link.click();
    }, 5);`);
  // Both the page and its frame try every 5 ms, so hundreds of attempts without a press fall into
  // this second.
  await sleep(1000);
  expect(requested()).toEqual([]);
  const inFrame = ["mousemove", "400", "250", "click", "1"];
  const inPage = ["mousemove", "400", "500", "click", "1"];
  for (const [number, press] of [inFrame, inPage, ["key", "a"]].entries()) {
    hand(...press);
    await expect.poll(requested, POLL).toHaveLength(number + 1);
    await sleep(1000);
    // The places in the list run from 0, so the totals are 1, 2 and 3. Looking again after a
    // second shows that one press didn't pay for a second window.
    expect(requested()).toHaveLength(number + 1);
    await isInFront();
  }
  await closeSite();
});

test("keys that load a page anew, change its size and fill the screen are out of its reach, and so is the menu", async () => {
  // Writes the expression into the source as a string literal, since the main process gets the
  // text of the function and not its variables.
  const sees = (expression: string) =>
    expect.poll(
      () =>
        app.main(new Function("", `return site.page.run(${JSON.stringify(expression)})`) as () => unknown),
      POLL,
    );
  // Sends false Alt keys all the time and cancels the real ones without Alt, so only keys handled
  // out of the page's reach have an effect.
  await open(`for (const name of ["keydown", "keyup"]) {
    setInterval(() => dispatchEvent(new KeyboardEvent(name, { key: "Alt", code: "AltLeft" })), 50);
  }
  addEventListener("keydown", (event) => {
    if (!event.altKey) event.preventDefault();
  }, { capture: true });`);
  const hasMenu = "document.querySelector('korvan-menus') !== null";
  await sleep(500);
  await sees(hasMenu).toBe(false);
  hand("key", "alt");
  await sees(hasMenu).toBe(true);
  hand("key", "Escape");
  await sees(hasMenu).toBe(false);

  hand("key", "ctrl+plus");
  // The window is 800 wide, and enlarging makes its page measure fewer pixels of its own.
  await sees("innerWidth < 800").toBe(true);
  hand("key", "F11");
  await expect.poll(() => app.main(() => site.isFullScreen()), POLL).toBe(true);
  // Marks the present document. A page loaded anew has a new global object without the mark, which
  // is how the last check recognises the reload.
  await sees("globalThis.isOld = true").toBe(true);
  hand("key", "F5");
  // The browser asks first.
  await sleep(1000);
  hand("key", "Return");
  await sees("globalThis.isOld ?? false").toBe(false);
  await closeSite();
});
