import { selectedHtml } from "./selectedHtml.ts";

/** Some desktops lose what a page copies, so the main process writes it to the clipboard as well. */
export function installCopyBridge(copyToSystemClipboard: (text: string) => Promise<unknown>) {
  const mirror = () => {
    const text = selectedText();
    // The page's own copy goes on in any case.
    if (text) copyToSystemClipboard(text).catch(() => {});
  };
  document.addEventListener("copy", mirror);
  document.addEventListener("cut", mirror);
  document.addEventListener("copy", (event) => {
    const isField = event.target instanceof HTMLTextAreaElement || event.target instanceof HTMLInputElement;
    if (!isField && writeSelection(event.clipboardData)) event.preventDefault();
  });
  document.addEventListener("dragstart", ({ target, dataTransfer }) => {
    // Else it is a thing that moves, and not what is selected.
    if (target instanceof Text) writeSelection(dataTransfer);
  });
}

/** The browser would write the colours and fonts of the screen as well. */
function writeSelection(data: DataTransfer | null) {
  const selection = window.getSelection();
  const text = selection?.toString();
  if (!data || !selection || !text) return false;
  const html = selectedHtml(selection.getRangeAt(0));
  data.clearData();
  // Blanks as browsers copy them.
  data.setData("text/plain", text.replaceAll("\u00a0", " "));
  if (html) data.setData("text/html", html);
  return true;
}

function selectedText() {
  const field = document.activeElement;
  const isField = field instanceof HTMLTextAreaElement || field instanceof HTMLInputElement;
  // A masked password must not leave the page this way either.
  if (isField && field.type === "password") return "";
  const selected = window.getSelection()?.toString();
  if (selected || !isField) return selected;
  return field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0);
}
