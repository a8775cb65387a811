/*
 * Runs applyUpdate and undoChanges on real files in a temporary folder: `install` lays out OLD and
 * packs a patch that leads to NEW, and the tests compare what the folder holds afterwards with the
 * build they expect. Failures come from `whileFailing`, which replaces the disk-changing functions
 * of node:fs for the length of one action; `killAt` builds on it to end an action at its nth
 * change. A plain call of undoChanges then plays the next start, which has to finish what was
 * left.
 */
import fs, {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { dirname, join, relative } from "node:path";
import { expect, test, vi } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { applyUpdate } from "./applyUpdate.ts";
import { isHalfChanged, sha256, undoChanges } from "./changeFiles.ts";
import { createPatchPackage } from "./patchPackage.ts";

type Build = Record<string, string>;

const OLD: Build = {
  "app/build-info.json": "133",
  "app/main.ts": "old main",
  "app/lists/tags.ts": "tags",
  "app/lists/old.ts": "gone in the new build",
  "app/same.ts": "same",
  // Where a file was, the new build has a folder.
  "app/page": "a page",
};
/**
 * app/page is a file in OLD and a folder here, so it has to be deleted before app/page/index.html
 * is put in place, and an undo has to take the folder away before the file can come back.
 */
const NEW: Build = {
  "app/build-info.json": "134",
  "app/main.ts": "",
  "app/lists/tags.ts": "more tags",
  "app/same.ts": "same",
  "app/page/index.html": "pages",
  "app/new/deep/file.ts": "new",
};

function writeBuild(folder: string, build: Build) {
  for (const [path, text] of Object.entries(build)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), text);
  }
}

/** Files with their text; an empty folder has none. */
function readBuild(folder: string): Build {
  const paths = readdirSync(folder, { recursive: true, encoding: "utf8" }).map((name) => join(folder, name));
  const isFile = (path: string) => statSync(path).isFile();
  const isEmpty = (path: string) => !isFile(path) && readdirSync(path).length === 0;
  // Empty folders get an entry of their own, so one that an update or an undo leaves behind makes
  // the comparison with a build fail.
  return Object.fromEntries(
    paths
      .filter((path) => isFile(path) || isEmpty(path))
      .map((path) => [relative(folder, path), isFile(path) ? readFileSync(path, "utf8") : "(empty folder)"]),
  );
}

/**
 * Called with undefined for a file that one build lacks, so that every entry has both digests;
 * checkEntry doesn't compare the old one of an added file or the new one of a deleted file.
 */
const digest = (text = "") => sha256(Buffer.from(text));

/** The entries that lead from one build to the other; what is deleted comes first. */
function entriesBetween(from: Build, to: Build) {
  const paths = [...new Set([...Object.keys(from), ...Object.keys(to)])].filter(
    (path) => from[path] !== to[path],
  );
  // The sort is stable and puts paths that the new build lacks in front: app/lists/old.ts and
  // app/page get the numbers 0 and 1, app/build-info.json gets 2, and app/new/deep/file.ts comes
  // last with 6.
  const deletesFirst = paths.sort((a, b) => Number(a in to) - Number(b in to));
  return deletesFirst.map((path, file) => ({
    path,
    action: path in from ? (path in to ? "update" : "delete") : "add",
    oldSha256: digest(from[path]),
    newSha256: digest(to[path]),
    file,
  }));
}

/** An installed old build and the way to the new one. */
function install({ files = entriesBetween(OLD, NEW) as unknown } = {}) {
  const root = temporaryFolder();
  const resourcesPath = join(root, "resources");
  const backupRoot = join(root, "update-backup");
  const patchPath = join(root, "patch.tar.gz");
  writeBuild(resourcesPath, OLD);
  // The data belongs to OLD and NEW whatever manifest a test passes in `files`, so a wrong entry
  // can still point at real data.
  const payload = entriesBetween(OLD, NEW).map(({ path, file }) => ({
    name: `files/${file}`,
    data: Buffer.from(NEW[path] ?? ""),
  }));
  const manifest = { format: "korvan-filepatch", formatVersion: 1, fromBuild: 133, toBuild: 134, files };
  writeFileSync(patchPath, createPatchPackage(manifest as never, payload));
  const copies = () => (existsSync(backupRoot) ? readdirSync(backupRoot) : []);
  return { resourcesPath, backupRoot, patchPath, copies };
}

