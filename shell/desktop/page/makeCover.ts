import type { OpenSurface } from "./openSurface.ts";

/**
 * Covers the page of a window while its user answers in another one, as under a dialog of its own. Without that a
 * dialog that has slipped behind the window would leave a window that seems to hang. Runs in the page as text.
 */
export function makeCover(onCancel: () => void, openSurface: OpenSurface) {
  const STYLE = `
    dialog {
      padding: 20px 24px; border: 1px solid var(--line, GrayText); border-radius: var(--radius-l, 14px);
      background: var(--panel, Canvas); box-shadow: var(--shadow-2, 0 8px 28px rgb(0 0 0 / 0.2));
      font: 13.5px/1.5 var(--font-ui, system-ui, sans-serif); color: var(--ink, CanvasText); text-align: center;
      user-select: none;
    }
    dialog::backdrop { background: var(--overlay, rgb(0 0 0 / 0.4)); }
    p { margin: 0 0 14px; }
    button {
      height: 32px; padding: 0 16px; border: 1px solid var(--line-strong, GrayText); border-radius: 8px;
      background: none; color: inherit; font: inherit; font-weight: 600;
    }
    button:focus-visible { outline: 2px solid var(--accent, Highlight); outline-offset: 2px; }
  `;
  let dialog: HTMLDialogElement | null = null;

  /** Null takes the cover off. */
  return (message: string | null) => {
    dialog?.close();
    dialog = null;
    if (message === null) return;
    const text = document.createElement("p");
    text.append(message);
    const button = document.createElement("button");
    button.append("Отмена");
    button.addEventListener("click", onCancel);
    dialog = openSurface("cover", STYLE, text, button);
    dialog.addEventListener("cancel", (event) => {
      event.preventDefault();
      onCancel();
    });
  };
}
