import { execFile, spawnSync } from "node:child_process";
import { characterSet } from "./characterSet.ts";
import type { MessageBox } from "./DesktopShell.ts";
import { windowsBoxTool } from "./windowsSystem.ts";

/** Nobody needs longer to read a few words, and no forgotten box keeps a process for ever. */
export const READING_LIMIT_MS = 10 * 60 * 1000;

const toolOptions = () => ({
  timeout: READING_LIMIT_MS,
  windowsHide: true,
  env: { ...process.env, ...characterSet() },
});

/** Plainer than our own box, but it needs no browser. Answers whether anybody has seen it. */
export function showSystemBox(box: MessageBox) {
  const options = toolOptions();
  return toolsFor(box).some(
    ({ program, args, input }) => spawnSync(program, args, { ...options, input }).status === 0,
  );
}

/** Shows such a box while this process goes on, until its user or the signal closes it. */
export async function openSystemBox(box: MessageBox, signal: AbortSignal) {
  const options = { ...toolOptions(), signal };
  for (const { program, args, input } of toolsFor(box)) {
    const isSeen = await new Promise<boolean>((resolve) => {
      const tool = execFile(program, args, options, (error) => resolve(!error));
      // One that is missing takes no input.
      tool.stdin?.on("error", () => {}).end(input);
    });
    if (isSeen || signal.aborted) return;
  }
}

/** The best one first; most desktops lack some of them. */
function toolsFor({ title, message, detail }: MessageBox) {
  const text = `${message}\n\n${detail}`;
  if (process.platform === "win32") return [windowsBoxTool(title, text)];
  const zenity = ["--info", "--no-markup", "--width=420", `--title=${title}`, `--text=${text}`];
  return [
    { program: "zenity", args: zenity, input: "" },
    { program: "kdialog", args: [`--title=${title}`, `--msgbox=${text}`], input: "" },
    { program: "notify-send", args: [title, text], input: "" },
  ];
}
