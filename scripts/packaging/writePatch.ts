import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join, relative, sep } from "node:path";
import { applyUpdate } from "../../shell/updates/applyUpdate.ts";
import { sha256 } from "../../shell/updates/changeFiles.ts";
import { type ArchiveEntry, createPatchPackage, type PatchEntry } from "../../shell/updates/patchPackage.ts";

/** A build with the folder of all that its package installs. */
type Build = { folder: string; version: string; build: number };

/**
 * Writes the patch that makes the later build of the earlier one, whose folder is used up, because the patch is tried
 * out on it. Answers what stands in the way: patches change only files below `resources`. Then there is none.
 */
export function writePatch(patchPath: string, resources: string, from: Build, to: Build) {
  const before = readDigests(from.folder);
  const after = readDigests(to.folder);
  const paths = [...new Set([...before.keys(), ...after.keys()])];
  const changed = paths.filter((path) => before.get(path) !== after.get(path));
  const unreachable = changed.filter((path) => !path.startsWith(`${resources}/`));
  if (unreachable.length > 0) return unreachable;

  const payload: ArchiveEntry[] = [];
  const files = changed.map((path): PatchEntry => {
    const entry = { path: path.slice(resources.length + 1), oldSha256: before.get(path) };
    if (!after.has(path)) return { ...entry, action: "delete" };
    const data = readFileSync(join(to.folder, path));
    const file = payload.push({ name: `files/${payload.length}`, data }) - 1;
    const action = before.has(path) ? "update" : "add";
    return { ...entry, action, newSha256: after.get(path), size: data.length, file };
  });
  // What goes away makes room first: a folder may take the name of a file.
  files.sort((a, b) => Number(b.action === "delete") - Number(a.action === "delete"));
  const manifest = {
    format: "korvan-filepatch" as const,
    formatVersion: 1 as const,
    platform: process.platform,
    fromVersion: from.version,
    fromBuild: from.build,
    toVersion: to.version,
    toBuild: to.build,
    createdAt: new Date().toISOString(),
    files,
  };
  const patch = createPatchPackage(manifest, payload);

  const trial = { patchPath: join(from.folder, "trial.tar.gz"), backupRoot: join(from.folder, "trial") };
  writeFileSync(trial.patchPath, patch);
  const { error } = applyUpdate({ ...trial, resourcesPath: join(from.folder, resources) });
  if (error) return [error];
  writeFileSync(patchPath, patch);
  return [];
}

/** By path, with "/" between folders. */
function readDigests(folder: string) {
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true });
  const files = entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
  return new Map(
    files.map((file) => [relative(folder, file).replaceAll(sep, "/"), sha256(readFileSync(file))]),
  );
}
