import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { WAYLAND_APP_ID, WINDOW_CLASS } from "./BrowserProcess.ts";
import { quoteForEntry } from "./quoteForEntry.ts";
import { runTool } from "./runTool.ts";
import { registerWindowsUrlScheme } from "./windowsSystem.ts";

type Command = { executable: string; args: string[] };

/** Hands a web address to the system's browser. */
export async function openExternal(url: string) {
  const { protocol, href } = new URL(url);
  if (protocol !== "http:" && protocol !== "https:") throw new Error(`Not a web address: ${url}`);
  const [tool, ...args] =
    process.platform === "win32" ? ["rundll32.exe", "url.dll,FileProtocolHandler", href] : ["xdg-open", href];
  await runTool(tool as string, args);
}

/** An entry has room for two names of its windows: this one is for Wayland, the class inside for X11. */
const LINKS_ENTRY = `${WAYLAND_APP_ID}.desktop`;

type Application = { name: string; iconFile: string; isInstalled: boolean };

/** Under this name docks know the application: an installed one by its menu entry, which users pin. */
export const desktopEntry = ({ name, isInstalled }: Application) =>
  isInstalled ? `${name.toLowerCase()}.desktop` : LINKS_ENTRY;

/**
 * Names the application as the one that opens links of `scheme`. On Linux the same entry tells docks and task
 * switchers name and icon of its windows, unless a menu entry does: two would share them out.
 */
export function registerUrlScheme(app: Application, scheme: string, { executable, args }: Command) {
  if (process.platform === "win32") {
    registerWindowsUrlScheme(scheme, [executable, ...args, "%1"].map((part) => `"${part}"`).join(" "));
    return;
  }
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), ".local/share"), "applications");
  const entry = `[Desktop Entry]
Type=Application
Name=${app.name}
Icon=${app.iconFile}
Exec=${[executable, ...args].map(quoteForEntry).join(" ")} %u
NoDisplay=true
StartupNotify=false
${app.isInstalled ? "" : `StartupWMClass=${WINDOW_CLASS}\n`}MimeType=x-scheme-handler/${scheme};
`;
  if (readText(join(folder, LINKS_ENTRY)) === entry) return;
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, LINKS_ENTRY), entry);
  // That of earlier builds.
  rmSync(join(folder, `${scheme}-links.desktop`), { force: true });
  runTool("xdg-mime", ["default", LINKS_ENTRY, `x-scheme-handler/${scheme}`]).catch((error) => {
    console.error(`[desktop] links of ${scheme} are not registered:`, error.message);
  });
}

function readText(path: string) {
  try {
    return readFileSync(path, "utf8");
  } catch {
    return null;
  }
}
