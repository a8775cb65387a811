import { type SpawnOptions, spawn } from "node:child_process";

/** Some systems keep the tool running as long as the program that it started. */
const LIMIT_MS = 4000;

/**
 * Runs a tool of the system, which may outlive this application. Fails when it can't be started or reports a failure, and
 * answers false when it has not ended within a moment.
 */
export function runTool(tool: string, args: string[], options: SpawnOptions = {}) {
  return new Promise<boolean>((resolve, reject) => {
    const child = spawn(tool, args, { ...options, detached: true, stdio: "ignore" });
    const limit = setTimeout(resolve, LIMIT_MS, false);
    child.on("error", (error) => {
      clearTimeout(limit);
      reject(error);
    });
    child.on("exit", (code) => {
      clearTimeout(limit);
      if (code === 0) resolve(true);
      else reject(new Error(`${tool} ended with code ${code}`));
    });
    child.unref();
  });
}
