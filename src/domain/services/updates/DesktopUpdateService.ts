/*
 * Compares the running version with a manifest and says whether to offer the update, and stores
 * the mode, the last check, the dismissed version and the highest build in the preferences.
 * `evaluate` and the two questions about due checks read nothing themselves: the caller hands them
 * the settings, which `getSettings` can supply. The recording methods write to the preferences, so
 * their effect shows at the next `getSettings`.
 */
import { formatUpdateVersion, isUpdateAvailable, toBuildNumber } from "../../utils/appVersions.ts";
import type { UpdateManifest } from "../../utils/bridgeEvents.ts";
import { oneOf } from "../preferences/accessorsOf.ts";
import type { PreferencesService } from "../preferences/PreferencesService.ts";

/**
 * The type and the check in `setMode` both come from this list, so a mode added here is known to
 * both.
 */
const UPDATE_MODES = ["auto", "notify"] as const;
export type UpdateMode = (typeof UPDATE_MODES)[number];

export type UpdateSettings = {
  mode: UpdateMode;
  /** The user has chosen it. */
  modeIsExplicit: boolean;
  lastCheckAt: number | null;
  lastCheckVersion: string | null;
  lastCheckError: string | null;
  dismissedVersion: string | null;
  maxSeenBuild: number | null;
};

export type UpdateDecision = {
  status: "no-data" | "up-to-date" | "dismissed" | "available";
  mode: UpdateMode;
  /**
   * Every platform except `win32` counts as "linux" here.
   */
  platformKey: "windows" | "linux";
  manifest?: UpdateManifest;
  /** Of an offer. */
  versionLabel?: string;
};

type Question = {
  currentVersion: string;
  currentBuild?: number | null;
  platform: string;
  manifest: UpdateManifest | null | undefined;
  settings: { mode?: UpdateMode | null; dismissedVersion?: string | null };
};

const HOUR_MS = 60 * 60 * 1000;
const CHECK_INTERVAL_MS = 24 * HOUR_MS;
/**
 * Shorter than the usual interval: seven hours after a check a start may check again, while the
 * regular check still waits.
 */
const STARTUP_CHECK_GRACE_MS = 6 * HOUR_MS;

const knownMode = oneOf(UPDATE_MODES, "Неизвестный режим обновлений: ");
const defaultModeForPlatform = (platform: string) => (platform === "win32" ? "auto" : "notify");

/** Decides about updates, and keeps what the user wants of them. */
export class DesktopUpdateService {
  readonly #preferences: PreferencesService;

  constructor({ preferences }: { preferences: PreferencesService }) {
    this.#preferences = preferences;
  }

  /**
   * The order matters: without a manifest there is nothing to compare, and a dismissal counts only
   * for a version that is newer. For version 1.2.0 with build 45, a dismissed "1.2.0" or
   * "1.2.0+45" gives "dismissed", but "1.2.0+44" leaves the offer "available".
   */
  evaluate({ currentVersion, currentBuild, platform, manifest, settings }: Question): UpdateDecision {
    const decision = {
      mode: settings.mode || defaultModeForPlatform(platform),
      platformKey: platform === "win32" ? "windows" : "linux",
    } as const;
    if (!manifest) return { status: "no-data", ...decision };
    const { version, build_number } = manifest;
    if (!isUpdateAvailable(currentVersion, version, currentBuild, build_number)) {
      return { status: "up-to-date", ...decision, manifest };
    }
    // A version without a build stands for all its builds.
    const isDismissed = [version, updateKey(version, build_number)].includes(settings.dismissedVersion ?? "");
    const versionLabel = formatUpdateVersion(version, build_number);
    return { status: isDismissed ? "dismissed" : "available", ...decision, manifest, versionLabel };
  }

  /**
   * True as well when no check was ever recorded.
   */
  isCheckDue(lastCheckAt: number | null, now = Date.now()) {
    return !isWithin(CHECK_INTERVAL_MS, lastCheckAt, now);
  }

  isStartupCheckDue(lastCheckAt: number | null, now = Date.now()) {
    return !isWithin(STARTUP_CHECK_GRACE_MS, lastCheckAt, now);
  }

  /**
   * A missing mode is filled in from the platform but not saved, so `modeIsExplicit` stays false
   * until `setMode` has stored one. The `||` also turns a stored 0 or empty text into null.
   */
  async getSettings(platform: string): Promise<UpdateSettings> {
    const stored = await this.#preferences.load();
    return {
      mode: stored.desktopUpdateMode || defaultModeForPlatform(platform),
      modeIsExplicit: Boolean(stored.desktopUpdateMode),
      lastCheckAt: stored.desktopUpdateLastCheckAt || null,
      lastCheckVersion: stored.desktopUpdateLastCheckVersion || null,
      lastCheckError: stored.desktopUpdateLastCheckError || null,
      dismissedVersion: stored.desktopUpdateDismissedVersion || null,
      maxSeenBuild: stored.desktopUpdateMaxSeenBuild || null,
    };
  }

  /** Answers the highest build that has ever run here; null when the running one is not known. */
  async recordSeenBuild(runningBuild: number | null) {
    const running = toBuildNumber(runningBuild);
    if (!running) return null;
    // The comparison is made inside `change`, on the record that it hands over, not on one read
    // earlier. With 118 stored, a running 120 is written, while a running 110 changes nothing and
    // the answer stays 118.
    const { desktopUpdateMaxSeenBuild } = await this.#preferences.change((record) =>
      running > (toBuildNumber(record.desktopUpdateMaxSeenBuild) ?? 0)
        ? { desktopUpdateMaxSeenBuild: running }
        : null,
    );
    return toBuildNumber(desktopUpdateMaxSeenBuild);
  }

  async setMode(mode: string) {
    // Comes before the save, so that only what `knownMode` answers is stored.
    const desktopUpdateMode = knownMode(mode);
    await this.#preferences.save({ desktopUpdateMode });
    return desktopUpdateMode;
  }

  /** A failed check counts too: the next one comes when it would have come anyway. */
  async recordCheck({ version, error }: { version?: string | null; error?: string | null }) {
    // All three values are written together, so a check without an error clears the error of the
    // one before.
    await this.#preferences.save({
      desktopUpdateLastCheckAt: Date.now(),
      desktopUpdateLastCheckVersion: version || null,
      desktopUpdateLastCheckError: error || null,
    });
  }

  /**
   * Without a version this takes back an earlier dismissal.
   */
  async dismissVersion(version: string | null | undefined) {
    await this.#preferences.save({ desktopUpdateDismissedVersion: version || null });
    return true;
  }
}

/**
 * Gives "1.2.0+45" for build 45, and plain "1.2.0" when the build is missing or 0. `evaluate`
 * compares this form with the dismissed version.
 */
function updateKey(version: string, build: unknown) {
  const number = toBuildNumber(build);
  return number ? `${version}+${number}` : version;
}

/** A time that lies ahead comes from a clock that was wrong, and would put off every check until then. */
function isWithin(periodMs: number, time: number | null, now: number) {
  // The end of the period is not within it: exactly 24 hours after the last check the next one is
  // due.
  return time !== null && time <= now && now - time < periodMs;
}
