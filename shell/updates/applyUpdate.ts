import { existsSync, readFileSync, rmSync } from "node:fs";
import { isAbsolute, join, normalize, relative, sep } from "node:path";
import { changeFiles, type FileChange, readFileOrNull, sha256, undoChanges } from "./changeFiles.ts";
import { readPatchPackage } from "./patchPackage.ts";

/** The builds are those that the package names; they are missing when it could not be read. */
export type PatchApplyResult = {
  ok: boolean;
  applied: number;
  error?: string;
  fromBuild?: unknown;
  toBuild?: unknown;
  /** Files that a failure has left changed. The next start tries again to bring them back. */
  notRestored?: string[];
};

type Options = { patchPath: string; resourcesPath: string; backupRoot: string };

/** Brings the installed files from one build to the next, all of them or none. */
export function applyUpdate({ patchPath, resourcesPath, backupRoot }: Options): PatchApplyResult {
  let builds: Pick<PatchApplyResult, "fromBuild" | "toBuild"> = {};
  try {
    if (undoChanges(resourcesPath).length > 0) throw new Error("прежнее обновление ещё не отменено");
    const { manifest, payloads } = readPatchPackage(readFileSync(patchPath));
    builds = { fromBuild: manifest.fromBuild, toBuild: manifest.toBuild };
    if (!Array.isArray(manifest.files)) throw new Error("манифест без files[]");
    const changes = manifest.files.map((entry) => checkEntry(entry, resourcesPath, payloads));
    const repeated = changes.find(({ path }, index) => changes.findIndex((one) => one.path === path) < index);
    if (repeated) throw new Error(`файл указан дважды: ${repeated.path}`);

    changeFiles(resourcesPath, join(backupRoot, `patch-backup-${Date.now()}`), changes);
    removeIfPossible(patchPath);
    return { ok: true, applied: changes.length, ...builds };
  } catch (error) {
    const notRestored = undoChanges(resourcesPath);
    const failure = { ok: false, applied: 0, error: (error as Error).message, ...builds };
    return notRestored.length > 0 ? { ...failure, notRestored } : failure;
  }
}

/** The place of a manifest's path below the resources folder; null for a path that may lead elsewhere. */
export function safeTarget(resourcesPath: string, path: unknown) {
  if (typeof path !== "string" || path === "" || isAbsolute(path)) return null;
  const segments = normalize(path).split(sep);
  return segments.includes("..") ? null : join(resourcesPath, ...segments);
}

function checkEntry(
  { path, action, oldSha256, newSha256, file }: Record<string, unknown>,
  resourcesPath: string,
  payloads: Map<string, Buffer>,
): FileChange {
  const target = safeTarget(resourcesPath, path);
  if (!target) throw new Error(`недопустимый путь в манифесте: ${path}`);
  const change = { path: relative(resourcesPath, target), before: readFileOrNull(target) };

  if (action === "delete") {
    if (!change.before) throw new Error(`нет удаляемого файла: ${path}`);
    if (sha256(change.before) !== oldSha256) {
      throw new Error(`файл не совпадает с ожидаемым (delete): ${path}`);
    }
    return { ...change, after: null };
  }

  const after = payloads.get(`files/${file}`);
  if (!after) throw new Error(`нет данных для ${path} (files/${file})`);
  if (sha256(after) !== newSha256) throw new Error(`данные патча повреждены: ${path}`);
  if (action === "update") {
    if (!change.before) throw new Error(`нет обновляемого файла: ${path}`);
    if (sha256(change.before) !== oldSha256) throw new Error(`файл не совпадает с ожидаемым: ${path}`);
  } else if (action === "add") {
    if (existsSync(target)) throw new Error(`файл уже существует (add): ${path}`);
  } else {
    throw new Error(`неизвестное действие: ${path}`);
  }
  return { ...change, after };
}

/** For files that do no harm when they stay. */
export function removeIfPossible(file: string) {
  try {
    rmSync(file, { force: true });
  } catch {}
}
