import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { createInterface } from "node:readline";

/** The service in a process of its own. The sales group gets the given number of documents more. */
export async function startServiceProcess({ documents = 0 } = {}) {
  const program = spawn(process.execPath, [join(import.meta.dirname, "serve.ts"), String(documents)], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  const [line] = await once(createInterface(program.stdout), "line");
  const { origin, caFile, browserSwitch }: Record<"origin" | "caFile" | "browserSwitch", string> =
    JSON.parse(line);
  return { origin, caFile, browserSwitch, stop: () => program.kill() };
}
