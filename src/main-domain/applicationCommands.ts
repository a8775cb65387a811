/*
 * Answers the commands that concern the application itself: its look, its build, full screen and
 * shortcuts. Theme and text size live in the preferences; reading replaces an unknown value by a
 * default, while writing refuses it. The other commands ask the environment, the host or the sinks
 * at the moment of the call and keep no state here.
 */
import { updateAppVersion, updateBuildNumber, updatePlatform } from "./environment.ts";
import { endAllOfflineCooldowns } from "./offlineCooldown.ts";
import { orEmpty } from "./orEmpty.ts";
import { host, preferences } from "./services.ts";
import { fullScreenSwitch, type ShortcutPlace, shortcutsTransport } from "./sinks.ts";

/**
 * The type and both checks follow from this list, but the message in themeSet spells the values
 * out and has to be changed along with it.
 */
const THEMES = ["light", "dark", "system"] as const;
const TEXT_SIZES = ["sm", "md", "lg"] as const;

export type Theme = (typeof THEMES)[number];
export type TextSize = (typeof TEXT_SIZES)[number];

/**
 * Null stands for what isn't known, such as a build time that is missing or can't be read.
 */
export type AboutInfo = {
  app: string;
  version: string;
  build: number | null;
  builtAt: string | null;
  platform: string;
  arch: string | null;
  shellVersion: string | null;
};

/**
 * Handlers that take their argument apart are wrapped in orEmpty; those without parameters are
 * listed bare.
 */
export const APPLICATION_COMMANDS = {
  "theme.get": themeGet,
  "theme.set": orEmpty(themeSet),
  "textSize.get": textSizeGet,
  "textSize.set": orEmpty(textSizeSet),
  "about.get": aboutGet,
  "window.setFullscreen": orEmpty(windowSetFullscreen),
  "window.reloaded": windowReloaded,
  "shortcuts.status": shortcutsStatus,
  "shortcuts.set": orEmpty(shortcutsSet),
  "shortcuts.autostart": orEmpty(shortcutsAutostart),
};

export async function themeGet() {
  const { theme } = await preferences.load();
  // A stored value outside the list, or none at all, gives "light" instead of an error.
  return { theme: THEMES.find((known) => known === theme) ?? "light" };
}

export async function themeSet({ theme }: { theme: Theme }) {
  // The type doesn't hold at run time, so the value is checked before it is saved; a refused one
  // leaves the preferences as they were.
  if (!THEMES.includes(theme)) throw new Error("theme must be light | dark | system");
  await preferences.save({ theme });
  return { theme };
}

export async function textSizeGet() {
  const { textSize } = await preferences.load();
  // The fallback is the last size of the list, not the middle one.
  return { textSize: TEXT_SIZES.find((known) => known === textSize) ?? "lg" };
}

export async function textSizeSet({ textSize }: { textSize: TextSize }) {
  if (!TEXT_SIZES.includes(textSize)) throw new Error("textSize must be sm | md | lg");
  await preferences.save({ textSize });
  return { textSize };
}

export async function aboutGet(): Promise<AboutInfo> {
  return {
    app: "Korvan Desktop",
    version: updateAppVersion(),
    build: updateBuildNumber(),
    builtAt: toIsoTime(process.env.KORVAN_APP_BUILT_AT),
    platform: updatePlatform(),
    arch: process.arch ?? null,
    shellVersion: host().shellVersion(),
  };
}

export async function windowSetFullscreen(
  { fullscreen }: { fullscreen?: boolean },
  { pageId }: { pageId: number | null },
) {
  // A missing flag counts as false.
  return { fullscreen: fullScreenSwitch()(pageId, Boolean(fullscreen)) };
}

/** The user wants to see what the server has by now, also when it was not reached a moment ago. */
export async function windowReloaded() {
  endAllOfflineCooldowns();
}

export async function shortcutsStatus() {
  return shortcutsTransport().status();
}

export async function shortcutsSet({ place, action }: ShortcutPlace) {
  // Just these two fields are passed on, whatever else the argument carries.
  return shortcutsTransport().set({ place, action });
}

export async function shortcutsAutostart({ enabled }: { enabled: boolean }) {
  return shortcutsTransport().autostartSet({ enabled });
}

/**
 * An invalid date would make toISOString throw, so the parsed number is tested first: "2027-01-01"
 * gives "2027-01-01T00:00:00.000Z", an unreadable text gives null.
 */
function toIsoTime(text: string | undefined) {
  const time = text ? Date.parse(text) : Number.NaN;
  return Number.isNaN(time) ? null : new Date(time).toISOString();
}
