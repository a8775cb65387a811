/*
 * Builds a table of getters and setters over the shared record, most of them made by accessorsOf
 * from a key and a rule. Getters load the record anew at each call, and setters save just their
 * own keys and answer the whole new record. Screen and theme modes are checked against known names
 * before anything is stored.
 */
import { accessorsOf, isTrue, oneOf, orNull } from "./accessorsOf.ts";
import { type BackupMeta, DEFAULTS } from "./Preferences.ts";
import type { PreferencesRecord } from "./PreferencesRecord.ts";

/**
 * The refusal text is put directly before the rejected value, so it ends with a space.
 */
const knownScreenMode = oneOf(["ecosystem", "dialer"], "Неизвестный mode: ");
const knownThemeMode = oneOf(["system", "light", "dark"], "Неизвестный themeMode: ");

/** What the application remembers of its first run, of backups, of the signed-in user and of its looks. */
export function startPreferences(record: PreferencesRecord) {
  const { get, set } = accessorsOf(record);
  return {
    // Choosing a screen also completes the onboarding, in one save. Being async, it turns an
    // unknown mode into a rejection.
    setDefaultScreenMode: async (mode: string) =>
      record.save({ defaultScreenMode: knownScreenMode(mode), onboardingCompleted: true }),
    markOnboardingCompleted: () => record.save({ onboardingCompleted: true }),
    getOnboardingCompleted: get("onboardingCompleted", Boolean),
    setOnboardingCompleted: set("onboardingCompleted", Boolean),
    getOnboardingInProgress: get("onboardingInProgress", Boolean),
    setOnboardingInProgress: set("onboardingInProgress", Boolean),
    getCallLogPriorityEnabled: get("callLogPriorityEnabled", isTrue),
    setCallLogPriorityEnabled: set("callLogPriorityEnabled", Boolean),

    setIncludeCredsInBackup: set("includeCredsInBackup", Boolean),
    getLastBackupAt: get("lastBackupAt", orNull),
    setLastBackupAt: set("lastBackupAt", orNull<number>),
    getLastBackupMeta: get("lastBackupMeta", orNull),
    setLastBackupMeta: set("lastBackupMeta", orNull<BackupMeta>),
    getLastRestoreAt: get("lastRestoreAt", orNull),
    setLastRestoreAt: set("lastRestoreAt", orNull<number>),

    getActiveUserIsAdmin: get("activeUserIsAdmin", Boolean),
    setActiveUserIsAdmin: set("activeUserIsAdmin", Boolean),

    getThemeMode: get("themeMode", (mode) => mode || DEFAULTS.themeMode),
    // The flag tells a chosen "light" from the default "light"; both keys change together.
    setThemeMode: async (mode: string) =>
      record.save({ themeMode: knownThemeMode(mode), themePreferenceSet: true }),
    isThemePreferenceExplicit: get("themePreferenceSet", Boolean),
  };
}
