/** Some desktops lose what a page copies, so the main process writes it to the clipboard as well. */
export function installCopyBridge(copyToSystemClipboard: (text: string) => Promise<unknown>) {
  const mirror = () => {
    const text = selectedText();
    // The page's own copy goes on in any case.
    if (text) copyToSystemClipboard(text).catch(() => {});
  };
  document.addEventListener("copy", mirror);
  document.addEventListener("cut", mirror);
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
