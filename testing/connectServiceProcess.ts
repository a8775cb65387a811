import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { getCACertificates, setDefaultCACertificates } from "node:tls";
import { connectClient } from "./connectClient.ts";
import { startServiceProcess } from "./service/startServiceProcess.ts";

/**
 * `connectClient` for measurements: signed in to a service whose work and memory are not counted, with a folder of its
 * own. A line in the log for each of thousands of requests would bury the results, so it is silent until the end.
 */
export async function connectServiceProcess(content: { documents?: number } = {}) {
  const folder = mkdtempSync(join(tmpdir(), "korvan-bench-"));
  const service = await startServiceProcess(content);
  const authorities = getCACertificates("default");
  setDefaultCACertificates([readFileSync(service.caFile, "utf8")]);
  const { log } = console;
  console.log = () => {};

  async function stop() {
    console.log = log;
    setDefaultCACertificates(authorities);
    service.stop();
    rmSync(folder, { recursive: true });
  }

  try {
    const client = await connectClient({ origin: service.origin, dataFolder: folder });
    await client.savrionClient.login();
    const Cookie = (await client.savrionClient.activeSessionCookie()) ?? "";
    /** Asks the sales group without the client. */
    const bareFetch = async (path: string) =>
      (await fetch(`${service.origin}/g/sales/${path}`, { headers: { Cookie } })).json();
    return { ...client, folder, bareFetch, [Symbol.asyncDispose]: stop };
  } catch (error) {
    await stop();
    throw error;
  }
}
