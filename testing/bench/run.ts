import { readdirSync } from "node:fs";
import { join } from "node:path";

/** `goal` is the highest value that counts as reached. */
export type Report = (name: string, value: number, unit: string, goal?: number) => void;

/** Runs every benchmark of this folder, or only those whose file names are given. */
export async function runBenchmarks(names: string[] = []) {
  const files = readdirSync(import.meta.dirname).filter((file) => file !== "run.ts" && file.endsWith(".ts"));
  const report: Report = (name, value, unit, goal) => {
    const verdict = goal === undefined ? "" : value <= goal ? `reached (${goal})` : `missed (${goal})`;
    console.log(`  ${name.padEnd(64)} ${value.toFixed(2).padStart(10)} ${unit.padEnd(8)} ${verdict}`);
  };
  for (const file of files) {
    const subject = file.replace(/\.ts$/, "");
    if (names.length && !names.includes(subject)) continue;
    console.log(subject);
    const { bench } = (await import(join(import.meta.dirname, file))) as {
      bench: (report: Report) => Promise<void>;
    };
    await bench(report);
  }
}
