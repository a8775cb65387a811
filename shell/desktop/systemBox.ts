import { spawnSync } from "node:child_process";
import type { MessageBox } from "./DesktopShell.ts";
import { showWindowsBox } from "./windowsSystem.ts";

/** Nobody needs longer to read a few words, and no forgotten box keeps a process for ever. */
export const READING_LIMIT_MS = 10 * 60 * 1000;

/** Plainer than our own box, but it needs no browser. Answers whether anybody has seen it. */
export function showSystemBox({ title, message, detail }: MessageBox) {
  const text = `${message}\n\n${detail}`;
  if (process.platform === "win32") return showWindowsBox(title, text, READING_LIMIT_MS);
  const tools = [
    ["zenity", "--info", "--no-markup", "--width=420", `--title=${title}`, `--text=${text}`],
    ["kdialog", `--title=${title}`, `--msgbox=${text}`],
    ["notify-send", title, text],
  ] as const;
  return tools.some(([tool, ...args]) => spawnSync(tool, args, { timeout: READING_LIMIT_MS }).status === 0);
}
