import { execFileSync } from "node:child_process";
import { createHash, randomBytes } from "node:crypto";
import { copyFileSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";
import { findFolder, makePrivateFolder } from "../desktop/folders.ts";
import { stripWin32Prefix } from "./winShortPath.ts";

const SHADOW_MAX_FILES = 2048;
const SHADOW_MAX_BYTES = 512 * 1024 * 1024;
const PROBE = ".w";

// biome-ignore lint/suspicious/noControlCharactersInRegex: ASCII begins with them.
export const isAscii = (text: string) => /^[\x00-\x7f]*$/.test(text);

export const log = (text: string) => console.log(`[win-native-paths] ${text}`);

/** Shadow folders by source folder; null where none could be made, so that it is not tried again. */
const shadowCache = new Map<string, string | null>();

/**
 * The path of a native module in a copy of its folder that has a plain ASCII path; null when no such copy can be
 * made. The whole folder comes along, because the module loads libraries beside it.
 */
export function asciiShadow(fileName: string) {
  const path = stripWin32Prefix(fileName);
  const source = dirname(path);
  const key = source.toLowerCase();
  if (!shadowCache.has(key)) shadowCache.set(key, makeShadow(source));
  const shadow = shadowCache.get(key);
  return shadow ? join(shadow, basename(path)) : null;
}

function makeShadow(source: string) {
  const ownName = ownFolderName();
  for (const root of shadowRootCandidates()) {
    try {
      const shadow = makeShadowDir(source, join(root, ownName));
      if (!shadow) continue;
      log(`ASCII-тень: ${source} → ${shadow}`);
      return shadow;
    } catch (error) {
      log(`тень ${root}: ${error instanceof Error ? error.message : error}`);
    }
  }
  log(`ASCII-тень недоступна для ${source} — штатная загрузка`);
  return null;
}

function shadowRootCandidates() {
  const { KORVAN_NATIVE_SHADOW_DIR, PROGRAMDATA, SystemRoot } = process.env;
  const roots = [
    KORVAN_NATIVE_SHADOW_DIR,
    PROGRAMDATA && isAscii(PROGRAMDATA) && join(PROGRAMDATA, "Korvan", "native"),
    SystemRoot && join(SystemRoot, "Temp"),
    tmpdir(),
  ];
  return roots.filter((root): root is string => Boolean(root));
}

/**
 * All accounts of the computer can write where the copies lie. Under a name that they cannot know beforehand, none of
 * them can have laid libraries of their own ready. It stays the same, so that later runs find their copies.
 */
function ownFolderName() {
  const userData = findFolder("userData", "Korvan");
  const file = join(userData, "native-folder");
  const name = randomBytes(16).toString("hex");
  try {
    makePrivateFolder(userData);
    writeFileSync(file, name, { flag: "wx", mode: 0o600 });
    return name;
  } catch {
    // It is there already, or nothing can be kept.
    return readOwnName(file) ?? name;
  }
}

function readOwnName(file: string) {
  try {
    return /^[0-9a-f]{32}$/.exec(readFileSync(file, "utf8"))?.[0];
  } catch {
    return undefined;
  }
}

/** Answers null when the root cannot serve; throws when the source is too large or copying fails. */
export function makeShadowDir(source: string, root: string) {
  const name = createHash("md5").update(source.toLowerCase()).digest("hex");
  const shadow = join(root, name);
  if (!isAscii(shadow)) return null;
  try {
    makePrivateFolder(root);
    closeToOthers(root);
    mkdirSync(shadow, { recursive: true });
    writeFileSync(join(shadow, PROBE), "ok");
  } catch {
    return null;
  }
  mirror(source, shadow, { files: 0, bytes: 0 });
  return shadow;
}

/** Takes away the rights that a folder of Windows has inherited. It fails for one that belongs to somebody else. */
function closeToOthers(folder: string) {
  const { USERDOMAIN, USERNAME } = process.env;
  const owner = `${USERDOMAIN}\\${USERNAME}:(OI)(CI)F`;
  const args = [folder, "/inheritance:r", "/grant:r", owner];
  execFileSync("icacls", args, { stdio: "ignore", windowsHide: true });
}

/** Makes `copy` hold what `source` holds: a library left over from an earlier version could be loaded too. */
function mirror(source: string, copy: string, total: { files: number; bytes: number }) {
  const entries = readdirSync(source, { withFileTypes: true });
  const kept = new Set([PROBE, ...entries.map(({ name }) => name)]);
  for (const name of readdirSync(copy)) {
    if (!kept.has(name)) rmSync(join(copy, name), { recursive: true, force: true });
  }

  for (const entry of entries) {
    const from = join(source, entry.name);
    const to = join(copy, entry.name);
    if (entry.isDirectory()) {
      mkdirSync(to, { recursive: true });
      mirror(from, to, total);
    } else if (entry.isFile()) {
      total.files += 1;
      if (total.files > SHADOW_MAX_FILES) throw new Error("слишком много файлов");
      const size = statSync(from, { throwIfNoEntry: false })?.size;
      if (size === undefined) continue;
      total.bytes += size;
      if (total.bytes > SHADOW_MAX_BYTES) throw new Error("слишком большой каталог");
      if (!isSameFile(from, to, size)) copyFileSync(from, to);
    }
  }
}

function isSameFile(from: string, to: string, size: number) {
  const copied = statSync(to, { throwIfNoEntry: false });
  return copied?.size === size && readFileSync(from).equals(readFileSync(to));
}
