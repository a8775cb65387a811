import { join } from "node:path";
import { BrowserProcess } from "./BrowserProcess.ts";
import { closeTab, isForbidden, navigate } from "./BrowserTab.ts";
import { findBrowsers, hasDisplay, missingBrowserMessage } from "./findBrowser.ts";
import { KeptText } from "./KeptText.ts";
import { PAGE_ORIGIN } from "./pageFiles.ts";
import { freeProfileFolder, makeProfileFolder } from "./profileFolder.ts";

export const REFUSED_MESSAGE =
  "Браузер не дал Korvan открыть окно: скорее всего, это запрещают правила организации " +
  "(RemoteDebuggingAllowed, DeveloperToolsAvailability, URLBlocklist) — изменить их может администратор." +
  // Its own Chromium can't read the folder that the application gives it.
  (process.platform === "linux" ? " В Ubuntu установите Google Chrome: Chromium там не подходит." : "");

/** The background of the application's pages; the first window shows it until its page is drawn. */
export const keptPageColor = (userDataFolder: string) =>
  new KeptText(join(userDataFolder, "browser/page-color"));

/** The program that shows the application's pages; empty when it has refused one. */
export const keptProgram = (userDataFolder: string) => new KeptText(join(userDataFolder, "browser/program"));

/**
 * Starts the browser that draws the application's windows. A company's rules can keep one from obeying or from showing
 * our pages; then the next one is tried. The one that has proved itself comes first from now on.
 */
export async function startAppBrowser(userDataFolder: string) {
  const profileFolder = makeProfileFolder(join(userDataFolder, "browser"));
  const lastProgram = keptProgram(userDataFolder);
  const programs = findBrowsers(process.env, process.platform);
  const isLast = (program: string) => program === lastProgram.get();
  const failures: string[] = [];
  const isHeadless = !hasDisplay();

  for (const program of programs.sort((a, b) => Number(isLast(b)) - Number(isLast(a)))) {
    const freed = freeProfileFolder(profileFolder);
    if (freed) await freed;
    try {
      const browser = await BrowserProcess.start({
        program,
        profileFolder,
        isHeadless,
        pageColor: keptPageColor(userDataFolder).get(),
      });
      if (!isLast(program) && !isHeadless) await checkPages(browser);
      lastProgram.keep(program);
      return browser;
    } catch (error) {
      const { message } = error as Error;
      console.error(`[desktop] ${message}`);
      failures.push(message);
    }
  }
  const message = programs.length > 0 ? REFUSED_MESSAGE : missingBrowserMessage(process.platform);
  throw new Error(message, { cause: failures.join("\n") });
}

async function checkPages(browser: BrowserProcess) {
  const tab = await browser.openHiddenPage();
  // Nobody answers at the address yet. What counts is whether the browser would go there.
  const failure = await navigate(tab, PAGE_ORIGIN).then(
    () => "",
    (error: Error) => error.message,
  );
  if (isForbidden(failure)) {
    await browser.close();
    throw new Error(`${browser.program} shows no pages of ours: ${failure}`);
  }
  closeTab(tab);
}
