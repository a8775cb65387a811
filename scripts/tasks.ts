import { spawn, spawnSync } from "node:child_process";
import { readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { runBenchmarks } from "../testing/bench/run.ts";
import { startDemo } from "./demo.ts";
import { checkImports } from "./importRules.ts";
import {
  installBrowser,
  installFileDialog,
  installSpeechLibrary,
  installTestPrograms,
} from "./installPrograms.ts";

const root = join(import.meta.dirname, "..");
const builtPage = join(root, "build/renderer/index.html");

// The scripts behind the commands of the packages, because Windows starts the commands only through a shell.
const BIOME = "node_modules/@biomejs/biome/bin/biome";
const TSC = "node_modules/typescript/bin/tsc";
const VITE = "node_modules/vite/bin/vite.js";
const VITEST = "node_modules/vitest/vitest.mjs";

const TASKS: Record<string, (args: string[]) => Promise<void> | void> = {
  async start(args) {
    installBrowser();
    installSpeechLibrary();
    installFileDialog();
    buildWhenChanged();
    await run("shell/start.mjs", args);
  },

  async demo(args) {
    installBrowser();
    installSpeechLibrary();
    installFileDialog();
    buildWhenChanged();
    await startDemo(args);
  },

  installTestPrograms,

  async test(args) {
    await check();
    installTestPrograms();
    build();
    await run(VITEST, ["run", ...args]);
  },

  check,

  build,

  async package(args) {
    build();
    // Loaded here, because it brings the bundler along, which the other commands need not wait for.
    const { makePackages } = await import("./packaging/makePackages.ts");
    await makePackages(args);
  },

  async tryPackage([debianPackage = ""]) {
    const { tryPackage } = await import("./packaging/tryPackage.ts");
    await tryPackage(debianPackage);
  },

  bench(args) {
    installBrowser();
    build();
    runBenchmarks(args);
  },

  async kit() {
    await run(VITE, ["--open", "/kit.html"]);
  },
};

const [name = "", ...args] = process.argv.slice(2);
const task = TASKS[name];
if (!task) {
  console.error(`There is no command "${name}". Known are: ${Object.keys(TASKS).join(", ")}.`);
  process.exit(1);
}
await task(args);

async function check() {
  const forbidden = checkImports(root);
  for (const line of forbidden) console.error(line);
  if (forbidden.length) process.exit(1);
  await Promise.all([run(TSC, []), run(BIOME, ["check", "."])]);
}

function build() {
  const args = [VITE, "build", "--logLevel", "warn"];
  const { status } = spawnSync(process.execPath, args, { cwd: root, stdio: "inherit" });
  if (status !== 0) process.exit(status ?? 1);
}

function buildWhenChanged() {
  const builtAt = statSync(builtPage, { throwIfNoEntry: false })?.mtimeMs ?? 0;
  const sources = ["src/renderer", "src/domain/utils", "vite.config.ts", "package-lock.json"];
  if (sources.some((source) => newestChange(join(root, source)) > builtAt)) build();
}

function newestChange(path: string): number {
  const entry = statSync(path);
  const within = entry.isDirectory() ? readdirSync(path).map((name) => newestChange(join(path, name))) : [];
  return Math.max(entry.mtimeMs, ...within);
}

/** Ends this process with the same exit code when the command fails. */
function run(script: string, args: string[]) {
  return new Promise<void>((resolve) => {
    const child = spawn(process.execPath, [script, ...args], { cwd: root, stdio: "inherit" });
    for (const signal of ["SIGINT", "SIGTERM"] as const) process.on(signal, () => child.kill(signal));
    child.on("exit", (code) => (code === 0 ? resolve() : process.exit(code ?? 1)));
  });
}
