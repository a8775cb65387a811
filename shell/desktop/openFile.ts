import { dirname } from "node:path";
import { pathToFileURL } from "node:url";
import { runTool } from "./runTool.ts";

const isWindows = process.platform === "win32";

export async function openPath(path: string) {
  try {
    return await (isWindows ? runExplorer(`"${path}"`) : runTool("xdg-open", [path]));
  } catch (error) {
    const { message, syscall } = error as NodeJS.ErrnoException;
    const reason = syscall ? `spawn error: ${message}` : "в системе нет подходящей программы";
    throw new Error(reason, { cause: error });
  }
}

/** Shows a file selected in the system's file manager, or at least its folder. */
export async function showItemInFolder(path: string) {
  if (isWindows) return void (await runExplorer(`/select,"${path}"`));
  // A comma would begin another file.
  const address = pathToFileURL(path).href.replaceAll(",", "%2C");
  const manager = "org.freedesktop.FileManager1";
  const call = ["--session", "--print-reply", `--dest=${manager}`, "/org/freedesktop/FileManager1"];
  try {
    await runTool("dbus-send", [...call, `${manager}.ShowItems`, `array:string:${address}`, "string:"]);
  } catch {
    await runTool("xdg-open", [dirname(path)]);
  }
}

/** It has quoting rules of its own, and its code tells nothing. No path on Windows contains a quotation mark. */
async function runExplorer(argument: string) {
  return runTool("explorer.exe", [argument], { windowsVerbatimArguments: true }).catch((error) => {
    if (error.syscall) throw error;
    return true;
  });
}
