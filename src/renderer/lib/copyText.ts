import { copyToSystemClipboard } from "./desktopBridge.ts";
import { say } from "./say.ts";

/** Puts a text on the clipboard; false when the system refuses. */
export async function copyText(text: string) {
  const isCopied = await write(text);
  if (isCopied) say("Скопировано");
  return isCopied;
}

async function write(text: string) {
  try {
    await navigator.clipboard.writeText(text);
    // Some desktops drop this without a sign; the main process looks and, where the text is missing, writes it again.
    copyToSystemClipboard(text).catch(() => {});
    return true;
  } catch {
    return copyThroughField(text);
  }
}

/** The page may use its clipboard only while it has the focus; a copy command needs no such leave. */
function copyThroughField(text: string) {
  const field = document.createElement("textarea");
  field.value = text;
  field.style.cssText = "position: fixed; opacity: 0";
  document.body.append(field);
  field.select();
  try {
    return document.execCommand("copy");
  } finally {
    field.remove();
  }
}
