import { closeSync, fsyncSync, openSync, readFileSync, renameSync, writeFileSync } from "node:fs";

/** The object in a small JSON file; null when the file is missing or damaged. */
export function readStateFile(path: string): Record<string, unknown> | null {
  try {
    const state: unknown = JSON.parse(readFileSync(path, "utf8"));
    return typeof state === "object" && state !== null ? { ...state } : null;
  } catch {
    return null;
  }
}

/** Replaces the file as a whole. These files are conveniences, so a failure leaves the old one and is no error. */
export function writeStateFile(path: string, state: Record<string, unknown>) {
  try {
    const draft = openSync(`${path}.tmp`, "w");
    try {
      writeFileSync(draft, JSON.stringify(state));
      fsyncSync(draft);
    } finally {
      closeSync(draft);
    }
    renameSync(`${path}.tmp`, path);
  } catch {}
}
