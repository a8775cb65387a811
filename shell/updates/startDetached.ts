import { type SpawnOptions, spawn } from "node:child_process";

type Log = (text: string) => void;

/** Starts a program that outlives this process. Nobody is left to act on a failure, so it is only logged. */
export function startDetached(
  name: string,
  [program, ...args]: [program: string, ...args: string[]],
  log: Log,
  options: SpawnOptions = {},
) {
  try {
    const child = spawn(program, args, { ...options, detached: true, stdio: "ignore" });
    child.on("error", (error) => log(`${name} spawn error: ${error.message}`));
    child.unref();
  } catch (error) {
    log(`${name} spawn failed: ${(error as Error).message}`);
  }
}
