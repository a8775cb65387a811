import { writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { findFolder } from "./folders.ts";

test.skipIf(process.platform === "win32")("folders follow the user's own names for them", () => {
  const config = temporaryFolder();
  const env = { XDG_CONFIG_HOME: config };
  expect(findFolder("userData", "Korvan", env)).toBe(join(config, "korvan"));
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
