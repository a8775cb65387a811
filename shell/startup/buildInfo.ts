import { join } from "node:path";
import { readStateFile } from "./stateFile.ts";

export type BuildInfo = {
  build: number | null;
  builtAt: string | null;
  /** Names a build line of its own, as "win7"; null for the ordinary one. */
  line: string | null;
};

/** What the packaging wrote beside the application; a run from the source tree has nothing to read. */
export function readBuildInfo(resourcesFolder: string): BuildInfo {
  const info = readStateFile(join(resourcesFolder, "build-info.json"));
  const build = Number(info?.build);
  return {
    build: Number.isFinite(build) && build > 0 ? build : null,
    builtAt: info?.builtAt ? String(info.builtAt) : null,
    line: info?.line ? String(info.line) : null,
  };
}