test("a patch gives exactly the new build", () => {
  const installation = install();
  const { resourcesPath, patchPath, copies } = installation;
  const applied = entriesBetween(OLD, NEW).length;
  expect(applyUpdate(installation)).toEqual({ ok: true, applied, fromBuild: 133, toBuild: 134 });
  expect(readBuild(resourcesPath)).toEqual(NEW);
  expect(copies()).toEqual([]);
  expect(existsSync(patchPath)).toBe(false);
});

const CHANGING_CALLS = ["writeFileSync", "mkdirSync", "renameSync", "rmSync", "rmdirSync"] as const;

/** Runs the action while changes of the disk fail, as they do when `fails` says so. */
function whileFailing(fails: (call: string, path: string) => boolean, action: () => void) {
  let hasFailed = false;
  const spies = CHANGING_CALLS.map((name) => {
    const original = fs[name] as (...args: unknown[]) => unknown;
    // `fails` sees the arguments joined by commas, so a rename reads as "from,to" and can be
    // recognized by its end.
    return vi.spyOn(fs, name).mockImplementation((...args: unknown[]) => {
      // Without the flush, which takes most of the time and only matters to a disk that loses its power.
      if (!fails(name, args.join())) return original(...(name === "writeFileSync" ? args.slice(0, 2) : args));
      // The first write that fails leaves a torn file, as a process that dies while writing may;
      // later ones leave nothing, because by then it is gone.
      if (name === "writeFileSync" && !hasFailed) original(args[0], "half");
      hasFailed = true;
      throw new Error("the disk refuses");
    });
  });
  // No waiting for better times.
  let now = 0;
  // Each look at the clock is a minute later: `insist` sets a deadline of 60,000 + 10,000 =
  // 70,000, reads 120,000 after the first failure and throws without a pause.
  const clock = vi.spyOn(Date, "now").mockImplementation(() => {
    now += 60_000;
    return now;
  });
  // Named imports of a built-in module don't follow changes of its default export by themselves;
  // without this call changeFiles.ts would go on using the real functions. The second call, after
  // the spies are restored, gives them back.
  syncBuiltinESMExports();
  try {
    action();
  } finally {
    for (const spy of [...spies, clock]) spy.mockRestore();
    syncBuiltinESMExports();
  }
}

/** Runs the action as if its process were killed at the given change of the disk; answers whether it came so far. */
function killAt(step: number, action: () => void) {
  let steps = 0;
  const isDead = () => {
    steps += 1;
    // From the given change on each one fails, so the undo that applyUpdate tries in its own catch
    // can't change the disk either.
    return steps >= step;
  };
  try {
    whileFailing(isDead, action);
  } catch {
    // Nobody is left to handle it.
  }
  // False when the action needed fewer changes than `step`; that ends the loops below.
  return steps >= step;
}

test("killed at any step, also while it is undone, an update leaves the old build or the new one", () => {
  const ends = { old: 0, new: 0 };
  // Update step 1 begins with undo step 2, step 2 with 3, step 3 with 1, and each goes on by
  // threes from a fresh installation. The inner loop ends at an undo that got through, the outer
  // one at an update that did.
  for (let step = 1, isKilled = true; isKilled; step++) {
    // Each undo is killed at every third step, beginning with another one for each update.
    for (let undoStep = 1 + (step % 3), isUndoKilled = true; isUndoKilled; undoStep += 3) {
      const installation = install();
      const { resourcesPath, copies } = installation;
      isKilled = killAt(step, () => applyUpdate(installation));
      isUndoKilled = killAt(undoStep, () => undoChanges(resourcesPath));

      // The disk works again, so this call must finish whatever the two kills have left.
      expect(undoChanges(resourcesPath)).toEqual([]);
      const build = readBuild(resourcesPath);
      // The build number only picks the build to compare with; a mixture of both fails at the
      // comparison of all files.
      const isNew = build["app/build-info.json"] === "134";
      expect(build, `killed at ${step}, then at ${undoStep}`).toEqual(isNew ? NEW : OLD);
      expect(isHalfChanged(resourcesPath)).toBe(false);
      expect(copies()).toEqual([]);
      ends[isNew ? "new" : "old"] += 1;
    }
  }
  // Guards against loops that end early and prove little. Kills before the last rename end in the
  // old build; those during the removal of the copies end in the new one, since undoChanges then
  // finds each file at its new digest.
  expect(ends.old).toBeGreaterThan(50);
  expect(ends.new).toBeGreaterThan(1);
});

