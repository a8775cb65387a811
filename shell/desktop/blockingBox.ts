import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { json } from "node:stream/consumers";
import { BrowserOnDemand } from "./BrowserOnDemand.ts";
import { BrowserProcess } from "./BrowserProcess.ts";
import { findBrowser, hasDisplay } from "./findBrowser.ts";
import { type ButtonBox, showMessageBox } from "./messageBox.ts";

// A program of its own: shows one message box and ends when the user has closed it. The application that asked for
// it waits meanwhile, and another one may be using the usual profile.
const box = (await json(process.stdin)) as ButtonBox;
const program = findBrowser(process.env, process.platform);
if (!program || !hasDisplay()) throw new Error("There is no display for a message");

const profileFolder = mkdtempSync(join(tmpdir(), "korvan-message-"));
process.on("exit", () => rmSync(profileFolder, { recursive: true, force: true, maxRetries: 3 }));
// About the size of the box, which is set once its text has been laid out.
const switches = ["--window-size=440,180"];
const browser = new BrowserOnDemand(() =>
  BrowserProcess.start({ program, profileFolder, isHeadless: false, switches }),
);
await showMessageBox(browser, box);
await browser.close();
