// The door of every command. It runs on whatever Node the machine has, installs what is missing, and hands over
// to the runtime that the project brings along.
import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { installDebianPackages } from "./installPackages.mjs";

const root = join(import.meta.dirname ?? new URL(".", import.meta.url).pathname, "..");
const isWindows = process.platform === "win32";
const runtimePackage = `node-${isWindows ? "win" : process.platform}-${process.arch}`;
const runtime = join(root, "node_modules", runtimePackage, "bin", isWindows ? "node.exe" : "node");
const stamp = join(root, "node_modules/.installed");

installPackages();
checkRuntime();
const task = spawnSync(runtime, [join(root, "scripts/tasks.ts"), ...process.argv.slice(2)], {
  cwd: root,
  stdio: "inherit",
  env: {
    ...process.env,
    PATH: join(root, "node_modules/.bin") + (isWindows ? ";" : ":") + process.env.PATH,
  },
});
process.exit(task.status ?? 1);

function installPackages() {
  const lock = createHash("sha256")
    .update(readFileSync(join(root, "package-lock.json")))
    .digest("hex");
  if (existsSync(runtime) && existsSync(stamp) && readFileSync(stamp, "utf8") === lock) return;
  console.log("Installing the packages of the project (once, about a minute) …");
  // An existing folder only gets what has changed.
  const command = existsSync(stamp) ? "install" : "ci";
  const install = spawnSync("npm", [command, "--no-audit", "--no-fund", "--loglevel=error"], {
    cwd: root,
    stdio: "inherit",
    shell: isWindows,
    // This package brings what it needs here, and would fetch more from other places than the registry.
    env: { ...process.env, ONNXRUNTIME_NODE_INSTALL: "skip" },
  });
  if (install.status !== 0) process.exit(install.status ?? 1);
  if (!existsSync(runtime)) {
    console.error(`The registry gave no package ${runtimePackage}, which the project runs on.`);
    process.exit(1);
  }
  writeFileSync(stamp, lock);
}

/** The runtime needs a library that a small Debian lacks. */
function checkRuntime() {
  const starts = () => spawnSync(runtime, ["--version"]).status === 0;
  if (starts()) return;
  installDebianPackages(["libatomic1"]);
  if (starts()) return;
  console.error(
    "The runtime of the project does not start. Install its library: sudo apt-get install libatomic1",
  );
  process.exit(1);
}
