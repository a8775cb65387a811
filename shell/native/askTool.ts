import { execFile } from "node:child_process";

/** Runs a program of the system without a shell and collects what it prints. A failure is an answer, not an error. */
export function askTool(program: string, args: string[], { timeoutMs = 0 } = {}) {
  return new Promise<{ ok: boolean; out: string }>((resolve) => {
    const options = { timeout: timeoutMs, maxBuffer: Number.POSITIVE_INFINITY };
    const child = execFile(program, args, options, (error, out) => resolve({ ok: !error, out }));
    child.stdin?.end();
  });
}
