import { execFile } from "node:child_process";
import { WINDOW_CLASS } from "./BrowserProcess.ts";
import { characterSet } from "./characterSet.ts";
import type { OpenFileOptions } from "./DesktopShell.ts";

type Dialog = { program: string; args: string[]; cancelled: number };

/** Its own code for that is also the one with which it ends where it can't open a window. */
const ZENITY_CANCELLED = 10;
/** The window system answers such a question at once. */
const OWNER_LIMIT_MS = 1000;

type While = { signal: AbortSignal; onOpen: () => void };

/**
 * Lets the user choose files in the dialog of his desktop, over the window in front. Answers the paths, none when he
 * chose none, and null where the desktop has no program that can show one.
 */
export async function showSystemFileDialog(options: OpenFileOptions, meanwhile: While) {
  if (process.platform !== "linux") return null;
  const owner = await findActiveWindow();
  const dialogs = [zenity(options, owner), kdialog(options, owner)];
  if (process.env.XDG_CURRENT_DESKTOP?.includes("KDE")) dialogs.reverse();
  for (const dialog of dialogs) {
    const paths = await run(dialog, meanwhile);
    if (paths) return paths;
  }
  return null;
}

function zenity({ title, folder, filters }: OpenFileOptions, owner: string | null): Dialog {
  return {
    program: "zenity",
    args: [
      "--file-selection",
      "--multiple",
      "--separator=\n",
      `--title=${title}`,
      // A name that ends in a slash is the folder to begin in.
      ...(folder ? [`--filename=${folder}/`] : []),
      ...filters.map(({ name, extensions }) => `--file-filter=${name} | ${patterns(extensions).join(" ")}`),
      ...(owner ? ["--modal", `--attach=${owner}`] : []),
    ],
    cancelled: ZENITY_CANCELLED,
  };
}

function kdialog({ title, folder, filters }: OpenFileOptions, owner: string | null): Dialog {
  const filter = filters
    .map(({ name, extensions }) => `${name} (${patterns(extensions).join(" ")})`)
    .join("|");
  return {
    program: "kdialog",
    args: [
      "--title",
      title,
      ...(owner ? ["--attach", owner] : []),
      "--multiple",
      "--separate-output",
      "--getopenfilename",
      folder ?? ".",
      filter,
    ],
    cancelled: 1,
  };
}

/** Both programs tell capitals from small letters. */
const patterns = (extensions: string[]) =>
  extensions.flatMap((extension) =>
    extension === "*" ? ["*"] : [`*.${extension}`, `*.${extension.toUpperCase()}`],
  );

/** Null when the program is missing or fails: the user has not chosen yet. */
function run({ program, args, cancelled }: Dialog, { signal, onOpen }: While) {
  const cancelCode = `${ZENITY_CANCELLED}`;
  const env = { ...process.env, ...characterSet(), ZENITY_CANCEL: cancelCode, ZENITY_ESC: cancelCode };
  return new Promise<string[] | null>((resolve) => {
    // The paths of some thousand files are more than a program may print otherwise.
    const maxBuffer = Number.POSITIVE_INFINITY;
    const dialog = execFile(program, args, { env, signal, maxBuffer }, (error, out, complaint) => {
      if (!error) return resolve(out.split("\n").filter(Boolean));
      if (error.code === cancelled || signal.aborted) return resolve([]);
      if (error.code !== "ENOENT") console.warn(`[desktop] ${program} failed:`, complaint || error.message);
      resolve(null);
    });
    dialog.once("spawn", onOpen);
  });
}

/** By the number that the window system gives it, and only when it is one of ours. */
async function findActiveWindow() {
  const ask = (...args: string[]) =>
    new Promise<string>((resolve) => {
      execFile("xprop", args, { timeout: OWNER_LIMIT_MS }, (_error, out) => resolve(out));
    });
  const id = /0x[0-9a-f]+/.exec(await ask("-root", "_NET_ACTIVE_WINDOW"))?.[0];
  const isOurs = id && (await ask("-id", id, "WM_CLASS")).includes(`"${WINDOW_CLASS}"`);
  return isOurs ? id : null;
}
