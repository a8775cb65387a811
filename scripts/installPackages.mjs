// Plain JavaScript, because the first command needs it before the project's own runtime works.
import { spawnSync } from "node:child_process";

/**
 * Debian and Ubuntu install missing packages by themselves for root; elsewhere nothing happens.
 * @param {string[]} names
 */
export function installDebianPackages(names) {
  const { getuid = () => -1 } = process;
  if (getuid() !== 0 || spawnSync("apt-get", ["--version"]).status !== 0) return;
  console.log(`Installing ${names.join(", ")} (once) …`);
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
  for (const args of [["update"], ["install", "-y", "--no-install-recommends", ...names]]) {
    spawnSync("apt-get", ["-qq", ...args], { stdio: ["ignore", "ignore", "inherit"], env });
  }
}

/**
 * Whether programs find a library of the system.
 * @param {string} name
 */
export function hasLibrary(name) {
  // Not every account finds the program by its name.
  const env = { ...process.env, PATH: `${process.env.PATH}:/usr/sbin:/sbin` };
  const { stdout } = spawnSync("ldconfig", ["-p"], { encoding: "utf8", env });
  return String(stdout).includes(name);
}
