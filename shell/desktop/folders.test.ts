/*
 * Checks `findFolder` against a `user-dirs.dirs` file in a temporary folder and against an
 * imitated Windows registry. The first test passes its own `env`, so the settings of whoever runs
 * it play no part, though the home folder is the real one. The second replaces `process`, so the
 * Windows branch runs on other systems too.
 */
import { writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { findFolder } from "./folders.ts";

test.skipIf(process.platform === "win32")("folders follow the user's own names for them", () => {
  const config = temporaryFolder();
  const env = { XDG_CONFIG_HOME: config };
  expect(findFolder("userData", "Korvan", env)).toBe(join(config, "korvan"));
  // No list exists yet, so reading it throws and the usual name is the answer.
  expect(findFolder("documents", "Korvan", env)).toBe(join(homedir(), "Documents"));

  const names = [
    "# written by the desktop",
    'XDG_DOCUMENTS_DIR="$HOME/Документы"',
    'XDG_DOWNLOAD_DIR="/data/new"',
  ];
  writeFileSync(join(config, "user-dirs.dirs"), names.join("\n"));
  expect(findFolder("documents", "Korvan", env)).toBe(join(homedir(), "Документы"));
  expect(findFolder("downloads", "Korvan", env)).toBe("/data/new");
  expect(findFolder("desktop", "Korvan", env)).toBe(join(homedir(), "Desktop"));
});

/** Answers as the registry of Windows does. */
function getRegistryValue(texts: Record<string, string>) {
  return (root: bigint, key: Buffer, name: Buffer, kind: number, _: null, out: Buffer, outBytes: Buffer) => {
    const path = String.raw`Software\Microsoft\Windows\CurrentVersion\Explorer\User Shell Folders`;
    if (root !== 0xffffffff80000001n) return 6;
    const text = key.toString("utf16le") === `${path}\0` && texts[name.toString("utf16le").slice(0, -1)];
    if (!text) return 2;
    if (kind !== 2) return 87;
    const found = Buffer.from(`${text.replace("%USERPROFILE%", "C:\\Users\\Анна")}\0`, "utf16le");
    const room = outBytes.readUInt32LE();
    // Written even when the text does not fit, and counted in bytes with the closing zero:
    // `D:\Загрузки` has 11 characters, so (11 + 1) * 2 = 24.
    outBytes.writeUInt32LE(found.length);
    if (found.length > room) return 234;
    found.copy(out);
    return 0;
  };
}

test("on Windows they are where the user has moved them", () => {
  // `findFolder` reads the platform at each call, so replacing it after the import is enough.
  vi.stubGlobal("process", Object.create(process, { platform: { value: "win32" } }));
  const RegGetValueW = getRegistryValue({
    Personal: "%USERPROFILE%\\OneDrive\\Документы",
    "{374DE290-123F-4565-9164-39C4925E467B}": "D:\\Загрузки",
    Desktop: `\\\\server\\${"глубоко\\".repeat(200)}`,
  });
  vi.spyOn(process, "getBuiltinModule").mockReturnValue({ dlopen: () => ({ functions: { RegGetValueW } }) });

  expect(findFolder("documents", "Korvan")).toBe("C:\\Users\\Анна\\OneDrive\\Документы");
  expect(findFolder("downloads", "Korvan")).toBe("D:\\Загрузки");
  // This path has 9 + 200 * 8 = 1609 characters, 3220 bytes with its zero: the test expects 234
  // and then the usual folder.
  expect(findFolder("desktop", "Korvan")).toBe(join(homedir(), "Desktop"));
});
