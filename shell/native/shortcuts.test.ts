/*
 * Drives the shortcuts bridge on a fake shell and checks the files and settings that it leaves
 * behind, along with its answers. Desktop, menu and autostart entries are real files below a
 * temporary folder, while the dash goes through a small script put first in PATH, which keeps the
 * favourites in a file. Where possible a test also asks for the status afterwards, so that what
 * was written is read back as well.
 */
import { chmodSync, existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import type { ProcessFacts } from "../desktop/DesktopShell.ts";
import { FakeShell } from "../desktop/FakeShell.ts";
import { createShortcutsBridge } from "./shortcuts.ts";

let folder: string;
/**
 * A function, because the folder is a new one for each test.
 */
const favorites = () => join(folder, "favorites");
const makeShell = (facts: Partial<ProcessFacts> = {}) =>
  new FakeShell({ folder, isInstalled: true, ...facts });

/** The desktop's settings tool, with its list in a file; without one it fails, as outside GNOME. */
beforeEach(() => {
  folder = temporaryFolder();
  mkdirSync(join(folder, "bin"));
  const tool = join(folder, "bin", "gsettings");
  // The value to set is the script's fourth argument, after the verb, the schema and the key. As
  // long as no favourites file exists, cat fails and the script with it.
  writeFileSync(
    tool,
    `#!/bin/sh\ncase $1 in get) cat '${favorites()}' ;; set) printf %s "$4" > '${favorites()}' ;; esac\n`,
  );
  chmodSync(tool, 0o755);
  // The system folders stay in the path, since the script needs cat.
  vi.stubEnv("PATH", `${join(folder, "bin")}:/usr/bin:/bin`);
  return () => vi.unstubAllEnvs();
});

test("a desktop shortcut can be started, replaces an older one and can be removed once", async () => {
  const shortcuts = createShortcutsBridge(makeShell());
  const file = join(folder, "desktop", "korvan-user.desktop");
  mkdirSync(join(folder, "desktop"));
  // Writing over a file keeps its mode, so starting from 0600 shows that the bridge sets 0755
  // itself and does not rely on the mode given at creation.
  writeFileSync(file, "older", { mode: 0o600 });

  expect(await shortcuts.set({ place: "desktop", action: "create" })).toMatchObject({ ok: true });
  expect(readFileSync(file, "utf8")).toBe(
    "[Desktop Entry]\nType=Application\nName=Korvan\nComment=Настольное приложение Korvan\n" +
      "Exec=/opt/korvan/korvan\nIcon=korvan\nTerminal=false\nCategories=Office;\n",
  );
  expect(statSync(file).mode & 0o777).toBe(0o755);
  expect(await shortcuts.status()).toMatchObject({ desktop: { exists: true }, menu: { exists: false } });

  expect(await shortcuts.set({ place: "desktop", action: "remove" })).toMatchObject({ ok: true });
  // Nothing is left to remove now, and that is answered as an error instead of being thrown.
  expect(await shortcuts.set({ place: "desktop", action: "remove" })).toEqual({
    ok: false,
    error: expect.stringContaining("Файл не найден"),
  });
});

test("the menu entry of the package is known, wherever the system keeps it", async () => {
  const isInstalled = async () => (await createShortcutsBridge(makeShell()).status()).menu?.isInstalled;
  // A list separated by colons. The first folder does not exist and must not end the search; the
  // second gets its entry further down.
  vi.stubEnv("XDG_DATA_DIRS", `/nowhere:${folder}/share`);
  expect(await isInstalled()).toBe(false);
  mkdirSync(join(folder, "share/applications"), { recursive: true });
  writeFileSync(join(folder, "share/applications/korvan.desktop"), "");
  expect(await isInstalled()).toBe(true);
});

test("an unusual path stays one word of the command", async () => {
  const executable = "/home/Анна Б/100%/$a\\korvan";
  await createShortcutsBridge(makeShell({ executable })).set({ place: "menu", action: "create" });
  const entry = readFileSync(join(folder, "home/.local/share/applications/korvan-user.desktop"), "utf8");
  // Two layers of escaping meet here. Inside the quotes a backslash goes before the dollar sign
  // and before the backslash, then the entry's own string rules double each backslash: the dollar
  // sign ends up behind two, and the path's single backslash becomes four. The percent sign is
  // doubled because alone it would begin a field code.
  expect(entry).toContain('Exec="/home/Анна Б/100%%/\\\\$a\\\\\\\\korvan"\n');
});

// The first list is how the tool prints an empty one, with its type in front. Pinning twice adds
// no second entry, while unpinning takes out every duplicate and keeps the order of the others.
test.each([
  { before: "@as []", action: "create", after: "['korvan.desktop']" },
  { before: "['a.desktop', 'korvan.desktop']", action: "create", after: "['a.desktop', 'korvan.desktop']" },
  {
    before: "['korvan.desktop', 'b.desktop', 'korvan.desktop', 'a.desktop']",
    action: "remove",
    after: "['b.desktop', 'a.desktop']",
  },
])("the dash $before after $action", async ({ before, action, after }) => {
  writeFileSync(favorites(), before);
  const shortcuts = createShortcutsBridge(makeShell());
  expect(await shortcuts.set({ place: "taskbar", action })).toEqual({ ok: true, place: "taskbar", action });
  expect(readFileSync(favorites(), "utf8")).toBe(after);
  expect((await shortcuts.status()).taskbar).toEqual({ supported: true, pinned: action === "create" });
});

// In the first row both the place and the action are unknown, and the place is what gets reported.
// The third has no favourites file, so the settings tool fails as it would outside GNOME.
test.each([
  { platform: "linux", place: "start", action: "delete", error: "Неизвестное место ярлыка" },
  { platform: "linux", place: "desktop", action: "delete", error: "Неизвестное действие" },
  { platform: "linux", place: "taskbar", action: "create", error: /^Это окружение не позволяет/ },
  { platform: "win32", place: "taskbar", action: "create", error: /^Windows не разрешает/ },
] as const)("$platform refuses $place $action", async ({ platform, place, action, error }) => {
  const answer = await createShortcutsBridge(makeShell({ platform })).set({ place, action });
  expect(answer).toEqual({ ok: false, error: expect.stringMatching(error) });
});

test("autostart is switched on and off, and off again", async () => {
  const shortcuts = createShortcutsBridge(makeShell());
  const file = join(folder, "home/.config/autostart/korvan-autostart.desktop");
  // The last round switches off what is off already. That has to succeed, unlike removing a
  // desktop shortcut a second time.
  for (const enabled of [true, false, false]) {
    expect(await shortcuts.autostartSet({ enabled })).toEqual({ ok: true, enabled });
    expect(existsSync(file)).toBe(enabled);
    expect((await shortcuts.status()).autostart).toEqual({ supported: true, enabled });
  }
  // The text "true" is refused, not taken for a yes; the cast only gets it past the type checker.
  expect(await shortcuts.autostartSet({ enabled: "true" as never })).toEqual({
    ok: false,
    error: "Неизвестное состояние автозапуска",
  });
});
