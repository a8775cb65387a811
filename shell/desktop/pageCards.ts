import type { BrowserProcess } from "./BrowserProcess.ts";
import type { SystemCards } from "./busCards.ts";
import { HiddenPage } from "./HiddenPage.ts";

/**
 * Those that the browser shows on Windows and macOS. They come under its own name, which no switch changes, and the icon
 * in the bars of these systems is its own, too.
 */
export function createPageCards(browser: () => Promise<BrowserProcess>): SystemCards {
  const page = new HiddenPage(browser, "cards");
  return {
    async show({ title, body, isUrgent, isSilent }) {
      const options = { body, silent: isSilent, requireInteraction: isUrgent };
      const isClicked = await page.run(`new Promise((resolve, reject) => {
        const card = new Notification(${JSON.stringify(title)}, ${JSON.stringify(options)});
        (globalThis.cards ??= new Set()).add(card);
        card.onclick = () => {
          resolve(true);
          card.close();
        };
        card.onclose = () => {
          cards.delete(card);
          resolve(false);
        };
        card.onerror = () => reject(new Error("The browser may not show cards"));
      })`);
      return isClicked === true;
    },
    clear() {
      if (page.isOpen) page.run("globalThis.cards?.forEach((card) => card.close())").catch(() => {});
    },
    setCount: async () => false,
  };
}
