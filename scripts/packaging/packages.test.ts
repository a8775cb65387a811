/*
 * Tests the packaging and what an installed application does when its files change under it. The
 * start is written once; tests that need an installation copy it into a folder of their own, add a
 * few small files as the application and run the result as a real process. What that prints tells
 * which build ran, how often and with which arguments. For a broken update the test itself holds
 * the lock and decides when the waiting start may go on.
 */
import { execFileSync, spawn } from "node:child_process";
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { text } from "node:stream/consumers";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createSingleInstanceLock } from "../../shell/desktop/singleInstance.ts";
import { changeFiles, isHalfChanged, undoChanges } from "../../shell/updates/changeFiles.ts";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { joinPrograms } from "./joinPrograms.ts";
import { writeStart } from "./writeInstallation.ts";
import { writePatch } from "./writePatch.ts";

const RESOURCES = "opt/korvan/resources";
const START = "app/shell/start.mjs";
const BUILD_133 = 'console.log("build 133", ...process.argv.slice(2));';
const BUILD_134 = BUILD_133.replace("133", "134");

/**
 * Filled once before the tests and only copied from then on, so no test may write into it.
 */
let start: string;

beforeAll(async () => {
  start = mkdtempSync(join(tmpdir(), "korvan-start-"));
  await writeStart(start);
  symlinkSync(process.execPath, join(start, "node"));
});

afterAll(() => rmSync(start, { recursive: true }));

/** What a package installs, with an application of a few files. */
function unpack(files: Record<string, string>) {
  const folder = temporaryFolder();
  // A relative link would otherwise be resolved against `start`, and the copy would point back
  // there.
  cpSync(start, join(folder, "opt/korvan"), { recursive: true, verbatimSymlinks: true });
  for (const [path, content] of Object.entries(files)) {
    // A path may climb out of the resources: `../license` lands at `opt/korvan/license`, where a
    // patch can't reach.
    const file = join(folder, RESOURCES, path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, content);
  }
  return folder;
}

function install(files: Record<string, string>) {
  const folder = unpack(files);
  const resources = join(folder, RESOURCES);
  const command = join(folder, "command");
  symlinkSync(join(folder, "opt/korvan/korvan"), command);
  /** Answers what the application printed. */
  const run = (...args: string[]) => {
    // The test's folder comes first, so a `zenity` placed there hides the system's; the logs and
    // the lock are found under this folder too.
    const PATH = `${folder}:${process.env.PATH}`;
    const env = { ...process.env, PATH, HOME: folder, XDG_CONFIG_HOME: folder };
    const child = spawn(command, args, { env, stdio: ["ignore", "pipe", "inherit"] });
    // The output ends only when every process that holds it has ended or closed it, so a start
    // that begins anew is read to its last line.
    return text(child.stdout);
  };
  return { folder, resources, run };
}

test("programs that were joined find each other, and what lies beside their sources", async () => {
  const root = temporaryFolder();
  const write = (path: string, code: string) => {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), code);
  };
  write("shell/start.mjs", `const { speak } = await import("./voice/speak.ts"); speak();`);
  write(
    "shell/voice/speak.ts",
    `import { execFileSync } from "node:child_process";
     import { fileURLToPath } from "node:url";
     const program: string = fileURLToPath(new URL("../../src/words/program.ts", import.meta.url));
     export const speak = () => execFileSync(process.execPath, [program], { stdio: "inherit" });`,
  );
  write("src/words/program.ts", `import { words } from "../files/words.ts"; console.log(...words);`);
  write(
    "src/files/words.ts",
    `import { readFileSync } from "node:fs";
     import { join } from "node:path";
     export const words: string[] = [
       readFileSync(join(import.meta.dirname, "../../resources/first"), "utf8"),
       readFileSync(new URL("../../resources/second", import.meta.url), "utf8"),
     ];`,
  );
  const folder = temporaryFolder();
  mkdirSync(join(folder, "resources"));
  writeFileSync(join(folder, "resources/first"), "one");
  writeFileSync(join(folder, "resources/second"), "two");

  // Joined, the code of `speak.ts` lies in `shell` instead of `shell/voice`, so its URL is
  // resolved from `voice/`, and `../../src/words/program.mjs` still leads to `src/words`. Likewise
  // `words.ts` moves from `src/files` to `src/words` and finds the resources by way of `../files`.
  await joinPrograms(root, folder, "shell/start.mjs");
  rmSync(root, { recursive: true });
  expect(execFileSync(process.execPath, [join(folder, "shell/start.mjs")], { encoding: "utf8" })).toBe(
    "one two\n",
  );
});

test("a patch brings an installed application to the next build", async () => {
  const { folder, run } = install({ [START]: BUILD_133, "app/old": "", "app/page": "a file" });
  const earlier = {
    folder: unpack({ [START]: BUILD_133, "app/old": "", "app/page": "a file" }),
    version: "0.2.3",
    build: 133,
  };
  const later = {
    folder: unpack({ [START]: BUILD_134, "app/page/index": "a folder" }),
    version: "0.2.3",
    build: 134,
  };
  const patch = join(folder, "patch.tar.gz");
  expect(writePatch(patch, RESOURCES, earlier, later)).toEqual([]);

  // A link comes from outside, and so may everything behind it.
  expect(await run("korvan://chat", "--apply-update", patch)).toBe(
    `build 133 korvan://chat --apply-update ${patch}\n`,
  );
  expect(await run("--apply-update", patch)).toBe("");
  expect(await run("korvan://chat")).toBe("build 134 korvan://chat\n");
  // The four are the changed start, the removed `app/old` and `app/page`, and the added
  // `app/page/index`, which needs the file `page` gone first.
  expect(readFileSync(join(folder, "korvan/logs/apply-update.log"), "utf8")).toContain(
    '"ok":true,"applied":4',
  );
});

