/*
 * Drives the shell with a real browser on a virtual display. Each test gets a fresh application in
 * `app` and reaches it in three ways: code run in the page through `mainPage`, code run in the
 * application's own process through `main`, and keys and pointer moves through `hand`, which come
 * from the display as a user's do. What happened is mostly read from the output, where events
 * stand as lines. Functions given to `main` or `evaluate` run in another process, so they cannot
 * use variables of the test.
 */
import { once } from "node:events";
import { readFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { afterEach, beforeEach, expect, onTestFinished, test } from "vitest";
import { WAYLAND_APP_ID, WINDOW_CLASS } from "../../shell/desktop/BrowserProcess.ts";
import { startShell } from "./startShell.ts";

/**
 * Shared by all tests here and replaced before each, so they have to run one after another.
 */
let app: Awaited<ReturnType<typeof startShell>>;

beforeEach(async () => {
  app = await startShell({ display: "virtual" });
  // A page that has answered has its menus.
  await app.main(() => {});
  // Without the focus it would hear no keys.
  await happens("focused 1");
});
// The question mark covers a first start that failed and left nothing to stop.
afterEach(() => app?.stop());

const POLL = { timeout: 15_000 };
/**
 * The output is kept from the start on, so this is also content with an event from earlier in the
 * test. Where a repetition matters, `timesOf` counts.
 */
const happens = (event: string) => expect.poll(() => app.output(), POLL).toContain(event);
const timesOf = (event: string) => app.output().split(`${event}\n`).length - 1;
/**
 * Gives back what the command printed as plain text and not as a promise, so calls without `await`
 * still run in order.
 */
const hand = (...action: string[]) => app.display?.hand(...action);
const press = (...keys: string[]) => hand("key", "--delay", "60", ...keys);
const activeWindow = () => hand("getactivewindow", "getwindowname");

test("requests and events cross unchanged, also those sent before the page could listen", async () => {
  const answers = await app.mainPage.evaluate(async () => {
    // 0.1 has no exact value in 32 bits, and 3e38 is close to the largest one, about 3.4e38, so a
    // detour through a coarser format would show.
    const samples = new Float32Array([0.1, -1, 3e38]);
    // Things that an encoding can trip over: a NUL, a word that could be taken for a marker of
    // samples, a line separator, and half of a surrogate pair, which UTF-8 cannot express.
    const text = "\0float32:\u2028\ud800";
    const request = { samples, text, nothing: null, missing: undefined };
    const reply = (await desktop.invoke("echo", request)) as { payload: typeof request; pageId: number };
    const { payload, pageId } = reply;
    // Compared in the page, because the way back to the test could itself change the array or the
    // text. `missing` is absent from the expected names, as it would be after JSON, while
    // `nothing` stays as null.
    return {
      isSame: payload.samples instanceof Float32Array && payload.samples.join() === samples.join(),
      names: Object.keys(payload),
      hasSameText: payload.text === text,
      pageId,
      failures: await Promise.all(
        ["fail", "unknown"].map((name) => desktop.invoke(name).catch((error) => error.message)),
      ),
      leaks: Object.getOwnPropertyNames(window).filter((name) => /^(korvan|receive$)/.test(name)),
    };
  });
  expect(answers).toEqual({
    isSame: true,
    names: ["samples", "text", "nothing"],
    hasSameText: true,
    pageId: 1,
    failures: [
      "Error invoking remote method 'fail': Error: Нет такой статьи",
      "Error invoking remote method 'unknown': Error: no handler is registered",
    ],
    leaks: [],
  });

  const second = await app.waitForWindow(() =>
    app.main(({ open, channels }) => {
      // The messages leave in the same turn in which the window is opened, so its page cannot be
      // listening yet. They have to be kept for it and arrive in order.
      const window = open("korvan-tab=%7B%22name%22%3A%22hub%22%7D");
      for (const count of [1, 2, 3]) window.page.send(channels.early, count);
    }),
  );
  await expect.poll(() => second.evaluate(() => desktop.early), POLL).toEqual([1, 2, 3]);
  expect(new URL(second.url()).hash).toBe("#korvan-tab=%7B%22name%22%3A%22hub%22%7D");
});

test("menus work by keyboard and give the focus back", async () => {
  const { mainPage: page, main } = app;
  await page.click("textarea");
  // Neither the developer tools nor another window of the browser come up and take the next keys.
  press("F12", "ctrl+n");
  press("alt", "Right", "Down", "Return");
  const selectionEnd = () => page.evaluate(() => document.querySelector("textarea")?.selectionEnd);
  await expect.poll(selectionEnd, POLL).toBe("Первый второй".length);
  await page.evaluate(() => addEventListener("copy", () => desktop.send("note", "copied by the page")));
  // Enter leads into a menu, and a held one does not choose «Выход» there.
  press("alt");
  hand("keydown", "Return", "sleep", "1", "keyup", "Return");
  press("Right", "Down", "Return");
  await happens("copied by the page");
  // The clipboard holds the whole text only if the first choice from the menu selected everything
  // and the second copied it.
  await expect.poll(() => main(({ shell }) => shell.clipboard.readText()), POLL).toBe("Первый второй");

  // The page comes first; what it leaves alone belongs to the menu.
  await page.evaluate(() =>
    addEventListener("keydown", (event) => {
      // F5 is claimed by the page and F11 is not. Keys are handled in order, so once full screen
      // is reported, F5 has been dealt with, and the page must still have been loaded just once.
      if (event.key === "F5") event.preventDefault();
    }),
  );
  press("F5", "F11");
  await happens("full screen true 1");
  expect(timesOf("page loaded 1")).toBe(1);
  press("ctrl+r");
  await expect.poll(() => timesOf("page loaded 1"), POLL).toBe(2);
});

test("a menu bar that nobody wanted keeps nothing from the text, and a second Alt closes it", async () => {
  const { mainPage: page } = app;
  const text = page.locator("textarea");
  const bar = page.locator("korvan-menus");
  await text.fill("");
  // Each key is typed while the bar is open and must both close it and reach the text: "x", "x ",
  // "x y", then "x " after BackSpace, and "x z".
  for (const key of ["x", "space", "y", "BackSpace", "z"]) {
    press("alt");
    await bar.waitFor({ state: "attached" });
    press(key);
    await bar.waitFor({ state: "detached" });
  }
  expect(await text.inputValue()).toBe("x z");
  // With the bar still there, this would open a menu.
  press("alt", "alt", "Return");
  await expect.poll(() => text.inputValue(), POLL).toBe("x z\n");
});

test("Ctrl+F opens the browser's own search", async () => {
  const { mainPage: page } = app;
  await page.evaluate(`document.body.insertAdjacentHTML("beforeend", "<p>Договор № 1187</p>")`);
  const find = () => {
    // It opens at its own pace, and looks for fewer than four letters only after a while.
    hand("key", "--delay", "400", "ctrl+f", "1", "1", "8", "7", "Escape");
    // When the search is closed, the browser leaves what it found selected, so the selection tells
    // that the search worked. Each poll types the whole sequence anew.
    return page.evaluate(() => String(getSelection()));
  };
  await expect.poll(find, POLL).toBe("1187");
});

test("a field for numbers takes what the context menu pastes", async () => {
  const { mainPage: page, main } = app;
  // "context menu " has 13 characters, and the JSON behind them describes the menu. As long as no
  // menu was reported, "{}" matches nothing that is expected.
  const lastMenu = () =>
    main(({ events }) => events.findLast((event) => event.startsWith("context menu"))?.slice(13) ?? "{}");
  await main(({ events }) => events.splice(0));
  await page.evaluate(() => {
    document.body.innerHTML = '<input type="number" value="42">';
    return navigator.clipboard.writeText("60");
  });
  // With 42 selected the menu can offer to cut, and the pasted 60 replaces it. Without the
  // selection the digits would stand side by side.
  await page.press("input", "Control+A");
  await page.click("input", { button: "right", position: { x: 10, y: 10 } });
  await expect
    .poll(async () => JSON.parse(await lastMenu()), POLL)
    .toMatchObject({ canCut: true, canPaste: true });
  press("Up", "Return");
  await expect.poll(() => page.inputValue("input"), POLL).toBe("60");
  // Otherwise the menu of the right click would pass for the one that Shift+F10 should open.
  await main(({ events }) => events.splice(0));
  press("shift+F10");
  await expect.poll(async () => JSON.parse(await lastMenu()), POLL).toMatchObject({ canPaste: true });
});

test("the middle button pastes only into the field that it is pressed on", async () => {
  const { mainPage: page } = app;
  const text = page.locator("textarea");
  // The double click selects "Первый", which X11 keeps for the middle button. End then drops the
  // selection and puts the cursor behind the text, without changing what would be pasted.
  await text.dblclick({ position: { x: 10, y: 10 } });
  await text.press("End");
  // As a tab does: the cursor stays where it is.
  await page.evaluate(() =>
    addEventListener("mousedown", (event) => event.target === document.body && event.preventDefault()),
  );
  // Pressed outside the field, the button must not paste at the cursor; the "!" shows that the
  // cursor is still at the end and nothing came before it.
  await page.click("body", { button: "middle", position: { x: 400, y: 10 } });
  await text.press("!");
  expect(await text.inputValue()).toBe("Первый второй!");
  // This lands behind the first letter: "П", then the pasted "Первый", then "ервый второй!".
  await text.click({ button: "middle", position: { x: 10, y: 10 } });
  await expect.poll(() => text.inputValue(), POLL).toBe("ППервыйервый второй!");
});

test("the page stays, and what leads elsewhere is reported", async () => {
  const { mainPage: page, main } = app;
  for (const name of ["страница", "окно", "письмо"]) await page.click(`text=${name}`);
  await page.click("text=страница", { button: "middle" });
  await page.evaluate(() => {
    window.open("https://example.org/script");
  });
  // The click on «письмо» must leave no entry: the list goes from the link to a window straight to
  // the middle click.
  const led = () => main(({ events }) => events.filter((event) => /navigation|requested/.test(event)));
  await expect
    .poll(led, POLL)
    .toEqual([
      "navigation https://example.org/page",
      "window requested https://example.org/window",
      "window requested https://example.org/page",
      "window requested https://example.org/script",
    ]);
  expect(page.url()).toBe("https://app.korvan.invalid/#korvan-tab=%7B%7D");
  expect(app.pages()).toHaveLength(1);
});

test("the browser under a page reaches nobody, not even on this computer", async () => {
  const requests: unknown[] = [];
  // It only notes requests and answers none, so a connection that did get through would show in
  // `requests`.
  const server = createServer((request) => requests.push(request.url)).listen(0, "127.0.0.1");
  onTestFinished(() => void server.close());
  await once(server, "listening");
  const { port } = server.address() as AddressInfo;
  const devTools = await app.mainPage.context().browser()?.newBrowserCDPSession();
  const page = await devTools?.send("Target.createTarget", {
    url: `http://127.0.0.1:${port}/`,
    hidden: true,
  });
  const title = async () => (await devTools?.send("Target.getTargetInfo", page))?.targetInfo.title;
  // A page that failed to load is titled with its host. Waiting for that title shows that the
  // attempt is over; before, an empty list would prove nothing.
  await expect.poll(title, POLL).toBe("127.0.0.1");
  expect(requests).toEqual([]);
});

test("a page that is zoomed in fills its window", async () => {
  await app.mainPage.evaluate(() =>
    addEventListener("click", ({ clientX, clientY }) => {
      // The window reaches from 60, 80 to 960, 680, so the pointer at 940, 660 is 20 pixels from
      // both edges, or 16 units of the page at a scale of 1.25. If the page filled only a part of
      // the window, the click would miss it or fall outside this corner.
      const isCorner = clientX > innerWidth - 40 && clientY > innerHeight - 40;
      desktop.send("note", `zoomed ${devicePixelRatio}, corner ${isCorner}`);
    }),
  );
  press("ctrl+equal", "ctrl+equal");
  await expect
    .poll(() => {
      // The two presses lead from 1 over 1.1 to 1.25, but not at once, so the click is repeated
      // until the page reports the final scale.
      hand("mousemove", "940", "660", "click", "1");
      return app.output();
    }, POLL)
    .toContain("zoomed 1.25, corner true");
});

test("Ctrl and the wheel enlarge nothing in a window without the focus", async () => {
  const { mainPage: page, main } = app;
  const second = await app.waitForWindow(() => main(({ open }) => void open()));
  await happens("focused 2");
  // The windows would overlap where the wheel is turned. Moved to 500, the second one leaves the
  // point 200, 400 to the first.
  await second.evaluate(() => moveTo(500, 200));
  // Or the page would always believe that it has the focus.
  const protocol = await page.context().newCDPSession(page);
  await protocol.send("Emulation.setFocusEmulationEnabled", { enabled: false });
  await page.evaluate(() =>
    addEventListener("wheel", ({ ctrlKey }) => {
      // Reports that the wheel did arrive with Ctrl and without the focus. Without this proof, an
      // unchanged scale could just mean that nothing had reached the page.
      if (ctrlKey && !document.hasFocus()) desktop.send("note", "turned the wheel");
    }),
  );
  await expect
    .poll(() => {
      // Button 4 is one step of the wheel upwards under X11.
      hand("mousemove", "200", "400", "keydown", "ctrl", "click", "4", "click", "4", "keyup", "ctrl");
      return app.output();
    }, POLL)
    .toContain("turned the wheel");
  expect(await page.evaluate(() => devicePixelRatio)).toBe(1);

  // The page has heard of no key when the window gets the focus.
  hand(
    "keydown",
    "ctrl",
    "click",
    "1",
    "sleep",
    "0.5",
    "click",
    "4",
    "click",
    "4",
    "sleep",
    "0.5",
    "keyup",
    "ctrl",
  );
  // Both have to hold: the click brought the focus while Ctrl was already down, and the steps of
  // the wheel after it still enlarged nothing.
  expect(await page.evaluate(() => [document.hasFocus(), devicePixelRatio])).toEqual([true, 1]);
});

test("two fingers on a touchpad enlarge what one reads, also after a copy and a look at another window", async () => {
  const { mainPage: page, main } = app;
  const protocol = await page.context().newCDPSession(page);
  await protocol.send("Emulation.setFocusEmulationEnabled", { enabled: false });
  // Gives the scale reached by spreading and then pinches back. Twice 0.1 would be 0.2, below the
  // smallest scale of 1, so the next try starts from 1 again.
  const spread = async () => {
    const fingers = { x: 300, y: 200, gestureSourceType: "mouse" } as const;
    await protocol.send("Input.synthesizePinchGesture", { ...fingers, scaleFactor: 2 });
    const scale = await page.evaluate(() => visualViewport?.scale);
    await protocol.send("Input.synthesizePinchGesture", { ...fingers, scaleFactor: 0.1 });
    return scale;
  };
  // The browser reports a pinch as a wheel event with `ctrlKey` set, just like Ctrl and the wheel.
  // After a real Ctrl has come and gone, the two must still be told apart.
  press("ctrl+c");
  await expect.poll(spread, POLL).toBeCloseTo(2);

  const second = await app.waitForWindow(() => main(({ open }) => void open()));
  await happens("focused 2");
  // Closing the second window hands the focus back, and the pinch has to work again after that
  // change too.
  await second.close();
  await expect.poll(() => page.evaluate(() => document.hasFocus()), POLL).toBe(true);
  await expect.poll(spread, POLL).toBeCloseTo(2);

  // These would enlarge all pages, and for good.
  hand(
    "mousemove",
    "300",
    "300",
    "keydown",
    "ctrl",
    "sleep",
    "0.2",
    "click",
    "4",
    "click",
    "4",
    "keyup",
    "ctrl",
  );
  expect(await page.evaluate(() => devicePixelRatio)).toBe(1);
});

test("a scale that the browser has stored is forgotten, and nothing else", async () => {
  await app.main(({ shell }) => {
    // Delayed, so that the answer to `main` gets back before the process that gives it ends.
    setTimeout(() => shell.quit(), 100);
  });
  await app.ended;
  // Changed only after the end, since a running browser would write its own state over it.
  const file = join(app.userDataFolder, "browser/Default/Preferences");
  const preferences = JSON.parse(readFileSync(file, "utf8"));
  // The browser counts scale in powers of 1.2, so 2.2 stands for about 1.49. Had it been kept,
  // `devicePixelRatio` below would not be 1.
  const scale = { "app.korvan.invalid": { last_modified: "13443320110565176", zoom_level: 2.2 } };
  const partition = { ...preferences.partition, per_host_zoom_levels: { x: scale } };
  writeFileSync(file, JSON.stringify({ ...preferences, partition }));

  await using next = await startShell({ display: app.display ?? "none", homeFolder: app.homeFolder });
  expect(await next.mainPage.evaluate(() => devicePixelRatio)).toBe(1);
  expect(JSON.parse(readFileSync(file, "utf8"))).toMatchObject({ policy: preferences.policy });
});

test("a message box closes on Enter and gives the focus back", async () => {
  press("alt", "Left", "Down", "Return");
  await expect.poll(activeWindow, POLL).toBe("О программе");
  // Neither developer tools nor another window of the browser come up instead.
  press("F12", "ctrl+n");
  // The key is pressed again on each poll, because the box may not take keys yet when its title
  // already shows.
  await expect
    .poll(() => {
      press("Return");
      return app.output();
    }, POLL)
    .toContain("about closed");
  await expect.poll(activeWindow, POLL).toBe("Проба");
});

test("a message box that comes unasked takes nothing typed for an answer, and closes on Escape", async () => {
  await app.main(({ shell }) => {
    const box = { title: "Новость", message: "Проба", detail: "", button: "Перезапустить", isUnasked: true };
    // `main` must not wait for the answer, which comes only from the keys pressed below; the
    // output carries it to the test.
    void shell.showMessageBox(box).then((isPressed) => console.log(`pressed ${isPressed}`));
  });
  await expect.poll(activeWindow, POLL).toBe("Новость");
  await expect
    .poll(() => {
      // If x, the space bar or Return counted as an answer, "pressed true" would be printed. Only
      // Escape may close the box, and that yields false.
      press("x", "space", "Return", "Escape");
      return app.output();
    }, POLL)
    .toContain("pressed");
  expect(app.output()).toContain("pressed false");
});

test("a window waits while its user chooses files in another, and can call that off", async () => {
  const text = app.mainPage.locator("textarea");
  await text.focus();
  await app.main(async ({ window }) => {
    // The function arrives without the imports of this module, so it fetches what it needs from
    // the process itself.
    const { chmodSync, mkdtempSync, writeFileSync } = process.getBuiltinModule("node:fs");
    const folder = mkdtempSync(`${process.env.HOME}/bin-`);
    // Stands in for the file dialog and stays open far longer than the poll lasts, so only Escape
    // can bring the answer in time.
    writeFileSync(`${folder}/zenity`, "#!/bin/sh\nsleep 100");
    chmodSync(`${folder}/zenity`, 0o755);
    process.env.PATH = `${folder}:${process.env.PATH}`;
    const files = window.page.openFileDialog({ title: "Файлы", filters: [] });
    files.then((paths) => console.log(`files ${paths.length}`));
  });
  await expect
    .poll(() => {
      press("Escape");
      return app.output();
    }, POLL)
    .toContain("files 0");
  // `focus` left the cursor at the start, so the x lands before the text. It gets there only if
  // the window has stopped waiting and has its focus back.
  press("x");
  await expect.poll(() => text.inputValue(), POLL).toBe("xПервый второй");
});

test("a window comes where it is asked to, also after one that was closed maximised", async () => {
  // Asked for 400 by 300, the window stops at its smallest size of 680 by 500.
  hand("getactivewindow", "windowsize", "400", "300");
  await expect
    .poll(() => app.main(({ window }) => window.bounds()), POLL)
    .toMatchObject({ width: 680, height: 500 });
  await app.main(({ window }) => window.maximize());
  await happens("maximized 1");
  await app.main(({ shell }) => {
    setTimeout(() => shell.quit(), 100);
  });
  await app.ended;

  await using next = await startShell({ display: app.display ?? "none", homeFolder: app.homeFolder });
  const bounds = () => next.mainPage.evaluate(() => [screenX, screenY, outerWidth, outerHeight]);
  // Neither the smallest size nor the maximised state of the run before may come back; the place
  // and size asked for at the opening count.
  await expect.poll(bounds, POLL).toEqual([60, 80, 900, 600]);
});

test("the desktop knows every window by one name", async () => {
  await app.waitForWindow(() => app.main(({ open }) => void open()));
  // The search prints one window per line. The anchors keep longer names that merely contain this
  // one from being counted.
  const windowsOf = (kind: string, name: string) =>
    hand("search", "--onlyvisible", kind, `^${name}$`)?.split("\n");
  await expect.poll(() => windowsOf("--class", WINDOW_CLASS), POLL).toHaveLength(2);
  // What the browser makes of the first address is all but the ends of the name that windows have under Wayland.
  const [, name = ""] = /^chrome-_(.+)-Default$/.exec(WAYLAND_APP_ID) ?? [];
  await expect.poll(() => windowsOf("--classname", name), POLL).toHaveLength(2);
});

test("a page can refuse to let the application quit", async () => {
  const { mainPage: page, main } = app;
  const second = await app.waitForWindow(() => main(({ open }) => void open()));
  await second.evaluate(() => addEventListener("beforeunload", (event) => event.preventDefault()));
  // Sent through the second page, since the first closes on this call and could take the answer
  // with it.
  await main(({ shell }) => shell.quit(), second);
  await happens("quit called off");
  await happens("closed 1");
  expect(page.isClosed()).toBe(true);
  // The refusal holds for the second window alone: the first, which did not object, is closed, and
  // the application runs on.
  expect(timesOf("closed 2")).toBe(0);
});

test("a page that died comes back under its id", async () => {
  await app.main(({ window }) => {
    // The reload comes from this listener, so the test shows that a dead page can be loaded again
    // in its own window.
    window.page.on("gone", () => window.page.reload());
  });
  const protocol = await app.mainPage.context().newCDPSession(app.mainPage);
  // Not awaited, because a page that has crashed may never answer.
  protocol.send("Page.crash").catch(() => {});
  await happens("page gone crashed 1");
  await expect.poll(() => timesOf("page loaded 1"), POLL).toBe(2);
});

test("Escape while a page is still being loaded leaves no blank window", async () => {
  for (let times = 0; times < 6; times += 1) {
    // Twenty presses 4 ms apart cover some 80 ms after the reload. Six rounds give them several
    // chances to hit the moment in which a load can be broken off.
    hand("key", "--delay", "4", "ctrl+r", ...Array(20).fill("Escape"));
    // The page before is there for another moment.
    hand("sleep", "0.5");
    // A load that was broken off would leave an empty document, without the text field.
    await expect.poll(() => app.mainPage.locator("textarea").count(), POLL).toBe(1);
  }
});

test("a page that never answers does not keep the application from quitting", async () => {
  await app.main(({ shell }) => {
    // Half a second leaves the page time to enter its endless loop before the quit begins.
    setTimeout(() => shell.quit(), 500);
  });
  app.mainPage
    .evaluate(() => {
      // Keeps the page's only thread busy, so it can neither agree to the closing nor object to
      // it.
      for (;;);
    })
    .catch(() => {});
  expect(await app.ended).toBe(0);
  // The window must still be reported closed before the quit ends, although its page took no part.
  expect(app.output()).toContain("closed 1\nquit ended");
});
