/*
 * Builds the object through which the screens look for, download and install updates. A check
 * resolves the host, fetches the manifest, lets the domain layer judge it and keeps both manifest
 * and decision, which downloads and `getState` then read. Checks come from the screens, from an
 * hourly timer and from one retry after a failure, and they share one running promise. `start`
 * sets the timer going and `stop` ends it, while the watch for replaced files begins as soon as
 * the bridge is created.
 */
import { diagFileLog } from "../../src/domain/services/diagFileLog.ts";
import type { UpdateDecision } from "../../src/domain/services/updates/DesktopUpdateService.ts";
import type { UpdateTransport } from "../../src/domain/services/updates/UpdateTransport.ts";
import type {
  Emit,
  UpdateCheckResult,
  UpdateEvents,
  UpdateManifest,
} from "../../src/domain/utils/bridgeEvents.ts";
import { errorMessage } from "../../src/domain/utils/errorMessage.ts";
import { MAKER_ADDRESS } from "../../src/domain/utils/settings.ts";
import { validateUpdateHost } from "../../src/domain/utils/updateHostGuard.ts";
import type { dispatch } from "../../src/main-domain/dispatch.ts";
import { updateBuildNumber } from "../../src/main-domain/environment.ts";
import type { DesktopShell } from "../desktop/DesktopShell.ts";
import { createInstaller } from "./createInstaller.ts";
import { fetchManifest } from "./fetchManifest.ts";
import { detectInstalledUpdate, watchForReplacement } from "./installedBuild.ts";
import { StoredUpdate } from "./StoredUpdate.ts";
import { UpdateDownloads } from "./UpdateDownloads.ts";
import { updateChannel } from "./updateChannel.ts";

type Options = {
  shell: DesktopShell;
  dispatch: typeof dispatch;
  /** Reaches the main window while there is one. */
  sendEvent: Emit<UpdateEvents>;
  /**
   * A function and not a value, because a meeting may begin or end between two looks.
   */
  isInConference: () => boolean;
};

const HOUR_MS = 60 * 60 * 1000;
const SECOND_TRY_MS = 10 * 60 * 1000;

export type UpdaterBridge = ReturnType<typeof createUpdaterBridge>;

