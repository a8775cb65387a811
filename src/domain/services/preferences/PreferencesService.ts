import type { SecureStore } from "../../../platform/SecureStore.ts";
import type { CredentialsMirrorRepository } from "../../db/CredentialsMirrorRepository.ts";
import { createQueue } from "../../utils/createQueue.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { storedText } from "./storedText.ts";

export type BackupMeta = {
  uri: string;
  created_at: number;
  type: "manual" | "pre_update" | "post_install" | "post_install_reinstall";
  fileName?: string;
  from_version?: string | null;
  to_version?: string | null;
};

/** Who hears of a conference that he started himself: the narrowest choice made holds. */
export type ConferenceSelfPush = {
  app: boolean;
  groups: Record<string, boolean>;
  conferences: Record<string, boolean>;
};

/** Times are milliseconds since 1970. */
export type Preferences = {
  defaultScreenMode: "ecosystem" | "dialer";
  onboardingCompleted: boolean;
  includeCredsInBackup: boolean;
  onboardingInProgress: boolean;
  lastBackupAt: number | null;
  lastBackupMeta: BackupMeta | null;
  lastRestoreAt: number | null;
  callLogPriorityEnabled: boolean;

  activeGroupId: string | null;
  multiGroupV2Migrated: boolean;
  displayNamesRefreshed: boolean;
  activeUserIsAdmin: boolean;

  themeMode: "system" | "light" | "dark";
  themePreferenceSet: boolean;

  updateHostOverride: string | null;
  autoCheckUpdates: boolean;
  autoDownloadUpdates: boolean;
  wifiOnlyDownloads: boolean;
  lastSeenVersionCode: number | null;
  downloadMode: "auto" | "notify" | "manual";
  installMode: "auto" | "ask" | "never";
  downloadNetworkPolicy: "wifi_only" | "wifi_and_mobile" | "ask_every_time";
  lastSeenUpdateTime: number | null;

  autoPlayTtsByDialog: Record<string, boolean>;

  pushNotificationsEnabled: boolean;
  pushCategoryChat: boolean;
  pushCategoryDocuments: boolean;
  pushCategoryConferences: boolean;
  pushCategorySharedAccess: boolean;
  pushLastSyncedEndpoint: string | null;
  pushLastSyncedGroup: string | null;
  pushLastSyncedLogin: string | null;
  pushSyncedGroups: string[];
  pushOwnTopic: string | null;
  pushLastMsgId: string | null;
  pushSimpleSound: boolean;
  pushVoiceEnabled: boolean;
  pushVoiceSayTitle: boolean;
  pushVoiceSayType: boolean;
  pushVoiceSayGroup: boolean;
  pushVoiceId: string | null;
  conferenceSelfPush: ConferenceSelfPush;

  desktopUpdateMode: "auto" | "notify" | null;
  desktopUpdateLastCheckAt: number | null;
  desktopUpdateLastCheckVersion: string | null;
  desktopUpdateLastCheckError: string | null;
  desktopUpdateDismissedVersion: string | null;

  // These have no default in the record: whoever reads one knows what its absence means.
  theme?: "light" | "dark" | "system";
  textSize?: "sm" | "md" | "lg";
  ttsVoice?: string;
  ttsSlowHintShown?: boolean;
  desktopUpdateMaxSeenBuild?: number;
};

export type PushPrefsSnapshot = Pick<
  Preferences,
  | "pushNotificationsEnabled"
  | "pushCategoryChat"
  | "pushCategoryDocuments"
  | "pushCategoryConferences"
  | "pushCategorySharedAccess"
  | "pushSimpleSound"
  | "pushVoiceEnabled"
  | "pushVoiceSayTitle"
  | "pushVoiceSayType"
  | "pushVoiceSayGroup"
  | "pushVoiceId"
  | "conferenceSelfPush"
>;

type SelfPushLevel = { level?: string; key?: string | number; enabled?: unknown };

const KEY = "qel_preferences_v1";

const DEFAULT_THEME_MODE = "light";
const DEFAULT_VOICE = "sveta";

