import { existsSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import { freeDiskBytes } from "../../src/domain/services/freeDiskBytes.ts";
import { sha256File } from "../../src/domain/services/sha256File.ts";
import type { DownloadedUpdate } from "../../src/domain/services/updates/UpdateTransport.ts";
import { isSameBuild, toBuildNumber } from "../../src/domain/utils/appVersions.ts";
import type { Emit, UpdateEvents, UpdateManifest } from "../../src/domain/utils/bridgeEvents.ts";
import { errorMessage } from "../../src/domain/utils/errorMessage.ts";
import { failureText, isBarred } from "../../src/domain/utils/humanizeError.ts";
import { isDiskFull } from "../../src/domain/utils/isDiskFull.ts";
import { resolveUpdateFileUrl } from "../../src/domain/utils/updateHostGuard.ts";
import { removeIfPossible } from "./applyUpdate.ts";
import { downloadToFile } from "./downloadToFile.ts";
import { fileSize, type StoredUpdate } from "./StoredUpdate.ts";

type Options = {
  /** The user's own, where he finds the file. */
  folder: string;
  isWindows: boolean;
  runningBuild: number | null;
  userAgent: string;
  stored: StoredUpdate;
  findHost: () => Promise<string>;
  sendEvent: Emit<UpdateEvents>;
};

/** One file that a manifest offers. */
type Offer = {
  kind: "patch" | "installer";
  url: string | undefined;
  sha256: string | null;
  /** 0 when nobody has told. */
  size: number;
  fileName: string;
  refusal: string;
  brings: Pick<DownloadedUpdate, "isPatch" | "fromBuild" | "toBuild">;
};

/** The search for what is offered belongs to the download: it can take a minute, too. */
type FindManifest = () => Promise<UpdateManifest | null>;

const FREE_SPACE_MARGIN = 100 * 1024 * 1024;
/** For a file whose size nobody has told: several times what a package has. */
const MAX_UNTOLD_BYTES = 2 * 1024 ** 3;
const STALL_TIMEOUT_MS = 90_000;
/** One name for all, so that a download that was killed leaves nothing for long. */
const DRAFT = "korvan-update.part";

/** Brings what the server offers into the user's downloads, one file at a time. */
export class UpdateDownloads {
  readonly #options: Options;
  readonly #stallMs = toBuildNumber(process.env.KORVAN_UPDATE_STALL_MS) ?? STALL_TIMEOUT_MS;
  #running: ReturnType<UpdateDownloads["downloadInstaller"]> | null = null;
  #lastProgress: UpdateEvents["download-progress"] | null = null;
  #quietStarted = false;

  constructor(options: Options) {
    this.#options = options;
  }

  get isRunning() {
    return this.#running !== null;
  }

  /** Whether the application has ended during its last download. */
  get wasCutOff() {
    return existsSync(join(this.#options.folder, DRAFT));
  }

  /** What that download has left is of no use when nothing is offered any more. */
  forgetCutOff() {
    removeIfPossible(join(this.#options.folder, DRAFT));
  }

  /** Null while no download runs. */
  get progress() {
    return this.#lastProgress;
  }

  /** Whoever comes while a download runs shares it. Fails with a sentence for the user. */
  downloadInstaller(findManifest: FindManifest): Promise<{ ok: true; path: string; isPatch?: true }> {
    this.#running ??= findManifest()
      .then((manifest) => this.#downloadInstallerOnce(manifest))
      .catch((error) => {
        const message = humanDownloadError(error);
        this.#options.sendEvent("error", { message });
        throw new Error(message, { cause: error });
      })
      .finally(() => {
        this.#running = null;
        this.#lastProgress = null;
      });
    return this.#running;
  }

  /** Once in a run, unless it fails: then the next check tries again. */
  async startDownloadQuiet(manifest: UpdateManifest) {
    const { downloadedFile } = this.#options.stored;
    const isHere =
      downloadedFile &&
      isSameBuild(downloadedFile, { version: manifest.version, build: manifest.build_number });
    if (this.#quietStarted || isHere) return;
    this.#quietStarted = true;
    try {
      await this.downloadInstaller(async () => manifest);
    } catch (error) {
      this.#quietStarted = false;
      console.warn("[updater] auto download failed:", errorMessage(error));
    }
  }

  async #downloadInstallerOnce(manifest: UpdateManifest | null) {
    if (!manifest?.url) throw new Error("Нет манифеста обновления");
    const { folder, isWindows, stored, findHost, sendEvent } = this.#options;
    const host = await findHost();
    await mkdir(folder, { recursive: true });
    const offer = this.#choose(manifest);
    const url = resolveUpdateFileUrl(offer.url, host);
    if (!url) {
      console.warn(`[updater] ${offer.kind} url rejected by guard:`, offer.url);
      throw new Error(offer.refusal);
    }

    const path = join(folder, offer.fileName);
    const size = (await isWhole(path, offer.sha256)) ? fileSize(path) : await this.#fetch(url, path, offer);
    const { version, build_number } = manifest;
    const update = { version, build: toBuildNumber(build_number), path, size, sha256: offer.sha256 };
    stored.replace({ ...update, ...offer.brings });
    console.log(`[updater] ${offer.kind === "patch" ? "patch downloaded" : "downloaded"}`, path);
    const { isPatch } = offer.brings;
    sendEvent("downloaded", {
      version,
      build: update.build,
      sha256: update.sha256,
      path,
      platform: isWindows ? "windows" : "linux",
      ...(isPatch && { isPatch, patchSize: offer.size }),
    });
    return { ok: true as const, path, ...(isPatch && { isPatch }) };
  }

  async #fetch(url: string, target: string, offer: Offer) {
    const { folder, userAgent, sendEvent } = this.#options;
    const maxBytes = await requireSpace(folder, offer.size);
    try {
      return await downloadToFile({
        url,
        target,
        draft: join(folder, DRAFT),
        userAgent,
        sha256: offer.sha256,
        expectedBytes: offer.size,
        maxBytes,
        stallMs: this.#stallMs,
        onProgress: (progress) => {
          this.#lastProgress = progress;
          sendEvent("download-progress", progress);
        },
        onVerify: (size) => sendEvent("verifying", { size }),
      });
    } catch (error) {
      if (error instanceof Error && error.name === "RefusedRedirect") {
        throw new Error(offer.refusal, { cause: error });
      }
      throw error;
    }
  }

  #choose(manifest: UpdateManifest): Offer {
    const { version, build_number, url, sha256, size } = manifest;
    const patch = this.#pickPatch(manifest);
    if (patch) {
      const [fromBuild, toBuild] = [Number(patch.fromBuild), Number(patch.toBuild)];
      return {
        kind: "patch",
        url: patch.url,
        sha256: patch.sha256 || null,
        size: Number(patch.size) || 0,
        fileName: `korvan-update_${fromBuild}-${toBuild}_win.tar.gz`,
        refusal: "Патч обновления отклонён: недоверенный адрес",
        brings: { isPatch: true, fromBuild, toBuild },
      };
    }
    const build = toBuildNumber(build_number);
    const name = (version || "update").replace(/[^A-Za-z0-9._-]+/g, "-");
    const extension = this.#options.isWindows ? "exe" : "deb";
    return {
      kind: "installer",
      url,
      sha256: sha256 || null,
      size: Number(size) || 0,
      fileName: `korvan-desktop-${name}${build ? `-build${build}` : ""}.${extension}`,
      refusal: "Ссылка обновления отклонена: недоверенный адрес",
      brings: {},
    };
  }

  /** Packages of Linux belong to the system, which would not know of files that a patch has changed. */
  #pickPatch({ patches = [], build_number }: UpdateManifest) {
    const { isWindows, runningBuild, stored } = this.#options;
    if (!isWindows || runningBuild === null) return null;
    const offered = toBuildNumber(build_number);
    const patch = patches.find(({ url, fromBuild, toBuild, platform = "win32" }) => {
      const target = toBuildNumber(toBuild);
      const leadsThere = target !== null && (offered === null || target === offered);
      return url && platform === "win32" && toBuildNumber(fromBuild) === runningBuild && leadsThere;
    });
    if (!patch || !stored.hasFailed(patch)) return patch;
    console.log("[updater] patch skipped: pair marked delta-failed");
    return null;
  }
}

async function isWhole(path: string, sha256: string | null) {
  return sha256 !== null && fileSize(path) > 0 && (await sha256File(path)) === sha256;
}

/** Answers how much the file may take. */
async function requireSpace(folder: string, size: number) {
  if (size === 0) return MAX_UNTOLD_BYTES;
  const needed = Math.ceil(size * 1.1) + FREE_SPACE_MARGIN;
  const free = await freeDiskBytes(folder);
  if (free >= needed) return needed;
  const inGigabytes = (bytes: number) => (bytes / 1024 ** 3).toFixed(1).replace(".", ",");
  throw new Error(
    `На диске мало места: для обновления нужно около ${inGigabytes(needed)} ГБ, свободно ` +
      `${inGigabytes(free)} ГБ. Освободите место и попробуйте ещё раз.`,
  );
}

/** What the user reads of a download that failed. */
function humanDownloadError(error: Error) {
  const { name, message } = error;
  if (name === "AbortError") {
    return "Скачивание остановилось — сеть пропала. Проверьте интернет и попробуйте ещё раз.";
  }
  if (message.includes("stalled")) {
    return "Скачивание остановилось — данные перестали приходить. Проверьте интернет и попробуйте ещё раз.";
  }
  if (isDiskFull(error)) {
    return "На диске не хватает места для скачивания. Освободите место и попробуйте ещё раз.";
  }
  const [, status] = /^download HTTP (\d+)$/.exec(message) ?? [];
  if (status) return `Сервер обновлений вернул ошибку (${status}). Попробуйте позже.`;
  if (isBarred(error)) return failureText(error);
  // So `fetch` tells of a server that is not reached and of a connection that breaks.
  const isConnection = /fetch failed|ENOTFOUND|ECONNREFUSED|EAI_AGAIN|ETIMEDOUT|network/i.test(message);
  if (error instanceof TypeError || isConnection) {
    return "Не удалось скачать — нет соединения с сервером обновлений. Проверьте интернет.";
  }
  return message ? failureText(error) : "Не удалось скачать обновление";
}