test("there is no patch where one can't bring everything along", () => {
  const patch = join(temporaryFolder(), "patch.tar.gz");
  const build = (files: Record<string, string>) => ({ folder: unpack(files), version: "0.2.3", build: 133 });
  const obstacles = (from: Record<string, string>, to: Record<string, string>) =>
    writePatch(patch, RESOURCES, build(from), build(to));
  expect(obstacles({}, { "../license": "", "app/new": "" })).toEqual(["opt/korvan/license"]);
  // A file can't take the name of a folder.
  expect(obstacles({ "page/index": "" }, { page: "" })).toEqual(["файл уже существует (add): page"]);
  expect(existsSync(patch)).toBe(false);
});

/** As after a kill: the start is new already, the rest is not. */
function breakOff({ folder, resources }: { folder: string; resources: string }) {
  // The second change wants a file below `start.mjs`, which is itself a file, so it must fail
  // after the first has been written.
  const changes = [
    { path: START, before: Buffer.from(BUILD_133), after: Buffer.from("a half new application") },
    { path: `${START}/impossible`, before: null, after: Buffer.from("") },
  ];
  expect(() => changeFiles(resources, join(folder, "backup"), changes)).toThrow();
  expect(readFileSync(join(resources, START), "utf8")).toBe("a half new application");
}

/** Gives the application a desktop whose boxes stay until somebody closes them; answers the open one's text. */
function watchBoxes(folder: string) {
  const file = join(folder, "box");
  // A shell runs a trap only once its foreground command has ended, so the sleep runs in the
  // background and `wait` lets TERM through at once. The file exists as long as the box is open.
  const script = `#!/bin/sh
    trap 'kill $!; rm "${file}"; exit 1' TERM
    echo "$*" > "${file}"
    sleep 60 & wait`;
  writeFileSync(join(folder, "zenity"), script, { mode: 0o755 });
  return () => (existsSync(file) ? readFileSync(file, "utf8") : null);
}

test.each([
  { end: "breaks off", finish: () => {} },
  // The build that it starts has the lock at once.
  { end: "leads to a running application", finish: undoChanges, keepsLock: true },
])("a start waits for an update, tells so, and opens when that $end", async ({ finish, keepsLock }) => {
  const installation = install({ [START]: BUILD_133 });
  const { folder, resources, run } = installation;
  const openBox = watchBoxes(folder);
  const lock = createSingleInstanceLock(join(folder, "korvan"));
  expect(lock.request()).toBe(true);
  breakOff(installation);

  const started = run();
  await expect.poll(openBox).toContain("Обновление Korvan сейчас устанавливается.");
  expect(isHalfChanged(resources)).toBe(true);
  finish(resources);
  // In the first case the files are still half changed when the lock comes free, so the start
  // itself has to bring build 133 back. In the second they are whole again, and it must open
  // although the lock is still held.
  if (!keepsLock) lock.release();
  expect(await started).toBe("build 133\n");
  expect(isHalfChanged(resources)).toBe(false);
  await expect.poll(openBox).toBeNull();
  lock.release();
});

test("a start whose files changed while it loaded them begins anew", async () => {
  // The first start finds an update at work, which has ended before the application has the lock.
  const application = `
    import { existsSync, writeFileSync } from "node:fs";
    const mark = new URL("../../mark", import.meta.url);
    console.log(existsSync(mark) ? "one build" : "two builds", ...process.argv.slice(2));
    if (!existsSync(mark)) writeFileSync(mark, "");`;
  const { run } = install({ [START]: application });
  // The mark is missing at the first run and written after its line, so the second line proves one
  // more start with the same arguments.
  expect(await run("korvan://chat")).toBe("two builds korvan://chat\none build korvan://chat\n");
});

test.each([
  { when: "takes away what it has yet to load", next: 'await import("./partOfBuild133.mjs");' },
  { when: "comes just before its end", next: "" },
])("a start begins anew when the system's installer $when", async ({ next }) => {
  // The application plays the installer: it writes build 134 beside its own file and renames it
  // into place, while the old code in memory runs on. In the first row it then imports a file that
  // does not exist and fails; in the second it simply ends. Either way only build 134 prints.
  const application = `
    import { renameSync, writeFileSync } from "node:fs";
    import { fileURLToPath } from "node:url";
    const file = fileURLToPath(import.meta.url);
    writeFileSync(file + ".dpkg-new", ${JSON.stringify(BUILD_134)});
    renameSync(file + ".dpkg-new", file);
    ${next}`;
  const { run } = install({ [START]: application });
  expect(await run("korvan://chat")).toBe("build 134 korvan://chat\n");
});