test("a file that does not come back keeps its copy, and the others come back", () => {
  const installation = install();
  const { resourcesPath, copies } = installation;
  // The last new file can't be put in its place, and then one of the old ones can't either.
  const isStuck = (call: string, paths: string) =>
    call === "renameSync" && /(deep.file|restored,.*main)\.ts$/.test(paths);
  // The pattern with `restored,` fits only the rename of an undo, so the update itself can still
  // replace app/main.ts. The undo goes on past that file and brings the others back.
  whileFailing(isStuck, () => {
    expect(applyUpdate(installation)).toEqual({
      ok: false,
      applied: 0,
      error: "the disk refuses",
      fromBuild: 133,
      toBuild: 134,
      notRestored: ["app/main.ts"],
    });
  });
  // The folder still holds .update with the journal, so only the files of the build are compared.
  expect(readBuild(resourcesPath)).toMatchObject({ ...OLD, "app/main.ts": NEW["app/main.ts"] });
  expect(copies()).toHaveLength(1);

  expect(undoChanges(resourcesPath)).toEqual([]);
  expect(readBuild(resourcesPath)).toEqual(OLD);
  expect(copies()).toEqual([]);
});

test("what an installer has replaced since is left alone", () => {
  const installation = install();
  const { resourcesPath } = installation;
  let isDead = false;
  const diesAfterFirstFile = (_call: string, paths: string) => {
    const wasDead = isDead;
    isDead ||= paths.endsWith("build-info.json");
    return wasDead;
  };
  // The rename onto build-info.json still goes through, because the predicate answers with the
  // state before it; the changes after it fail, those of the undo included.
  whileFailing(diesAfterFirstFile, () => applyUpdate(installation));
  expect(isHalfChanged(resourcesPath)).toBe(true);
  rmSync(join(resourcesPath, "app"), { recursive: true });
  // The digest of "140" is neither the old nor the new one in the journal, and one such file is
  // enough for undoChanges to restore nothing and drop the copies.
  const later = { ...NEW, "app/build-info.json": "140", "app/same.ts": "changed" };
  writeBuild(resourcesPath, later);

  expect(undoChanges(resourcesPath)).toEqual([]);
  expect(readBuild(resourcesPath)).toEqual(later);
});

/**
 * A right update of app/same.ts that borrows the data of app/lists/tags.ts, so its digest fits.
 * The rows below change it just enough for one check to fail.
 */
const entry = (changes: object) => ({
  path: "app/same.ts",
  action: "update",
  oldSha256: digest("same"),
  newSha256: digest("more tags"),
  file: entriesBetween(OLD, NEW).find(({ path }) => path.endsWith("tags.ts"))?.file,
  ...changes,
});

test.each([
  { files: {}, error: "манифест без files[]" },
  { files: [entry({ path: "../out.ts" })], error: "недопустимый путь в манифесте: ../out.ts" },
  { files: [entry({ path: "/etc/passwd" })], error: "недопустимый путь в манифесте: /etc/passwd" },
  { files: [entry({ path: "a/../../b" })], error: "недопустимый путь в манифесте: a/../../b" },
  { files: [entry({ action: "delete", path: "none" })], error: "нет удаляемого файла: none" },
  {
    files: [entry({ action: "delete", oldSha256: digest() })],
    error: "файл не совпадает с ожидаемым (delete): app/same.ts",
  },
  { files: [entry({ file: 99 })], error: "нет данных для app/same.ts (files/99)" },
  { files: [entry({ newSha256: digest("x") })], error: "данные патча повреждены: app/same.ts" },
  { files: [entry({ path: "none" })], error: "нет обновляемого файла: none" },
  { files: [entry({ oldSha256: digest("x") })], error: "файл не совпадает с ожидаемым: app/same.ts" },
  { files: [entry({ action: "add" })], error: "файл уже существует (add): app/same.ts" },
  { files: [entry({ action: "chmod" })], error: "неизвестное действие: app/same.ts" },
  { files: [entry({}), entry({ path: "app/./same.ts" })], error: "файл указан дважды: app/same.ts" },
])("$error: nothing is changed", ({ files, error }) => {
  // An entry before it that is right must not be carried out either.
  const isList = Array.isArray(files);
  // The entry in front deletes app/lists/old.ts. It passes its own check, but changeFiles runs
  // only once the whole list has passed, so the file must still be there.
  const installation = install({ files: isList ? [entriesBetween(OLD, NEW)[0], ...files] : files });
  expect(applyUpdate(installation)).toEqual({ ok: false, applied: 0, error, fromBuild: 133, toBuild: 134 });
  expect(readBuild(installation.resourcesPath)).toEqual(OLD);
  expect(existsSync(installation.patchPath)).toBe(true);
});
