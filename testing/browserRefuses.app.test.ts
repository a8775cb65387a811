/*
 * Checks how the application starts when the browser it is given is missing or refuses to be
 * driven. With nothing else to turn to, it shows a message through `zenity` and ends with code 1;
 * with another browser listed behind the refusing one, it goes on to that. The refusing browser
 * and `zenity` are shell scripts written for the test.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { expect, test } from "vitest";
import { findBrowser } from "../shell/desktop/findBrowser.ts";
import { launchApp, startApp } from "./driver/startApp.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

const RULE = "DevTools remote debugging is disallowed by the system admin.";

function writeProgram(name: string, script: string) {
  const path = join(temporaryFolder(), name);
  writeFileSync(path, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  return path;
}

/** A browser under a company's rules: it goes on, and never answers. */
const refusing = () => writeProgram("chromium", `echo "${RULE}" >&2; exec sleep 60`);

test.each([
  { browser: () => "/nowhere/chromium", message: "Для работы Korvan нужен браузер", logged: "" },
  { browser: refusing, message: "Браузер не дал Korvan открыть окно", logged: RULE },
])("a box of the system says: $message", async ({ browser, message, logged }) => {
  // `$0` is the path that the script was started by, so its arguments land in a file beside it,
  // where the test reads them.
  const zenity = writeProgram("zenity", `echo "$@" > "$0.said"`);
  // The script's folder comes first, or an installed `zenity` would be found before it.
  const PATH = join(zenity, "..") + delimiter + process.env.PATH;
  await using app = await launchApp({ env: { KORVAN_BROWSER: browser(), PATH } });
  expect(await app.ended).toBe(1);
  const said = readFileSync(`${zenity}.said`, "utf8");
  expect(said).toContain(message);
  expect(said).toContain("В Ubuntu установите Google Chrome");
  // `[^]` matches line breaks too, so the browser's own words may follow some lines after the
  // message.
  expect(app.log()).toMatch(new RegExp(`startup failed: ${message}[^]*${logged}`));
});

test("a browser that refuses is passed over", async () => {
  // The refusing one must stand first: behind a browser that works it might not be tried.
  const browsers = [refusing(), findBrowser(process.env, process.platform)];
  await using app = await startApp({ env: { KORVAN_BROWSER: browsers.join(delimiter) } });
  expect(app.mainPage.url()).toBe("https://app.korvan.invalid/");
});
