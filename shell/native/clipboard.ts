import { spawn } from "node:child_process";
import { statSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { CHANNELS } from "../bridge/channels.ts";
import type { DesktopShell } from "../desktop/DesktopShell.ts";
import { askTool } from "./askTool.ts";

const DEFAULT_ATTEMPTS = 3;
const DEFAULT_DELAY_MS = 120;
/** In letters. All windows wait while a longer text is on its way there or back, and it hardly arrives in time. */
const MAX_LENGTH = 20_000_000;
const WL_COPY_MS = 800;
const WL_PASTE_MS = 700;

type ClipboardAccess = {
  write: (text: string) => Promise<void>;
  read: () => Promise<string>;
  attempts?: number;
  delayMs?: number;
};

type CopyResult = {
  ok: true;
  /** False when no read-back showed the text; it may have arrived all the same. */
  verified: boolean;
  /** The number of writes that it took beside the page's own. */
  attempts: number;
};

/**
 * Sees to it that a text which a page copies arrives on the clipboard: under Wayland the page's write can be dropped
 * without a sign, and the user would paste something older. Where the text is there already, it stays as the page
 * wrote it, with its tables and lists; so does a very long one. A newer copy ends the attempts of an earlier one.
 */
export function createClipboardWriter({
  write,
  read,
  attempts = DEFAULT_ATTEMPTS,
  delayMs = DEFAULT_DELAY_MS,
}: ClipboardAccess) {
  let newest = 0;

  return async (value: unknown): Promise<CopyResult> => {
    const text = String(value ?? "");
    if (text === "") return { ok: true, verified: true, attempts: 0 };
    newest += 1;
    if (text.length > MAX_LENGTH) return { ok: true, verified: false, attempts: 0 };
    const turn = newest;
    const copied = asCopied(text);
    const look = () => read().then(asCopied, () => null);
    const lookLater = async () => {
      await sleep(delayMs, undefined, { ref: false });
      return look();
    };
    const before = await look();
    let found = before === copied ? before : await lookLater();
    let writes = 0;
    // Whatever else has come there meanwhile was copied later, maybe in another program. Null tells nothing.
    const hasNewer = () => before !== null && found !== null && found !== before;
    while (found !== copied && !hasNewer() && writes < attempts && turn === newest) {
      writes += 1;
      await write(text).catch(() => {});
      found = await lookLater();
    }
    return { ok: true, verified: found === copied, attempts: writes };
  };
}

/** A page copies its no-break spaces as plain ones, and Windows has line ends of its own. */
const asCopied = (text: string) => text.replaceAll("\u00a0", " ").replaceAll("\r\n", "\n");

/** Lets pages copy through the main process. */
export function installClipboardChannel(shell: DesktopShell) {
  const isWayland = shell.process.platform === "linux" && Boolean(process.env.WAYLAND_DISPLAY);
  const copy = createClipboardWriter(isWayland ? waylandClipboard(shell) : desktopClipboard(shell));
  shell.handle(CHANNELS.copyToClipboard, copy);
}

const desktopClipboard = ({ clipboard }: DesktopShell): ClipboardAccess => ({
  write: (text) => clipboard.writeText(text),
  read: () => clipboard.readText(),
});

/** The tools speak to the compositor directly, which needs no key press of the user to count. */
function waylandClipboard(shell: DesktopShell): ClipboardAccess {
  const desktop = desktopClipboard(shell);
  const wlCopy = firstFile([
    join(shell.process.resourcesFolder, "bin", "wl-copy"),
    "/usr/bin/wl-copy",
    "/usr/local/bin/wl-copy",
  ]);

  return {
    async write(text) {
      await desktop.write(text).catch(() => {});
      if (wlCopy) await feed(wlCopy, text);
    },
    async read() {
      const wlPaste = firstFile(["/usr/bin/wl-paste", "/usr/local/bin/wl-paste"]);
      const pasted = wlPaste ? await askTool(wlPaste, ["--no-newline"], { timeoutMs: WL_PASTE_MS }) : null;
      return pasted?.ok ? pasted.out : desktop.read();
    },
  };
}

/** Resolves when the tool has the text, at the latest after a moment: it may stay to serve the selection. */
function feed(program: string, text: string) {
  return new Promise<void>((resolve) => {
    setTimeout(resolve, WL_COPY_MS).unref();
    const tool = spawn(program, { stdio: ["pipe", "ignore", "ignore"] });
    for (const emitter of [tool, tool.stdin]) emitter.on("error", () => resolve());
    tool.on("exit", () => resolve());
    tool.unref();
    tool.stdin.end(text);
  });
}

const firstFile = (paths: string[]) =>
  paths.find((path) => statSync(path, { throwIfNoEntry: false })?.isFile());
