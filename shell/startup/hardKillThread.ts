/*
 * Kills the whole process after the delay in a message; a newer message replaces or cancels the
 * pending kill.
 */
import { parentPort } from "node:worker_threads";

type Message = { killAfterMs?: number; cancel?: true };

let timer: NodeJS.Timeout | undefined;

parentPort?.on("message", ({ killAfterMs, cancel }: Message) => {
  if (killAfterMs === undefined && !cancel) return;
  clearTimeout(timer);
  if (killAfterMs !== undefined) timer = setTimeout(() => process.kill(process.pid, "SIGKILL"), killAfterMs);
});
