import { join } from "node:path";

/** What starts an installed application: menus, links and updates name it, and not the runtime beside it. */
export function installedProgram(installationFolder: string) {
  return join(installationFolder, process.platform === "win32" ? "korvan.exe" : "korvan");
}
