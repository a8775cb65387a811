import type { SiteQuestion } from "../DesktopShell.ts";
import type { PageTools } from "../pageScripts.ts";

/** Asks the user something above whatever the page shows; Escape gives an empty answer. Runs in the page as text. */
export function askOverPage(
  { style, title, subtitle, buttons }: SiteQuestion,
  { openSurface }: Pick<PageTools, "openSurface">,
) {
  const element = (name: string, ...content: (Node | string)[]) => {
    const made = document.createElement(name);
    made.append(...content);
    return made;
  };
  const row = buttons.map(({ label, answer, primary }) => {
    const button = element("button", label);
    if (primary) button.className = "primary";
    button.addEventListener("click", () => dialog.close(answer));
    return button;
  });
  const text = [element("h1", title), element("p", subtitle)];
  const dialog = openSurface("question", style, element("main", ...text, element("footer", ...row)));
  return new Promise<string>((resolve, reject) => {
    const watch = setInterval(() => {
      if (!dialog.isConnected) reject(new Error("The page has taken the question away"));
    }, 500);
    dialog.addEventListener("close", () => {
      clearInterval(watch);
      resolve(dialog.returnValue);
    });
  });
}
