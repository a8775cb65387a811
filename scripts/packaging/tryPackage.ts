import { execFileSync } from "node:child_process";
import { existsSync } from "node:fs";
import { resolve } from "node:path";
import { startApp } from "../../testing/driver/startApp.ts";
import { installDebianPackages } from "../installPackages.mjs";

const PROGRAM = "/opt/korvan/korvan";

/** Installs a package as its users do, opens the application once, and removes it again. Needs root rights. */
export async function tryPackage(debianPackage: string) {
  if (existsSync(PROGRAM)) throw new Error("Korvan is installed here already, and would be removed");
  installDebianPackages([resolve(debianPackage)]);
  if (!existsSync(PROGRAM)) throw new Error("The package could not be installed");
  try {
    await using app = await startApp({ command: [PROGRAM], display: "virtual" });
    await app.mainPage.getByRole("heading", { name: "Первое подключение" }).waitFor();
    console.log("The installed application shows its first screen");
  } finally {
    execFileSync("apt-get", ["-qq", "-y", "remove", "korvan"], { stdio: ["ignore", "ignore", "inherit"] });
  }
  if (existsSync(PROGRAM)) throw new Error("Korvan is still there after its removal");
}