const DEFAULTS: Preferences = {
  defaultScreenMode: "ecosystem",
  onboardingCompleted: false,
  includeCredsInBackup: true,
  onboardingInProgress: false,
  lastBackupAt: null,
  lastBackupMeta: null,
  lastRestoreAt: null,
  callLogPriorityEnabled: false,

  activeGroupId: null,
  multiGroupV2Migrated: false,
  displayNamesRefreshed: false,
  activeUserIsAdmin: false,

  themeMode: DEFAULT_THEME_MODE,
  themePreferenceSet: false,

  updateHostOverride: null,
  autoCheckUpdates: true,
  autoDownloadUpdates: true,
  wifiOnlyDownloads: true,
  lastSeenVersionCode: null,
  downloadMode: "notify",
  installMode: "ask",
  downloadNetworkPolicy: "wifi_only",
  lastSeenUpdateTime: null,

  autoPlayTtsByDialog: {},

  pushNotificationsEnabled: true,
  pushCategoryChat: true,
  pushCategoryDocuments: true,
  pushCategoryConferences: true,
  pushCategorySharedAccess: true,
  pushLastSyncedEndpoint: null,
  pushLastSyncedGroup: null,
  pushLastSyncedLogin: null,
  pushSyncedGroups: [],
  pushOwnTopic: null,
  pushLastMsgId: null,
  pushSimpleSound: true,
  pushVoiceEnabled: false,
  pushVoiceSayTitle: true,
  pushVoiceSayType: true,
  pushVoiceSayGroup: true,
  pushVoiceId: null,
  conferenceSelfPush: { app: false, groups: {}, conferences: {} },

  desktopUpdateMode: null,
  desktopUpdateLastCheckAt: null,
  desktopUpdateLastCheckVersion: null,
  desktopUpdateLastCheckError: null,
  desktopUpdateDismissedVersion: null,
};

const SCREEN_MODES = ["ecosystem", "dialer"] as const;
const THEME_MODES = ["system", "light", "dark"] as const;
const DOWNLOAD_MODES = ["auto", "notify", "manual"] as const;
const INSTALL_MODES = ["auto", "ask", "never"] as const;
const NETWORK_POLICIES = ["wifi_only", "wifi_and_mobile", "ask_every_time"] as const;
const PUSH_CATEGORIES = ["Chat", "Documents", "Conferences", "SharedAccess"] as const;
const SPOKEN_PARTS = ["SayTitle", "SayType", "SayGroup"] as const;

/**
 * The settings of the application, one record for all groups and windows. Every answer is a copy. Values come
 * from screens and from files of other versions, so the setters take what they get and store a sound value.
 */
export class PreferencesService {
  readonly #secureStore: SecureStore;
  readonly #mirror: CredentialsMirrorRepository;
  readonly #readText: () => Promise<string | null>;
  readonly #inTurn = createQueue();

  constructor({ secureStore, mirror }: { secureStore: SecureStore; mirror: CredentialsMirrorRepository }) {
    this.#secureStore = secureStore;
    this.#mirror = mirror;
    this.#readText = storedText(secureStore, KEY, "PreferencesService");
  }

  async load(): Promise<Preferences> {
    const text = await this.#readText();
    if (!text) return structuredClone(DEFAULTS);
    try {
      return { ...structuredClone(DEFAULTS), ...JSON.parse(text) };
    } catch (error) {
      console.error("[PreferencesService] Коррапт, сбрасываем:", errorMessage(error));
      return structuredClone(DEFAULTS);
    }
  }

  /** Changes the given keys and answers the whole new record. */
  save(partial: Partial<Preferences>) {
    return this.#change(() => partial);
  }

