/*
 * Runs as the main process under test: it builds a shell, opens one window and then does what the
 * tests send it. Events of the shell and its windows go through `note` into the list `events` and
 * to the output, where a test can wait for them. A test reaches in through the channel "run",
 * whose text is evaluated as a function and called with the shell, the first window, the two
 * functions that open windows, the events and the channels.
 */
import { join } from "node:path";
import { eventChannel, reportChannel, requestChannel } from "../../shell/desktop/channelNames.ts";
import { createDesktopShell } from "../../shell/desktop/createDesktopShell.ts";
import type { MenuItem } from "../../shell/desktop/DesktopShell.ts";
import { launch } from "../../shell/desktop/launch.ts";
import type { Main } from "./startShell.ts";

export const CHANNELS = {
  echo: requestChannel<unknown, unknown>("echo"),
  fail: requestChannel<undefined, never>("fail"),
  run: requestChannel<string, unknown>("run"),
  note: reportChannel<string>("note"),
  early: eventChannel<number>("early"),
  ping: eventChannel<number>("ping"),
  pong: reportChannel<number>("pong"),
};

const events: string[] = [];
const shell = createDesktopShell({
  appName: "Korvan",
  launch: launch("Korvan"),
  appVersion: "1.0.0",
  isInstalled: false,
  executable: process.execPath,
  applicationFolder: import.meta.dirname,
  resourcesFolder: import.meta.dirname,
  pagesFolder: join(import.meta.dirname, "pages"),
  contentSecurityPolicy: "default-src 'self'",
  // This is source text for the page, not a function of this process. It collects "early" events
  // as soon as it has the transport, so the page can still read those that came before its own
  // script listened.
  bridgeScript: () => `(transport) => {
    const early = [];
    transport.on("early", (event) => early.push(event));
    return { ...transport, early };
  }`,
});

/** Also printed, for what happens when no page is left to ask. */
function note(event: string) {
  events.push(event);
  console.log(event);
}

// The line is printed before the exit, since the list of events ends with the process.
if (!shell.requestSingleInstanceLock()) {
  note("refused");
  shell.exit(0);
}
// Leaves out the first two parts of the command line: four parts "x", "y", "a" and "b" give
// "second start a b".
shell.on("second-start", (commandLine) => note(`second start ${commandLine.slice(2).join(" ")}`));
shell.on("browser-lost", ({ reason }) => note(`browser lost: ${reason}`));
shell.on("quit-started", () => note("quit started"));
shell.on("quit-called-off", () => note("quit called off"));
shell.on("quit-ended", () => note("quit ended"));
// Quitting is up to this listener, and site windows count as well: while one is open the tests
// expect no such event.
shell.on("all-windows-closed", () => {
  note("all windows closed");
  shell.quit();
});

const editMenu: MenuItem[] = [
  { label: "Выделить всё", role: "select-all" },
  { label: "Копировать", role: "copy" },
  { type: "separator" },
  { label: "Недоступно", isEnabled: false, run: () => note("disabled item") },
  { label: "Вставить", role: "paste" },
];
shell.setApplicationMenu([
  { label: "Файл", items: [{ label: "Выход", role: "quit" }] },
  { label: "Правка", items: editMenu },
  {
    label: "Вид",
    items: [
      { label: "Перезагрузить", role: "reload" },
      { label: "Увеличить", role: "zoom-in" },
      { label: "Полный экран", role: "full-screen" },
    ],
  },
  { label: "Справка", items: [{ label: "О программе", run: showAbout }] },
]);

async function showAbout() {
  // Waits until the box has been closed, so the note doesn't come while it is still shown.
  await shell.showMessageBox({ title: "О программе", message: "Проба", detail: "", button: "Закрыть" });
  note("about closed");
}

function open(fragment = "") {
  const window = shell.createWindow({
    x: 60,
    y: 80,
    width: 900,
    height: 600,
    minSize: { width: 680, height: 500 },
    title: "Проба",
  });
  const { id, page } = window;
  for (const name of ["focused", "maximized", "unmaximized", "resized", "closed"] as const) {
    window.on(name, () => note(`${name} ${id}`));
  }
  window.on("full-screen-changed", ({ on }) => note(`full screen ${on} ${id}`));
  page.on("loaded", () => note(`page loaded ${id}`));
  page.on("gone", ({ reason }) => note(`page gone ${reason} ${id}`));
  page.on("window-requested", ({ url }) => note(`window requested ${url}`));
  page.on("navigation-started", ({ url, prevent }) => {
    note(`navigation ${url}`);
    // Holds back each navigation that is reported, so a test can look at the address while the
    // page stays where it is.
    prevent();
  });
  page.on("context-menu", (target) => {
    note(`context menu ${JSON.stringify(target)}`);
    page.popUpMenu(editMenu);
  });
  // Comes after all the listeners, so none of the events of loading is missed.
  page.load({ fragment });
  return window;
}

/** The test's own server plays the site. */
function openSite() {
  // Returns without waiting for the page, so a caller can still add its listeners in the same
  // turn. A failed load becomes a note and not an unhandled rejection.
  const window = shell.createSiteWindow({
    x: 100,
    y: 120,
    width: 800,
    height: 500,
    title: "Чужое",
    keepsTitle: true,
  });
  window.page.on("window-requested", ({ url }) => note(`window requested ${url}`));
  // A site that is closed as it arrives was never there.
  window.page.load(String(process.env.TEST_SITE)).catch((error) => note(`site not loaded: ${error}`));
  return window;
}

shell.handle(CHANNELS.echo, (payload, pageId) => ({ payload, pageId }));
shell.handle(CHANNELS.fail, () => {
  throw new Error("Нет такой статьи");
});
shell.onReport(CHANNELS.note, (payload) => note(String(payload)));

await shell.whenReady();
const window = open("korvan-tab=%7B%7D");
// Registered last, since its object holds `window`, which exists only once the shell is ready.
shell.handle(CHANNELS.run, (text) => {
  const main: Main = { shell, window, events, open, openSite, channels: CHANNELS };
  // The text `({ window }) => window.focus()` is wrapped in brackets and called with `main`. Only
  // the source arrives, so such a function can use its parameter and globals but no variables from
  // where it was written. A promise it returns is handed on as the result.
  return new Function("main", `return (${text})(main)`)(main);
});
