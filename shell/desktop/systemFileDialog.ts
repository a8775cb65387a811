import { execFile } from "node:child_process";
import { WINDOW_CLASS } from "./BrowserProcess.ts";
import type { OpenFileOptions } from "./DesktopShell.ts";

type Dialog = { program: string; args: string[] };

const CANCELLED = 1;
/** The window system answers such a question at once. */
const OWNER_LIMIT_MS = 1000;

type While = { signal: AbortSignal; onOpen: () => void };

/**
 * Lets the user choose files in the dialog of his desktop, over the window in front. Answers the paths, none when he
 * chose none, and null where the desktop has no program for it.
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
      "--separator=\\n",
      `--title=${title}`,
      // A name that ends in a slash is the folder to begin in.
      ...(folder ? [`--filename=${folder}/`] : []),
      ...filters.map(({ name, extensions }) => `--file-filter=${name} | ${patterns(extensions).join(" ")}`),
      ...(owner ? ["--modal", `--attach=${owner}`] : []),
    ],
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
  };
}

/** Both programs tell capitals from small letters. */
const patterns = (extensions: string[]) =>
  extensions.flatMap((extension) =>
    extension === "*" ? ["*"] : [`*.${extension}`, `*.${extension.toUpperCase()}`],
  );

function run({ program, args }: Dialog, { signal, onOpen }: While) {
  return new Promise<string[] | null>((resolve, reject) => {
    const dialog = execFile(program, args, { signal }, (error, out, complaint) => {
      if (!error) resolve(out.split("\n").filter(Boolean));
      else if (error.code === "ENOENT") resolve(null);
      else if (error.code === CANCELLED || signal.aborted) resolve([]);
      else reject(new Error(`${program}: ${complaint || error.message}`));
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
