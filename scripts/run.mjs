// The door of every command. It installs what is missing, and hands over to the runtime that the project brings along.
// Of an older Node it can only tell that it is too old, so it is written for one.
import { spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { hasLibrary, installDebianPackages } from "./installPackages.mjs";

const root = fileURLToPath(new URL("..", import.meta.url));
const isWindows = process.platform === "win32";
const runtimePackage = `node-${isWindows ? "win" : process.platform}-${process.arch}`;
const runtime = join(root, "node_modules", runtimePackage, "bin", isWindows ? "node.exe" : "node");

checkNode();
installRuntimeLibrary();
installPackages();
const task = spawnSync(runtime, [join(root, "scripts/tasks.ts"), ...process.argv.slice(2)], {
  cwd: root,
  stdio: "inherit",
  env: {
    ...process.env,
    // Else the application would start itself once more.
    NODE_USE_SYSTEM_CA: "1",
    PATH: join(root, "node_modules/.bin") + (isWindows ? ";" : ":") + process.env.PATH,
  },
});
if (task.error) console.error(`The runtime of the project does not start: ${task.error.message}`);
process.exit(task.status === null ? 1 : task.status);

/** Under another Node npm leaves out programs that the project needs, and says nothing. */
function checkNode() {
  const [major, minor] = process.versions.node.split(".").map(Number);
  if ((major === 20 && minor >= 19) || (major === 22 && minor >= 12) || major > 22) return;
  console.error(
    `Korvan needs Node.js 22.12 or later, or version 20 from 20.19 on; this is ${process.version}.`,
  );
  process.exit(1);
}

/** A small Debian lacks it. Some packages start the runtime while npm installs them, so it is needed before them. */
function installRuntimeLibrary() {
  const isMissing = () => process.platform === "linux" && !hasLibrary("libatomic.so.1");
  if (isMissing()) installDebianPackages(["libatomic1"]);
  if (!isMissing()) return;
  console.error(
    "The runtime of the project needs a library. Install it with: sudo apt-get install libatomic1",
  );
  process.exit(1);
}

function installPackages() {
  if (findMissingPackage() === undefined) return;
  console.log("Installing the packages of the project (once, about a minute) …");
  // An existing folder only gets what has changed.
  const command = readPackages("node_modules/.package-lock.json") ? "install" : "ci";
  const install = spawnSync("npm", [command, "--no-save", "--no-audit", "--no-fund", "--loglevel=error"], {
    cwd: root,
    stdio: "inherit",
    shell: isWindows,
    // This package brings what it needs here, and would fetch more from other places than the registry.
    env: { ...process.env, ONNXRUNTIME_NODE_INSTALL: "skip" },
  });
  if (install.status !== 0) process.exit(install.status === null ? 1 : install.status);
  const missing = findMissingPackage();
  if (missing === undefined) return;
  console.error(`npm has left out ${missing}, which the project needs.`);
  process.exit(1);
}

/** The folder of a package that the project needs on this computer and that is not there in the wanted version. */
function findMissingPackage() {
  const wanted = readPackages("package-lock.json");
  const installed = readPackages("node_modules/.package-lock.json") || {};
  const isHere = (names, name) => names === undefined || [names].flat().includes(name);
  return Object.keys(wanted).find((path) => {
    const { version, optional, os, cpu, libc } = wanted[path];
    // What is optional for every computer alike belongs to something that is not for this one.
    const isNeeded =
      !optional || (os && isHere(os, process.platform) && isHere(cpu, process.arch) && isHere(libc, "glibc"));
    return path !== "" && isNeeded && (!installed[path] || installed[path].version !== version);
  });
}

/** What a lock file lists, by folder; npm keeps one of what it has installed. */
function readPackages(file) {
  const path = join(root, file);
  return existsSync(path) ? JSON.parse(readFileSync(path, "utf8")).packages : null;
}
