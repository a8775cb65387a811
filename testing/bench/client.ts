/*
 * Measures the client of the service in two ways: the memory that a 200 MB file takes on its way
 * up and down, and the time of small calls against bare fetch. `measure` gets all four figures
 * from one service process, which it disposes of on return. `bench` only turns them into reports.
 */
import { openAsBlob, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { withWindowGroup } from "../../src/domain/services/groups/WindowGroupContext.ts";
import { connectServiceProcess } from "../connectServiceProcess.ts";
import { durationOf } from "../durations.ts";
import { extraMemory } from "../extraMemory.ts";
import type { Report } from "./run.ts";

const MEGABYTE = 1024 * 1024;

export async function bench(report: Report) {
  const { uploadBytes, downloadBytes, bareMs, clientMs } = await measure();
  report("1,000 small calls to the service", clientMs, "ms");
  report("1,000 small calls against bare fetch", clientMs / bareMs, "times", 1.3);
  report("Memory to upload 200 MB from disk", uploadBytes / MEGABYTE, "MB", 64);
  report("Memory to download 200 MB to disk", downloadBytes / MEGABYTE, "MB", 64);
}

async function measure() {
  await using service = await connectServiceProcess();
  const { savrionClient, files, folder, bareFetch } = service;

  const path = join(folder, "Запись встречи.mp4");
  writeFileSync(path, "");
  // Truncating upwards gives the empty file its full length without 200 MB having to be built in
  // this process first.
  truncateSync(path, 200 * MEGABYTE);
  const file = { name: "Запись встречи.mp4", buffer: await openAsBlob(path) };
  // The upload fills this in from within the measured function, so it has to run before the
  // download.
  let id = 0;
  const uploadBytes = await extraMemory(async () => {
    ({ id } = await savrionClient.createDocument({ file }));
  });
  const downloadBytes = await extraMemory(async () => {
    const { uri } = await savrionClient.downloadDocument(id);
    await files.deleteAsync(uri);
  });

  const [bareMs, clientMs] = await compare(
    () => bareFetch("auth/profile"),
    // As every command does it.
    () => withWindowGroup("sales", () => savrionClient.getProfile()),
  );
  return { uploadBytes, downloadBytes, bareMs, clientMs };
}

/** The time of 1,000 runs of each, taken in turns so that a busy machine slows both alike. */
async function compare(...tasks: (() => Promise<unknown>)[]) {
  const totals = tasks.map(() => 0);
  // Runs 0 to 99 are dropped and 1,000 count, so a total of 800 ms means 0.8 ms a call.
  for (let run = 0; run < 1100; run++) {
    for (const [i, task] of tasks.entries()) {
      const ms = await durationOf(task);
      // The first runs only warm up.
      if (run >= 100) totals[i] = (totals[i] ?? 0) + ms;
    }
  }
  // The cast holds for exactly two tasks, as `measure` passes them.
  return totals as [number, number];
}
