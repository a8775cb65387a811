/*
 * Reads and changes the settings for finding, downloading and installing updates, and works out
 * how to carry old yes-or-no settings over to modes. The setters refuse unknown modes, while the
 * getters replace them with a cautious fallback. The migration function touches no storage: it
 * takes the raw text and returns the changes, which PreferencesRecord applies.
 */
import { errorMessage } from "../../utils/errorMessage.ts";
import { accessorsOf, isNotFalse, oneOf, orNull } from "./accessorsOf.ts";
import type { Preferences } from "./Preferences.ts";
import type { PreferencesRecord } from "./PreferencesRecord.ts";

const DOWNLOAD_MODES = ["auto", "notify", "manual"] as const;
const INSTALL_MODES = ["auto", "ask", "never"] as const;
const NETWORK_POLICIES = ["wifi_only", "wifi_and_mobile", "ask_every_time"] as const;

export function updatePreferences(record: PreferencesRecord) {
  const { get, set } = accessorsOf(record);
  // Stored text is not checked on loading, so a null or unknown mode can get this far; it reads as
  // "notify".
  const getDownloadMode = get("downloadMode", (mode) => (DOWNLOAD_MODES.includes(mode) ? mode : "notify"));
  const getDownloadNetworkPolicy = get("downloadNetworkPolicy", (policy) =>
    NETWORK_POLICIES.includes(policy) ? policy : "wifi_only",
  );
  return {
    getUpdateHostOverride: get("updateHostOverride", orNull),
    setUpdateHostOverride: set("updateHostOverride", (host: string | null) => (host ? host.trim() : null)),
    getAutoCheckUpdates: get("autoCheckUpdates", isNotFalse),
    setAutoCheckUpdates: set("autoCheckUpdates", Boolean),
    getLastSeenVersionCode: get("lastSeenVersionCode", (code) => code ?? null),
    setLastSeenVersionCode: set("lastSeenVersionCode", (code: number | null) => code ?? null),
    getLastSeenUpdateTime: get("lastSeenUpdateTime", (timestampMs) => timestampMs ?? null),
    setLastSeenUpdateTime: set("lastSeenUpdateTime", (timestampMs: number | null) => timestampMs ?? null),
    getDownloadMode,
    setDownloadMode: set("downloadMode", oneOf(DOWNLOAD_MODES, "Неизвестный downloadMode: ")),
    getInstallMode: get("installMode", (mode) => (INSTALL_MODES.includes(mode) ? mode : "ask")),
    setInstallMode: set("installMode", oneOf(INSTALL_MODES, "Неизвестный installMode: ")),
    getDownloadNetworkPolicy,
    setDownloadNetworkPolicy: set(
      "downloadNetworkPolicy",
      oneOf(NETWORK_POLICIES, "Неизвестный downloadNetworkPolicy: "),
    ),

    // The yes-or-no forms of earlier versions are kept beside the modes that took their place.
    getAutoDownloadUpdates: async () => (await getDownloadMode()) === "auto",
    // Both forms are written in one save so that they agree. False gives "notify", even if the
    // mode was "manual" before.
    setAutoDownloadUpdates: (value: unknown) =>
      record.save({ autoDownloadUpdates: Boolean(value), downloadMode: value ? "auto" : "notify" }),
    getWifiOnlyDownloads: async () => (await getDownloadNetworkPolicy()) === "wifi_only",
    // False gives "wifi_and_mobile", also in place of "ask_every_time".
    setWifiOnlyDownloads: (value: unknown) =>
      record.save({
        wifiOnlyDownloads: Boolean(value),
        downloadNetworkPolicy: value ? "wifi_only" : "wifi_and_mobile",
      }),
  };
}

/** What the stored text of an earlier version asks to change; null when it is up to date. */
export function legacyUpdateChanges(text: string | null) {
  if (!text) return null;
  let stored: Partial<Preferences>;
  try {
    // The text "null" is valid JSON, and the checks below need an object.
    stored = JSON.parse(text) ?? {};
  } catch (error) {
    console.warn("[PreferencesService] migrateUpdatePrefs: storage corrupt, skipping:", errorMessage(error));
    return null;
  }
  const changes: Partial<Preferences> = {};
  // The raw text is needed here: a loaded record has every mode filled in from the defaults, so
  // the absence of the key would never show.
  if (typeof stored.autoDownloadUpdates === "boolean" && !("downloadMode" in stored)) {
    // False needs no mode, since the default "notify" already means it.
    if (stored.autoDownloadUpdates) changes.downloadMode = "auto";
    // The undefined value overrides the loaded one when the two are merged, and JSON.stringify
    // then drops the key.
    changes.autoDownloadUpdates = undefined;
  }
  if (typeof stored.wifiOnlyDownloads === "boolean" && !("downloadNetworkPolicy" in stored)) {
    // True is covered by the default "wifi_only".
    if (!stored.wifiOnlyDownloads) changes.downloadNetworkPolicy = "wifi_and_mobile";
    changes.wifiOnlyDownloads = undefined;
  }
  // Keys set to undefined count too, so a lone autoDownloadUpdates: false still leads to a rewrite
  // that removes it.
  return Object.keys(changes).length > 0 ? changes : null;
}