/** Finds, fetches and installs updates. What is an update, and when to look for one, the domain layer decides. */
export function createUpdaterBridge({ shell, dispatch, sendEvent, isInConference }: Options) {
  const { platform, appVersion, versions } = shell.process;
  const userDataFolder = shell.folder("userData");
  const running = { version: appVersion, build: updateBuildNumber() };
  const channel = updateChannel({ platform, arch: process.arch, shellVersion: versions.chromium });
  // The server counts downloads by it.
  const userAgent = `Korvan/${appVersion} Updater (${channel})`;

  const stored = new StoredUpdate({ userDataFolder, running });
  const installer = createInstaller({ shell, stored, isInConference });
  const replacement = watchForReplacement({
    shell,
    isInConference,
    onReplaced: () => sendEvent("replaced", {}),
  });
  // Run once per start, since it overwrites the build number it compares with. If 41 is on disk
  // and 42 runs, it gives the notice and writes 42; a second call would find 42 and answer null.
  const installedNotice = detectInstalledUpdate(userDataFolder, running);
  const downloads = new UpdateDownloads({
    folder: shell.folder("downloads"),
    isWindows: platform === "win32",
    runningBuild: running.build,
    userAgent,
    stored,
    findHost: resolveHost,
    sendEvent,
  });

  let lastManifest: UpdateManifest | null = null;
  // Stays 0 until a fetch succeeds. An answer that offers nothing counts as well.
  let answeredAtMs = 0;
  let decision: UpdateDecision | null = null;
  let checking: Promise<UpdateCheckResult> | null = null;
  let scheduleTimer: NodeJS.Timeout | undefined;
  let secondTry: NodeJS.Timeout | undefined;

  // Takes the first candidate that passes the guard: the stored setting, then the environment
  // variable, then the built-in address. A setting that can't be read or is rejected doesn't stop
  // the check.
  async function resolveHost() {
    const { host } = await dispatch("settings.getUpdateHostOverride").catch((error) => {
      console.warn("[updater] host override read failed:", errorMessage(error));
      return { host: null };
    });
    for (const candidate of [host, process.env.KORVAN_UPDATE_HOST]) {
      if (!candidate) continue;
      const origin = validateUpdateHost(candidate);
      if (origin) return origin;
      console.warn("[updater] update host rejected by guard:", candidate);
    }
    return MAKER_ADDRESS;
  }

  async function runCheck({ manual }: { manual: boolean }): Promise<UpdateCheckResult> {
    let manifest: UpdateManifest | null = null;
    let error: string | null = null;
    try {
      const host = await resolveHost();
      manifest = await fetchManifest(`${host}/api/korvan-desktop/manifest/${channel}`, userAgent);
    } catch (cause) {
      error = errorMessage(cause);
      console.warn("[updater] manifest fetch failed:", error);
    }

    // Asked even after a failed fetch, then with a null manifest. If the dispatch itself fails,
    // the decision is null and the status below becomes "no-data".
    decision = await dispatch("updates.evaluate", { manifest }).catch(() => null);
    const version = manifest?.version ?? null;
    // Without the record the next check comes sooner.
    await dispatch("updates.recordCheck", { version, error }).catch(() => {});
    lastManifest = manifest;
    if (error === null) answeredAtMs = Date.now();
    // A failed fetch gives "error" whatever the decision says.
    const result: UpdateCheckResult = {
      status: error === null ? (decision?.status ?? "no-data") : "error",
      version,
      buildNumber: manifest?.build_number ?? null,
      error,
    };
    const { status, buildNumber } = result;
    const offered = manifest ? ` (manifest v${version}${buildNumber ? ` b${buildNumber}` : ""})` : "";
    diagFileLog("updater", `check: ${error === null ? status + offered : `failed — ${error}`}`);

    if (manual) sendEvent("check-result", result);
    if (manifest && decision?.status === "available") {
      sendEvent("available", { manifest, mode: decision.mode });
      // Not awaited, so the check answers without waiting for the download.
      if (decision.mode === "auto") void downloads.startDownloadQuiet(manifest);
    }
    return result;
  }

  /** A call that comes while a check runs gets the answer of that one. */
  function checkNow({ manual = false } = {}) {
    // Emptied after a failure too, or later calls would get the same rejected promise for good.
    checking ??= runCheck({ manual }).finally(() => {
      checking = null;
    });
    return checking;
  }

  function downloadAndInstall() {
    return downloads.downloadInstaller(async () => {
      // Taken before the check, because `runCheck` overwrites both variables.
      const known = { lastManifest, decision };
      // A check without a connection takes away an offer that the screens still show, and the server replaces old ones.
      const isOffered = decision?.status === "available";
      // With an answer from 12:00, a click at 12:40 uses the known manifest at once; from 13:00 on
      // the server is asked again.
      if (isOffered && Date.now() - answeredAtMs < HOUR_MS) return lastManifest;
      const { status } = await checkNow();
      if (status === "up-to-date") throw new Error("Это обновление больше не предлагается");
      // The file of the offer that was known may be here already.
      if (status === "error" && isOffered) ({ lastManifest, decision } = known);
      return lastManifest;
    });
  }

  /** An application that starts with the computer may be ahead of the network, and the next check would be a day away. */
  async function checkByItself() {
    const result = await checkNow();
    // The timer calls `checkNow` and not this function, so a second failure sets no further timer.
    if (result.status === "error") secondTry = setTimeout(checkNow, SECOND_TRY_MS).unref();
    return result;
  }

  // Catches everything, as the interval that calls it has nobody to handle a rejection.
  async function checkWhenDue(rule: "updates.isStartupCheckDue" | "updates.isCheckDue") {
    try {
      const { due } = await dispatch(rule);
      if (due) await checkByItself();
    } catch (error) {
      // The next hour brings the next try.
      console.warn("[updater] scheduled check failed:", errorMessage(error));
    }
  }

  return {
    async start() {
      stored.dropOldFailure();
      scheduleTimer = setInterval(checkWhenDue, HOUR_MS, "updates.isCheckDue").unref();
      // After a patch that failed the whole installer is the way on.
      const isWithoutUpdate = stored.failed && !stored.downloadedFile;
      // After a failed install with no file at hand, or a download that was cut off, the check
      // runs without asking whether it is due.
      if (!isWithoutUpdate && !downloads.wasCutOff) return checkWhenDue("updates.isStartupCheckDue");
      const { status } = await checkByItself();
      // After an error the cut-off download is still remembered, since nothing was learned about
      // the offer.
      if (status !== "available" && status !== "error") downloads.forgetCutOff();
    },
    stop() {
      clearInterval(scheduleTimer);
      clearTimeout(secondTry);
    },
    checkNow,
    downloadAndInstall,
    ...installer,
    // Must stand after the spread, whose `installNow` it replaces. Once another build lies on
    // disk, a restart is enough.
    installNow: async () => (replacement.isReplaced() ? replacement.restart() : installer.installNow()),
    // Events reach only a window that exists, so one opened later reads the present state here.
    getState: async () => ({
      channel,
      manifest: lastManifest,
      decision,
      downloaded: stored.downloadedFile,
      downloading: downloads.isRunning,
      progress: downloads.progress,
      installedNotice,
      failedInstall: stored.failed,
      isReplaced: replacement.isReplaced(),
    }),
  } satisfies UpdateTransport & Record<string, unknown>;
}
