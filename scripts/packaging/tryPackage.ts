import { execFileSync } from "node:child_process";
import { existsSync } from "node:fs";
import { resolve } from "node:path";
import { startApp } from "../../testing/driver/startApp.ts";

const PROGRAM = "/opt/korvan/korvan";

/** Installs a package as its users do, opens the application once, and removes it again. Needs root rights. */
export async function tryPackage(debianPackage: string) {
  if (existsSync(PROGRAM)) throw new Error("Korvan is installed here already, and would be removed");
  runApt("install", "--no-install-recommends", resolve(debianPackage));
  try {
    await using app = await startApp({ command: [PROGRAM], display: "virtual" });
    await app.mainPage.getByRole("heading", { name: "Первое подключение" }).waitFor();
    await app.screenshot("installed");
    console.log("The installed application shows its first screen");
  } finally {
    runApt("remove", "korvan");
  }
  if (existsSync(PROGRAM)) throw new Error("Korvan is still there after its removal");
}

function runApt(...args: string[]) {
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
  execFileSync("apt-get", ["-qq", "-y", ...args], { stdio: ["ignore", "ignore", "inherit"], env });
}