  /** Makes `partial` the whole record; keys that it lacks fall back to their defaults. */
  async replaceAll(partial: Partial<Preferences> | null) {
    const { record, mirrored } = await this.#inTurn(() =>
      this.#store({ ...DEFAULTS, ...partial }, "replaceAll mirror sync failed:"),
    );
    await mirrored;
    return record;
  }

  async clear() {
    await this.#inTurn(async () => {
      await this.#secureStore.deleteItemAsync(KEY);
      this.#mirror.clearPreferences().catch((error) => {
        console.warn("[PreferencesService] mirror clear failed (non-fatal):", errorMessage(error));
      });
    });
  }

  /** Turns the yes-or-no update settings of earlier versions into modes; null when there were none. */
  async migrateUpdatePrefs() {
    const stored = await this.#inTurn(async () => {
      const changes = legacyUpdateChanges(await this.#readText());
      if (!changes) return null;
      console.log("[PreferencesService] migrateUpdatePrefs:", changes);
      // Members without a value are left out of the stored text, which removes the old settings.
      const changed = { ...(await this.load()), ...changes };
      return await this.#store(changed, "migrateUpdatePrefs mirror sync failed (non-fatal):");
    });
    await stored?.mirrored;
    return stored?.record ?? null;
  }

  async getPushSnapshot(): Promise<PushPrefsSnapshot> {
    const record = await this.load();
    return {
      pushNotificationsEnabled: record.pushNotificationsEnabled !== false,
      pushCategoryChat: record.pushCategoryChat !== false,
      pushCategoryDocuments: record.pushCategoryDocuments !== false,
      pushCategoryConferences: record.pushCategoryConferences !== false,
      pushCategorySharedAccess: record.pushCategorySharedAccess !== false,
      pushSimpleSound: record.pushSimpleSound !== false,
      pushVoiceEnabled: record.pushVoiceEnabled === true,
      pushVoiceSayTitle: record.pushVoiceSayTitle !== false,
      pushVoiceSayType: record.pushVoiceSayType !== false,
      pushVoiceSayGroup: record.pushVoiceSayGroup !== false,
      pushVoiceId: record.pushVoiceId || null,
      conferenceSelfPush: record.conferenceSelfPush || structuredClone(DEFAULTS.conferenceSelfPush),
    };
  }

  // Start, first run and backups

  async setDefaultScreenMode(mode: string) {
    const defaultScreenMode = oneOf(SCREEN_MODES, mode, "Неизвестный mode: ");
    return await this.save({ defaultScreenMode, onboardingCompleted: true });
  }

  markOnboardingCompleted() {
    return this.save({ onboardingCompleted: true });
  }

  async getOnboardingCompleted() {
    return Boolean((await this.load()).onboardingCompleted);
  }

  setOnboardingCompleted(value: unknown) {
    return this.save({ onboardingCompleted: Boolean(value) });
  }

  async getOnboardingInProgress() {
    return Boolean((await this.load()).onboardingInProgress);
  }

  setOnboardingInProgress(value: unknown) {
    return this.save({ onboardingInProgress: Boolean(value) });
  }

  async getCallLogPriorityEnabled() {
    return (await this.load()).callLogPriorityEnabled === true;
  }

  setCallLogPriorityEnabled(value: unknown) {
    return this.save({ callLogPriorityEnabled: Boolean(value) });
  }

  setIncludeCredsInBackup(value: unknown) {
    return this.save({ includeCredsInBackup: Boolean(value) });
  }

  async getLastBackupAt() {
    return (await this.load()).lastBackupAt || null;
  }

  setLastBackupAt(timestampMs: number | null) {
    return this.save({ lastBackupAt: timestampMs || null });
  }

  async getLastBackupMeta() {
    return (await this.load()).lastBackupMeta || null;
  }

  setLastBackupMeta(meta: BackupMeta | null) {
    return this.save({ lastBackupMeta: meta || null });
  }

  async getLastRestoreAt() {
    return (await this.load()).lastRestoreAt || null;
  }

  setLastRestoreAt(timestampMs: number | null) {
    return this.save({ lastRestoreAt: timestampMs || null });
  }

  // Account

  async getActiveUserIsAdmin() {
    return Boolean((await this.load()).activeUserIsAdmin);
  }

  setActiveUserIsAdmin(value: unknown) {
    return this.save({ activeUserIsAdmin: Boolean(value) });
  }

  // Theme

  async getThemeMode() {
    return (await this.load()).themeMode || DEFAULT_THEME_MODE;
  }

  async setThemeMode(mode: string) {
    const themeMode = oneOf(THEME_MODES, mode, "Неизвестный themeMode: ");
    return await this.save({ themeMode, themePreferenceSet: true });
  }

  async isThemePreferenceExplicit() {
    return Boolean((await this.load()).themePreferenceSet);
  }

  // Updates

  async getUpdateHostOverride() {
    return (await this.load()).updateHostOverride || null;
  }

  setUpdateHostOverride(host: string | null) {
    return this.save({ updateHostOverride: host ? host.trim() : null });
  }

  async getAutoCheckUpdates() {
    return (await this.load()).autoCheckUpdates !== false;
  }

  setAutoCheckUpdates(value: unknown) {
    return this.save({ autoCheckUpdates: Boolean(value) });
  }

  async getLastSeenVersionCode() {
    return (await this.load()).lastSeenVersionCode ?? null;
  }

  setLastSeenVersionCode(code: number | null) {
    return this.save({ lastSeenVersionCode: code ?? null });
  }

  async getLastSeenUpdateTime() {
    return (await this.load()).lastSeenUpdateTime ?? null;
  }

  setLastSeenUpdateTime(timestampMs: number | null) {
    return this.save({ lastSeenUpdateTime: timestampMs ?? null });
  }

  async getDownloadMode() {
    const { downloadMode } = await this.load();
    return DOWNLOAD_MODES.includes(downloadMode) ? downloadMode : "notify";
  }

  async setDownloadMode(mode: string) {
    return await this.save({ downloadMode: oneOf(DOWNLOAD_MODES, mode, "Неизвестный downloadMode: ") });
  }

  async getAutoDownloadUpdates() {
    return (await this.getDownloadMode()) === "auto";
  }

  setAutoDownloadUpdates(value: unknown) {
    return this.save({ autoDownloadUpdates: Boolean(value), downloadMode: value ? "auto" : "notify" });
  }

  async getInstallMode() {
    const { installMode } = await this.load();
    return INSTALL_MODES.includes(installMode) ? installMode : "ask";
  }

  async setInstallMode(mode: string) {
    return await this.save({ installMode: oneOf(INSTALL_MODES, mode, "Неизвестный installMode: ") });
  }

  async getDownloadNetworkPolicy() {
    const { downloadNetworkPolicy } = await this.load();
    return NETWORK_POLICIES.includes(downloadNetworkPolicy) ? downloadNetworkPolicy : "wifi_only";
  }

  async setDownloadNetworkPolicy(policy: string) {
    const downloadNetworkPolicy = oneOf(NETWORK_POLICIES, policy, "Неизвестный downloadNetworkPolicy: ");
    return await this.save({ downloadNetworkPolicy });
  }

  async getWifiOnlyDownloads() {
    return (await this.getDownloadNetworkPolicy()) === "wifi_only";
  }

  setWifiOnlyDownloads(value: unknown) {
    return this.save({
      wifiOnlyDownloads: Boolean(value),
      downloadNetworkPolicy: value ? "wifi_only" : "wifi_and_mobile",
    });
  }

  // Read-aloud

  async getTtsVoice() {
    return (await this.load()).ttsVoice || DEFAULT_VOICE;
  }

  setTtsVoice(value: unknown) {
    return this.save({ ttsVoice: value ? String(value) : DEFAULT_VOICE });
  }

  async getTtsSlowHintShown() {
    return (await this.load()).ttsSlowHintShown === true;
  }

  setTtsSlowHintShown(value: unknown) {
    return this.save({ ttsSlowHintShown: Boolean(value) });
  }

  async getAutoPlayTtsForDialog(dialogId: string | number | null | undefined) {
    if (!dialogId) return false;
    const { autoPlayTtsByDialog } = await this.load();
    return autoPlayTtsByDialog?.[dialogId] === true;
  }

  setAutoPlayTtsForDialog(dialogId: string | number | null | undefined, enabled: unknown) {
    return this.#change((record) => {
      if (!dialogId) return null;
      const { [dialogId]: _, ...others } = record.autoPlayTtsByDialog ?? {};
      return { autoPlayTtsByDialog: enabled ? { ...others, [dialogId]: true } : others };
    });
  }

  // Notifications

  async getPushNotificationsEnabled() {
    return (await this.load()).pushNotificationsEnabled !== false;
  }

  setPushNotificationsEnabled(value: unknown) {
    return this.save({ pushNotificationsEnabled: Boolean(value) });
  }

  async getPushCategory(category: string) {
    const switches: Record<string, unknown> = await this.load();
    return switches[`pushCategory${category}`] !== false;
  }

  async setPushCategory(category: string, value: unknown) {
    const known = oneOf(PUSH_CATEGORIES, category, "Неизвестная push-категория: ");
    return await this.save({ [`pushCategory${known}`]: Boolean(value) });
  }

  setPushSimpleSound(value: unknown) {
    return this.save({ pushSimpleSound: Boolean(value) });
  }

  setPushVoiceEnabled(value: unknown) {
    return this.save({ pushVoiceEnabled: Boolean(value) });
  }

  async setPushVoicePart(part: string, value: unknown) {
    const known = oneOf(SPOKEN_PARTS, part, "Неизвестная часть фразы озвучки: ");
    return await this.save({ [`pushVoice${known}`]: Boolean(value) });
  }

  setPushVoiceId(voiceId: string | null) {
    return this.save({ pushVoiceId: voiceId || null });
  }

  /** Makes one choice, for the application, a group or a conference; null takes the choice of a level back. */
  setConferenceSelfPushLevel({ level, key = "", enabled }: SelfPushLevel = {}) {
    return this.#change((record) => {
      const choices = { ...structuredClone(DEFAULTS.conferenceSelfPush), ...record.conferenceSelfPush };
      if (level === "app") return { conferenceSelfPush: { ...choices, app: enabled === true } };
      const entries = level === "group" ? "groups" : level === "conference" ? "conferences" : null;
      if (!entries) return null;
      const { [key]: _, ...others } = choices[entries] ?? {};
      const chosen = enabled == null ? others : { ...others, [key]: enabled === true };
      return { conferenceSelfPush: { ...choices, [entries]: chosen } };
    });
  }

  // Registration for notifications

  async getPushLastSyncedEndpoint() {
    return (await this.load()).pushLastSyncedEndpoint || null;
  }

  setPushLastSyncedEndpoint(endpoint: string | null) {
    return this.save({ pushLastSyncedEndpoint: endpoint || null });
  }

  async getPushLastSyncedGroup() {
    return (await this.load()).pushLastSyncedGroup || null;
  }

  setPushLastSyncedGroup(group: string | null) {
    return this.save({ pushLastSyncedGroup: group || null });
  }

  async getPushLastSyncedLogin() {
    return (await this.load()).pushLastSyncedLogin || null;
  }

  setPushLastSyncedLogin(login: string | null) {
    return this.save({ pushLastSyncedLogin: login || null });
  }

  async getPushSyncedGroups() {
    const { pushSyncedGroups } = await this.load();
    return Array.isArray(pushSyncedGroups) ? pushSyncedGroups : [];
  }

  setPushSyncedGroups(keys: string[] | null) {
    return this.save({ pushSyncedGroups: Array.isArray(keys) ? keys : [] });
  }

  async getPushOwnTopic() {
    return (await this.load()).pushOwnTopic || null;
  }

  setPushOwnTopic(topic: string | null) {
    return this.save({ pushOwnTopic: topic || null });
  }

  async getPushLastMsgId() {
    return (await this.load()).pushLastMsgId || null;
  }

  setPushLastMsgId(id: string | null) {
    return this.save({ pushLastMsgId: id || null });
  }

  /** One change, from reading the record to storing it; null from `change` leaves the record as it is. */
  #change(change: (record: Preferences) => Partial<Preferences> | null) {
    return this.#inTurn(async () => {
      const current = await this.load();
      const changes = change(current);
      if (!changes) return current;
      const { record } = await this.#store({ ...current, ...changes }, "mirror save failed (non-fatal):");
      return record;
    });
  }

  /** The copy in the database is made afterwards; `mirrored` ends with it and never fails. */
  async #store(changed: Preferences, mirrorWarning: string) {
    const text = JSON.stringify(changed);
    await this.#secureStore.setItemAsync(KEY, text);
    const record: Preferences = JSON.parse(text);
    const mirrored = this.#mirror.savePreferences(record).catch((error) => {
      console.warn(`[PreferencesService] ${mirrorWarning}`, errorMessage(error));
    });
    return { record, mirrored };
  }
}

function oneOf<Value extends string>(values: readonly Value[], value: string, refusal: string) {
  const known = values.find((candidate) => candidate === value);
  if (!known) throw new Error(refusal + value);
  return known;
}

function legacyUpdateChanges(text: string | null) {
  if (!text) return null;
  let stored: Partial<Preferences>;
  try {
    stored = JSON.parse(text) ?? {};
  } catch (error) {
    console.warn("[PreferencesService] migrateUpdatePrefs: storage corrupt, skipping:", errorMessage(error));
    return null;
  }
  const changes: Partial<Preferences> = {};
  if (typeof stored.autoDownloadUpdates === "boolean" && !("downloadMode" in stored)) {
    if (stored.autoDownloadUpdates) changes.downloadMode = "auto";
    changes.autoDownloadUpdates = undefined;
  }
  if (typeof stored.wifiOnlyDownloads === "boolean" && !("downloadNetworkPolicy" in stored)) {
    if (!stored.wifiOnlyDownloads) changes.downloadNetworkPolicy = "wifi_and_mobile";
    changes.wifiOnlyDownloads = undefined;
  }
  return Object.keys(changes).length > 0 ? changes : null;
}
