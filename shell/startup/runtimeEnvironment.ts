import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { DesktopShell } from "../desktop/DesktopShell.ts";
import type { BuildInfo } from "./buildInfo.ts";

/** Names the folders of the domain layer; throws when there is no place for the databases. */
export function setRuntimeDirs(shell: DesktopShell) {
  const dataFolder = process.env.KORVAN_DATA_DIR || shell.folder("userData");
  const databaseFolder = join(dataFolder, "documents", "SQLite");
  mkdirSync(databaseFolder, { recursive: true });
  process.env.KORVAN_DATA_DIR = dataFolder;
  process.env.KORVAN_DB_DIR = databaseFolder;
}

/** Tells the domain layer which application it runs in. */
export function setRuntimeFacts(shell: DesktopShell, buildInfo: BuildInfo) {
  const { appVersion, platform } = shell.process;
  const facts = {
    KORVAN_APP_VERSION: appVersion,
    KORVAN_PLATFORM: platform,
    KORVAN_APP_BUILD: buildInfo.build,
    KORVAN_APP_BUILT_AT: buildInfo.builtAt,
    KORVAN_LINE: buildInfo.line,
  };
  for (const [name, value] of Object.entries(facts)) {
    // A restart after an update inherits the values of the version before.
    if (value === null || value === undefined) delete process.env[name];
    else process.env[name] = String(value);
  }
}
