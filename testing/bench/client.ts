import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, openAsBlob, readFileSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { getCACertificates, setDefaultCACertificates } from "node:tls";
import { withWindowGroup } from "../../src/domain/services/groups/WindowGroupContext.ts";
import { connectClient } from "../connectClient.ts";

type Report = (name: string, value: number, unit: string, goal?: number) => void;

const MEGABYTE = 1024 * 1024;

/** The client against a service in a process of its own, whose work and memory are not counted. */
export async function bench(report: Report) {
  const folder = mkdtempSync(join(tmpdir(), "korvan-bench-"));
  const program = spawn(process.execPath, [join(import.meta.dirname, "../service/serve.ts")], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  const { log } = console;
  const authorities = getCACertificates("default");
  try {
    const [line] = await once(createInterface(program.stdout), "line");
    const { origin, caFile } = JSON.parse(line);
    setDefaultCACertificates([readFileSync(caFile, "utf8")]);
    const { savrionClient, files } = await connectClient({ origin, dataFolder: folder });
    // A line for each of thousands of requests would bury the results.
    console.log = () => {};
    await savrionClient.login();

    const path = join(folder, "Запись встречи.mp4");
    writeFileSync(path, "");
    truncateSync(path, 200 * MEGABYTE);
    const file = { name: "Запись встречи.mp4", buffer: await openAsBlob(path) };
    let id = 0;
    const uploadBytes = await extraMemory(async () => {
      ({ id } = await savrionClient.createDocument({ file }));
    });
    const downloadBytes = await extraMemory(async () => {
      const { uri } = await savrionClient.downloadDocument(id);
      await files.deleteAsync(uri);
    });

    const Cookie = (await savrionClient.activeSessionCookie()) ?? "";
    const bare = async () => (await fetch(`${origin}/g/sales/auth/profile`, { headers: { Cookie } })).json();
    const [bareMs, clientMs] = await compare(bare, () =>
      // As every command does it.
      withWindowGroup("sales", () => savrionClient.getProfile()),
    );

    console.log = log;
    report("1,000 small calls to the service", clientMs, "ms");
    report("1,000 small calls against bare fetch", clientMs / bareMs, "times", 1.3);
    report("Memory to upload 200 MB from disk", uploadBytes / MEGABYTE, "MB", 64);
    report("Memory to download 200 MB to disk", downloadBytes / MEGABYTE, "MB", 64);
  } finally {
    console.log = log;
    setDefaultCACertificates(authorities);
    program.kill();
    rmSync(folder, { recursive: true });
  }
}

/** The time of 1,000 runs of each, taken in turns so that a busy machine slows both alike. */
async function compare(...tasks: (() => Promise<unknown>)[]) {
  const totals = tasks.map(() => 0);
  for (let run = 0; run < 1100; run++) {
    for (const [i, task] of tasks.entries()) {
      const startedAt = performance.now();
      await task();
      // The first runs only warm up.
      if (run >= 100) totals[i] = (totals[i] ?? 0) + performance.now() - startedAt;
    }
  }
  return totals as [number, number];
}

/** How far the process grows while the task runs. */
async function extraMemory(task: () => Promise<unknown>) {
  const idle = process.memoryUsage.rss();
  let most = idle;
  const timer = setInterval(() => {
    most = Math.max(most, process.memoryUsage.rss());
  }, 20);
  await task();
  clearInterval(timer);
  return most - idle;
}
