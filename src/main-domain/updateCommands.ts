/*
 * Answers the update commands of the window. Those that act on an update go straight to the
 * transport, while those that decide or remember something join the version, build and platform of
 * the running program with the settings that desktopUpdates keeps. The settings are fetched anew
 * for each answer, so a check or dismissal recorded by one command counts for the next.
 */
import type { UpdateSettings } from "../domain/services/updates/DesktopUpdateService.ts";
import type { LiveUpdateState } from "../domain/services/updates/UpdateTransport.ts";
import type { UpdateManifest } from "../domain/utils/bridgeEvents.ts";
import { updateAppVersion, updateBuildNumber, updatePlatform } from "./environment.ts";
import { orEmpty } from "./orEmpty.ts";
import { desktopUpdates, preferences } from "./services.ts";
import { updateTransport } from "./sinks.ts";

/**
 * Joins what is stored, what is running and what the transport is doing. The live fields are
 * optional, so a reader has to cope without them.
 */
export type UpdateState = UpdateSettings & {
  currentVersion: string;
  currentBuild: number | null;
  platform: string;
  /** The highest build that ran here before, when the running one is lower. */
  downgradedFrom: number | null;
} & Partial<LiveUpdateState>;

/**
 * The transport is looked up when a command runs, not when this table is built.
 */
export const UPDATE_COMMANDS = {
  "updates.getState": updatesGetState,
  "updates.setMode": orEmpty(updatesSetMode),
  "updates.checkNow": () => updateTransport().checkNow({ manual: true }),
  "updates.download": () => updateTransport().downloadAndInstall(),
  "updates.openInstaller": () => updateTransport().openInstaller(),
  "updates.showInFolder": () => updateTransport().showInFolder(),
  "updates.installCommand": () => updateTransport().installCommand(),
  "updates.installNow": () => updateTransport().installNow(),
  "updates.dismiss": orEmpty(updatesDismiss),
  "updates.evaluate": orEmpty(updatesEvaluate),
  "updates.recordCheck": orEmpty(updatesRecordCheck),
  "updates.isCheckDue": updatesIsCheckDue,
  "updates.isStartupCheckDue": updatesIsStartupCheckDue,
  "settings.setUpdateHostOverride": orEmpty(settingsSetUpdateHostOverride),
  "settings.getUpdateHostOverride": settingsGetUpdateHostOverride,
};

const OK = { ok: true } as const;

export async function updatesGetState(): Promise<UpdateState> {
  const platform = updatePlatform();
  const currentBuild = updateBuildNumber();
  const settings = await desktopUpdates.getSettings(platform);
  const live = await updateTransport().getState();
  // Asking for the state also records the running build, so this is more than a read. It answers
  // the highest build so far: with 60 stored and 57 running that is 60, and downgradedFrom becomes
  // 60; with 61 running it is 61, and downgradedFrom stays null.
  const maxSeenBuild = await desktopUpdates.recordSeenBuild(currentBuild);
  const isDowngraded = currentBuild !== null && maxSeenBuild !== null && maxSeenBuild > currentBuild;
  // Later entries win: the highest build just recorded replaces what the settings, read before it,
  // may say, and live fields replace stored ones of the same name.
  return {
    currentVersion: updateAppVersion(),
    currentBuild,
    platform,
    ...settings,
    maxSeenBuild,
    downgradedFrom: isDowngraded ? maxSeenBuild : null,
    ...live,
  };
}

/**
 * An unknown mode rejects, and the one chosen before stays.
 */
export async function updatesSetMode({ mode }: { mode: string }) {
  return { mode: await desktopUpdates.setMode(mode) };
}

/**
 * "1.4.0+58" hides that build alone, "1.4.0" each build of the version.
 */
export async function updatesDismiss({ version }: { version?: string | null }) {
  await desktopUpdates.dismissVersion(version);
  return OK;
}

/**
 * Without a manifest the status is "no-data", not an error.
 */
export async function updatesEvaluate({ manifest }: { manifest?: UpdateManifest | null }) {
  const platform = updatePlatform();
  return desktopUpdates.evaluate({
    currentVersion: updateAppVersion(),
    currentBuild: updateBuildNumber(),
    platform,
    manifest,
    settings: await desktopUpdates.getSettings(platform),
  });
}

/**
 * A failed check counts like a good one: it too puts off the next.
 */
export async function updatesRecordCheck(check: { version?: string | null; error?: string | null }) {
  await desktopUpdates.recordCheck(check);
  return OK;
}

export async function updatesIsCheckDue() {
  const { lastCheckAt } = await desktopUpdates.getSettings(updatePlatform());
  return { due: desktopUpdates.isCheckDue(lastCheckAt) };
}

/**
 * Has a shorter wait than updatesIsCheckDue: 6.1 hours after a check this one is due and the other
 * is not.
 */
export async function updatesIsStartupCheckDue() {
  const { lastCheckAt } = await desktopUpdates.getSettings(updatePlatform());
  return { due: desktopUpdates.isStartupCheckDue(lastCheckAt) };
}

export async function settingsSetUpdateHostOverride({ host }: { host?: string | null }) {
  await preferences.setUpdateHostOverride(host ?? null);
  return OK;
}

export async function settingsGetUpdateHostOverride() {
  return { host: await preferences.getUpdateHostOverride() };
}
