import { spawnSync } from "node:child_process";
import { readdirSync } from "node:fs";
import { join } from "node:path";

/** `goal` is the highest value that counts as reached. */
export type Report = (name: string, value: number, unit: string, goal?: number) => void;

/**
 * Runs every benchmark of this folder, or only those whose file names are given. Each has a process of its own, as
 * memory and compiled code that others have left would flatter it.
 */
export function runBenchmarks(names: string[] = []) {
  const files = readdirSync(import.meta.dirname).filter((file) => file !== "run.ts" && file.endsWith(".ts"));
  const subjects = files.map((file) => file.replace(/\.ts$/, ""));
  for (const subject of subjects.filter((name) => !names.length || names.includes(name))) {
    const { status } = spawnSync(process.execPath, [import.meta.filename, subject], { stdio: "inherit" });
    if (status !== 0) process.exit(status ?? 1);
  }
}

async function runBenchmark(subject: string) {
  console.log(subject);
  const { bench } = (await import(join(import.meta.dirname, `${subject}.ts`))) as {
    bench: (report: Report) => Promise<void>;
  };
  await bench((name, value, unit, goal) => {
    const verdict = goal === undefined ? "" : value <= goal ? `reached (${goal})` : `missed (${goal})`;
    console.log(`  ${name.padEnd(64)} ${value.toFixed(2).padStart(10)} ${unit.padEnd(8)} ${verdict}`);
  });
}

if (import.meta.main) await runBenchmark(process.argv[2] ?? "");
