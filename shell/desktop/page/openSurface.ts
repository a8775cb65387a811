export type OpenSurface = typeof openSurface;

/**
 * Lays something over a page where neither the page's styles nor its scripts reach it, and the page hears nothing of
 * what happens there. It is modal, so it lies above the page's own dialogs and gives the focus back when it closes.
 * The names of the shell's own elements begin with "korvan-". Runs in the page as text.
 */
export function openSurface(name: string, style: string, ...content: Node[]) {
  const host = document.createElement(`korvan-${name}`);
  const root = host.attachShadow({ mode: "closed" });
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(style);
  root.adoptedStyleSheets = [sheet];
  const dialog = document.createElement("dialog");
  dialog.append(...content);
  dialog.addEventListener("close", () => host.remove());
  for (const event of ["keydown", "keyup", "click", "pointerup", "focusin", "focusout"]) {
    dialog.addEventListener(event, (heard) => heard.stopPropagation());
  }
  root.append(dialog);
  document.documentElement.append(host);
  dialog.showModal();
  return dialog;
}
