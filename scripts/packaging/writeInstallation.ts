import { execFileSync } from "node:child_process";
import { cpSync, existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join, relative, sep } from "node:path";
import { build } from "vite";
import { joinPrograms } from "./joinPrograms.ts";

const root = join(import.meta.dirname, "../..");
const { platform, arch } = process;

/** Works wherever the folder lies, also when it is called through a link. */
const LAUNCHER = `#!/bin/sh
folder=$(dirname "$(readlink -f "$0")")
export NODE_USE_SYSTEM_CA=1
exec "$folder/node" "$folder/start.mjs" "$@"
`;

/** The runtime lies beside the application, and pages are never drawn by the main process. */
const UNUSED_PACKAGES = /^node-(linux|win)-|^@napi-rs\/canvas/;
/** What only helps to develop. */
const UNUSED_FILES = /\.map$|\.d\.[cm]?ts$/;
/** One package brings its libraries for every system. */
const SYSTEM_LIBRARIES = /onnxruntime-node\/bin\/[^/]+\/(\w+)(?:\/(\w+))?/;

/**
 * Writes everything that an installed application consists of. Patches change only what lies below `resources`, so all
 * but the runtime and the start lies there, in the same order as in the source tree.
 */
export async function writeInstallation(folder: string, buildNumber: number) {
  const application = join(folder, "resources/app");
  for (const name of ["package.json", "resources", "build/renderer", ...usedPackages()]) {
    cpSync(join(root, name), join(application, name), { recursive: true, filter: isUsed });
  }
  await joinPrograms(root, application, "shell/start.mjs");
  const buildInfo = { build: buildNumber, builtAt: new Date().toISOString(), line: null };
  writeFileSync(join(application, "resources/build-info.json"), JSON.stringify(buildInfo));
  await writeStart(folder);
  // A patch that empties a folder removes it, so no build has any.
  execFileSync("find", [folder, "-type", "d", "-empty", "-delete"]);
  cpSync(join(root, "node_modules", `node-${platform}-${arch}`, "bin/node"), join(folder, "node"));
}

/**
 * Writes what starts an application with the runtime beside it. All that the start imports is made one file with it, so
 * it needs nothing below `resources`.
 */
export async function writeStart(folder: string) {
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "korvan"), LAUNCHER, { mode: 0o755 });
  await build({
    configFile: false,
    publicDir: false,
    logLevel: "warn",
    build: {
      ssr: join(root, "shell/updates/installedStart.ts"),
      outDir: folder,
      emptyOutDir: false,
      rolldownOptions: { output: { entryFileNames: "start.mjs" } },
    },
  });
}

/** The folders of the packages that the main process loads; what pages need is built into them. */
function usedPackages() {
  const { packages } = JSON.parse(readFileSync(join(root, "package-lock.json"), "utf8"));
  return Object.keys(packages).filter((path) => {
    const name = path.replace("node_modules/", "");
    const isUnused = !name || packages[path].dev || UNUSED_PACKAGES.test(name);
    return !isUnused && existsSync(join(root, path));
  });
}

function isUsed(file: string) {
  const path = relative(root, file).replaceAll(sep, "/");
  const [, system = platform, processor = arch] = SYSTEM_LIBRARIES.exec(path) ?? [];
  return !UNUSED_FILES.test(path) && system === platform && processor === arch;
}
