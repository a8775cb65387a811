/*
 * Installs the patched process.dlopen over a fake loader on a pretended Windows and follows which
 * paths it is asked for. The folder copies are really made, below a temporary root, so their
 * contents, rights and names can be checked. The patch must be installed after the platform and
 * the fake loader are set, since it reads both at that moment.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { installShortPathDlopen } from "./shortPathDlopen.ts";
import { stripWin32Prefix } from "./winShortPath.ts";

let root: string;
let source: string;
let loaded: string[];
let lines: string[];
let told: Record<string, string>;

/** A Windows whose loader refuses every path with letters outside ASCII. */
beforeEach(() => {
  root = temporaryFolder();
  source = join(root, "Анна");
  mkdirSync(join(source, "lib"), { recursive: true });
  writeFileSync(join(source, "module.node"), "module");
  writeFileSync(join(source, "lib", "needed.dll"), "new!");
  loaded = [];
  lines = [];
  told = {};
  vi.stubEnv("KORVAN_NATIVE_SHADOW_DIR", join(root, "shadow"));
  vi.stubEnv("APPDATA", join(root, "AppData"));
  // Takes the place of the Windows tool and appends its arguments to icacls.log. Without a program
  // of that name closing the folder would throw, and makeShadowDir would answer null for every
  // root.
  writeFileSync(join(root, "icacls"), `#!/bin/sh\necho "$@" >> "$0.log"`, { mode: 0o755 });
  vi.stubEnv("PATH", `${root}:${process.env.PATH}`);
  vi.spyOn(console, "log").mockImplementation((line) => lines.push(line));
  const { platform, dlopen } = process;
  Object.defineProperty(process, "platform", { value: "win32" });
  process.dlopen = (_module, path) => {
    // Noted before the refusal, so failed tries are in the list too.
    loaded.push(path);
    if (/[^ -~]/.test(path) || path.includes("broken")) throw new Error("error 193");
  };
  installShortPathDlopen((fileName, path) => {
    told[fileName] = path;
  });
  // A second installation must change nothing: it sees the mark on the first one's function and
  // returns.
  installShortPathDlopen();
  return () => {
    Object.defineProperty(process, "platform", { value: platform });
    process.dlopen = dlopen;
    vi.unstubAllEnvs();
  };
});

const load = (name: string) => process.dlopen({ exports: {} }, join(source, name));
/**
 * Gives a usable path just when the folder has a single entry. With several, the joined name does
 * not exist and the next access fails.
 */
const onlyEntry = (folder: string) => join(folder, readdirSync(folder).join("|"));
/**
 * Two levels down: the user's own folder with the random name, then the one named after the hash
 * of the source.
 */
const shadow = () => onlyEntry(onlyEntry(join(root, "shadow")));

test("a module under a Russian name loads from a copy of its folder, made once", () => {
  load("module.node");
  load("module.node");
  expect(loaded).toEqual([join(shadow(), "module.node"), join(shadow(), "module.node")]);
  expect(told).toEqual({ [join(source, "module.node")]: join(shadow(), "module.node") });
  expect(readFileSync(join(shadow(), "lib", "needed.dll"), "utf8")).toBe("new!");
  // A single line for two loads: the second found the folder in the cache.
  expect(lines).toEqual([`[win-native-paths] ASCII-тень: ${source} → ${shadow()}`]);
});

test("a copy from an earlier version is brought up to date", async () => {
  load("module.node");
  // As long as "new!", so comparing sizes would not notice the difference; the contents have to be
  // compared.
  writeFileSync(join(shadow(), "lib", "needed.dll"), "old!");
  writeFileSync(join(shadow(), "left-over.dll"), "");

  // Loading the module afresh empties its cache, as a new start of the program does. Otherwise the
  // known folder would be answered without being compared again.
  vi.resetModules();
  const { asciiShadow } = await import("./asciiShadow.ts");
  asciiShadow(join(source, "module.node"));
  expect(readFileSync(join(shadow(), "lib", "needed.dll"), "utf8")).toBe("new!");
  expect(existsSync(join(shadow(), "left-over.dll"))).toBe(false);
});

test("the copies of each user lie under a name that nobody else can know", async () => {
  load("module.node");
  const ownFolder = dirname(shadow());
  expect(statSync(ownFolder).mode & 0o777).toBe(0o700);
  expect(readFileSync(join(root, "icacls.log"), "utf8")).toContain(`${ownFolder} /inheritance:r /grant:r`);
  // Another place for the user's data stands for another user: no stored name is found there, so a
  // second folder appears beside the first.
  vi.stubEnv("APPDATA", join(root, "AppData of another"));
  vi.resetModules();
  const { asciiShadow } = await import("./asciiShadow.ts");
  asciiShadow(join(source, "module.node"));
  expect(readdirSync(join(root, "shadow"))).toHaveLength(2);
});

test("a module that fails everywhere fails with the standard load's error", () => {
  expect(() => load("broken.node")).toThrow("error 193");
  // After the copy has failed, the original path is tried last, and that error reaches the caller.
  expect(loaded.at(-1)).toBe(join(source, "broken.node"));
});

test("a folder with too many files is given up after one try", () => {
  // With module.node and lib/needed.dll these make 2050 files, above the limit of 2048.
  for (let index = 0; index < 2048; index += 1) writeFileSync(join(source, `${index}`), "");
  expect(() => load("module.node")).toThrow("error 193");
  const tries = lines.length;
  expect(lines).toContain(`[win-native-paths] тень ${join(root, "shadow")}: слишком много файлов`);
  expect(() => load("module.node")).toThrow("error 193");
  // The failure is cached as null, so the second load does not copy, or log, again.
  expect(lines).toHaveLength(tries);
});

test.each([
  ["\\\\?\\C:\\Korvan", "C:\\Korvan"],
  ["\\\\?\\UNC\\server\\share", "\\\\server\\share"],
  ["C:\\Korvan", "C:\\Korvan"],
])("%s is asked for as %s", (path, asked) => {
  expect(stripWin32Prefix(path)).toBe(asked);
});
