/*
 * Shows a message with one button, in two ways. `showMessageBox` opens a browser window, loads the
 * page as a data address, fits the window to it and waits for an answer. `showBlockingMessageBox`
 * holds up the whole process instead: it runs a separate program, falls back to the system's box
 * and at last to the console.
 */
import { spawnSync } from "node:child_process";
import { fileURLToPath } from "node:url";
import type { BrowserOnDemand } from "./BrowserOnDemand.ts";
import { evaluate, navigate } from "./BrowserTab.ts";
import type { MessageBox } from "./DesktopShell.ts";
import { Displays } from "./Displays.ts";
import { ShellWindow } from "./ShellWindow.ts";
import { READING_LIMIT_MS, showSystemBox } from "./systemBox.ts";

export type ButtonBox = MessageBox & { button: string };

/**
 * The window, the body's style and the centring all use this width; if they differed, the text
 * would wrap otherwise than the window allows.
 */
const WIDTH = 440;
const USUAL_HEIGHT = 160;

/** Resolves when the user has closed the box, and tells whether he has pressed its button. */
export async function showMessageBox(browser: BrowserOnDemand, box: ButtonBox) {
  const size = { width: WIDTH, height: USUAL_HEIGHT };
  const opening = browser.openWindow(size);
  // It gets the promise and not the tab, so it exists before the browser has opened anything.
  const window = new ShellWindow({
    ...size,
    id: 0,
    // The page of the box brings the title along, once it is there to be read and answered.
    title: "",
    displays: new Displays(),
    opening,
    makePage: () => null,
  });
  const tab = await opening;
  // Without the encoding, the first `#` of a colour in the styles would begin a fragment and cut
  // the page off.
  await navigate(tab, `data:text/html;charset=utf-8,${encodeURIComponent(messagePage(box))}`);
  // The height is that of the content plus the window's frame. On a free area of 1920 by 1040 at
  // 0, 0 the box lands at x = (1920 - 440) / 2 = 740 and y = 1040 / 3, rounded to 347.
  const place = await evaluate(
    tab.session,
    `new Promise((resolve) => {
      if (document.readyState === "complete") resolve();
      else onload = resolve;
    }).then(() => [
      document.body.scrollHeight + outerHeight - innerHeight,
      screen.availLeft + (screen.availWidth - ${WIDTH}) / 2,
      screen.availTop + screen.availHeight / 3,
    ])`,
  );
  const [height = USUAL_HEIGHT, x = 0, y = 0] = (place as number[]).map(Math.round);
  window.setBounds({ x, y, width: WIDTH, height });
  const pressed = evaluate(
    tab.session,
    `new Promise((resolve) => {
      document.querySelector("button").onclick = () => resolve(true);
      onkeydown = ({ key }) => {
        if (key === "Escape") resolve(false);
      };
    })`,
  );
  // The window may also be closed by its frame, and then the button never answers.
  const answer = await Promise.race([pressed.catch(() => null), window.closed]);
  // A click or Escape leaves the window standing, so it is removed here, and the caller continues
  // only once it is gone.
  window.destroy();
  await window.closed;
  // Escape gives false and a failed evaluation null; neither counts as a press.
  return answer === true;
}

/** Returns when the box is closed, without a running browser of this process. */
export function showBlockingMessageBox(box: ButtonBox, { hasBrowser }: { hasBrowser: boolean }) {
  const blockingBox = fileURLToPath(new URL("blockingBox.ts", import.meta.url));
  // A child that outlives the limit is killed and has no exit status, so the system's box follows.
  const options = { input: JSON.stringify(box), timeout: READING_LIMIT_MS };
  const isShown =
    (hasBrowser && spawnSync(process.execPath, [blockingBox], options).status === 0) || showSystemBox(box);
  if (!isShown) console.error(`${box.title}. ${box.message} ${box.detail}`);
}

/**
 * With `isUnasked` the button has no focus at first, so an Enter typed for something else does not
 * press it.
 */
function messagePage({ title, message, detail, button, isUnasked = false }: ButtonBox) {
  // The ampersand goes first, or the `&lt;` made from `<` would be escaped again. Quotation marks
  // may stay, as the values stand only between tags.
  const text = (value: string) => value.replaceAll("&", "&amp;").replaceAll("<", "&lt;");
  return `<!doctype html><html lang="ru"><meta charset="utf-8"><title>${text(title)}</title><style>
    :root { color-scheme: light dark; }
    html { overflow: hidden; }
    body {
      box-sizing: border-box; width: ${WIDTH}px; margin: 0; padding: 28px 28px 20px; font: 13.5px/1.5 "Inter", "Segoe UI", system-ui, "Noto Sans", sans-serif;
      color: light-dark(#1d1b33, #ecebfa); background: light-dark(#ffffff, #17162a); user-select: none;
    }
    h1 { margin: 0 0 8px; font-size: 16px; line-height: 1.3; }
    p { margin: 0 0 24px; color: light-dark(#55536d, #b8b6d5); }
    footer { display: flex; justify-content: end; }
    button {
      height: 34px; padding: 0 18px; border: 0; border-radius: 8px; font: inherit; font-weight: 600;
      color: light-dark(#ffffff, #15142b); background: light-dark(#4338ca, #a5b4fc);
    }
    button:hover { background: light-dark(#372fb0, #bcc7fd); }
    button:focus-visible {
      outline: 2px solid light-dark(#4338ca, #a5b4fc); outline-offset: 2px;
    }
    </style><h1>${text(message)}</h1><p>${text(detail)}</p>
    <footer><button${isUnasked ? "" : " autofocus"}>${text(button)}</button></footer></html>`;
}
