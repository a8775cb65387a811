import { statSync } from "node:fs";
import { join } from "node:path";
import { sha256File } from "../../src/domain/services/sha256File.ts";
import type { DownloadedUpdate } from "../../src/domain/services/updates/UpdateTransport.ts";
import { toBuildNumber } from "../../src/domain/utils/appVersions.ts";
import { readStateFile, writeStateFile } from "../startup/stateFile.ts";
import { removeIfPossible } from "./applyUpdate.ts";
import { failedPatchFile, INSTALLING_MS } from "./updateMarks.ts";

type Running = { version: string; build: number | null };

/** The update that was downloaded last. It is remembered until the running build has caught up with it. */
export class StoredUpdate {
  readonly #file: string;
  readonly #failedPatchFile: string;
  readonly #running: Running;
  #downloadedFile: DownloadedUpdate | null;
  #failed: DownloadedUpdate | null = null;

  constructor({ userDataFolder, running }: { userDataFolder: string; running: Running }) {
    this.#file = join(userDataFolder, "pending-update.json");
    this.#failedPatchFile = failedPatchFile(userDataFolder);
    this.#running = running;
    this.#downloadedFile = this.#restorePendingMarker();
  }

  get downloadedFile() {
    return this.#downloadedFile;
  }

  /** What was to be installed when the application ended, although the build before still runs. */
  get failed() {
    return this.#failed;
  }

  /** The next start tells from it whether the installation has failed. */
  noteInstallation() {
    writeStateFile(this.#file, { ...this.#downloadedFile, installedAt: Date.now() });
  }

  replace(update: DownloadedUpdate) {
    this.#downloadedFile = update;
    writeStateFile(this.#file, update);
  }

  forget() {
    this.#downloadedFile = null;
    removeIfPossible(this.#file);
  }

  /** Whether the file is still what was downloaded. */
  async isIntact({ path, size, sha256 }: DownloadedUpdate) {
    if (fileSize(path) !== size) return false;
    return sha256 === null || (await sha256File(path).catch(() => null)) === sha256;
  }

  /** Whether the patch between two builds could not be applied on this computer. */
  hasFailed(patch: { fromBuild?: unknown; toBuild?: unknown }) {
    const failed = readStateFile(this.#failedPatchFile);
    return (
      failed !== null &&
      toBuildNumber(failed.fromBuild) === toBuildNumber(patch.fromBuild) &&
      toBuildNumber(failed.toBuild) === toBuildNumber(patch.toBuild)
    );
  }

  /** A failure says nothing about patches for another build than the one it was met with. */
  dropOldFailure() {
    const failed = readStateFile(this.#failedPatchFile);
    const { build } = this.#running;
    if (!failed || build === null || toBuildNumber(failed.fromBuild) === build) return;
    removeIfPossible(this.#failedPatchFile);
    console.log("[updater] stale delta-failed marker removed");
  }

  #restorePendingMarker(): DownloadedUpdate | null {
    const record = readStateFile(this.#file);
    if (!record) return null;
    const { isPatch, fromBuild, toBuild } = record;
    const path = String(record.path ?? "");
    const size = fileSize(path);
    const update: DownloadedUpdate = {
      version: String(record.version ?? ""),
      build: toBuildNumber(record.build),
      path,
      size,
      sha256: typeof record.sha256 === "string" ? record.sha256 : null,
      ...(isPatch === true && { isPatch, fromBuild: Number(fromBuild), toBuild: Number(toBuild) }),
    };
    const isWhole = size > 0 && (!record.size || size === record.size);
    if (!isWhole || this.#isOvertaken(update)) {
      removeIfPossible(this.#file);
      return null;
    }
    const isFailedPatch = this.#isFailedPatch(update);
    // While an installation may still be running, nobody knows its outcome.
    if (isFailedPatch || Date.now() - Number(record.installedAt) > INSTALLING_MS) this.#failed = update;
    if (isFailedPatch) {
      removeIfPossible(this.#file);
      return null;
    }
    console.log("[updater] restored downloaded update marker:", path);
    return update;
  }

  #isOvertaken({ version, build }: DownloadedUpdate) {
    if (this.#running.build === null) return false;
    if (build !== null) return build <= this.#running.build;
    return version === this.#running.version;
  }

  #isFailedPatch({ isPatch, fromBuild, toBuild }: DownloadedUpdate) {
    if (!isPatch) return false;
    const failed = readStateFile(this.#failedPatchFile);
    // A package that could not even be read has named no builds: it was this one.
    if (failed && !toBuildNumber(failed.fromBuild)) {
      writeStateFile(this.#failedPatchFile, { ...failed, fromBuild, toBuild });
    }
    return this.hasFailed({ fromBuild, toBuild });
  }
}

/** 0 for what is no file. */
export function fileSize(path: string) {
  try {
    const found = statSync(path);
    return found.isFile() ? found.size : 0;
  } catch {
    return 0;
  }
}
