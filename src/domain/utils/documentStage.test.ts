/*
 * Runs documentStageFromList over a table of rows and list snapshots while the clock stands at
 * NOW. The rows build on one another from raw to done and the snapshots vary one idle list, so a
 * case shows only what differs. Where a case gives no snapshot, the row alone decides.
 */
import { expect, test, vi } from "vitest";
import { documentStageFromList } from "./documentStage.ts";

const NOW = Date.parse("2026-03-20T12:00:00Z");
const minutesAgo = (minutes: number) => new Date(NOW - minutes * 60_000).toISOString();

/**
 * An hour is past the ten minutes in which a row may still count as processing. Without a
 * snapshot, raw therefore gives "error" and embedded "unknown".
 */
const raw = { server_id: 7, graph_indexed: 0, has_embedding: 0, updated_at: minutesAgo(60) } as const;
const embedded = { ...raw, has_embedding: 1 } as const;
const done = { ...embedded, graph_indexed: 1 } as const;

/**
 * Id 7 is known but has no jobs, which reads as an empty job list. If knownIds lacked it, jobs
 * would be ignored and the row would decide.
 */
const list = { at: NOW, jobs: {}, gavPending: [], knownIds: [7], graphErrors: {} };
const withJobs = (...statuses: string[]) => ({
  ...list,
  jobs: { 7: statuses.map((status) => ({ status })) },
});

test.each([
  { of: "no document", row: null, snapshot: list, stage: "local", label: "—" },
  { of: "one only here", row: { ...done, server_id: null }, snapshot: list, stage: "local" },

  {
    of: "running beside failed jobs",
    row: done,
    snapshot: withJobs("failed", "running"),
    stage: "processing",
  },
  {
    of: "a waiting job",
    row: done,
    snapshot: withJobs("failed", "pending"),
    label: "В очереди на обработку",
  },
  { of: "a failed job", row: done, snapshot: withJobs("cancelled", "failed"), stage: "error" },
  { of: "no jobs", row: done, snapshot: list, stage: "ready" },
  { of: "the assistant's study", row: done, snapshot: { ...list, gavPending: [7] }, stage: "gav" },
  { of: "one not begun", row: raw, snapshot: list, stage: "pending" },
  { of: "one half done", row: embedded, snapshot: list, stage: "partial" },
  {
    of: "one half failed",
    row: embedded,
    snapshot: { ...list, graphErrors: { 7: "out of memory" } },
    stage: "error",
    detail: "out of memory",
  },

  {
    of: "one that the list lacks",
    row: done,
    snapshot: { ...withJobs("running"), knownIds: [8] },
    stage: "ready",
  },
  { of: "a fresh row", row: { ...embedded, updated_at: minutesAgo(9) }, stage: "processing" },
  { of: "a row from the future", row: { ...raw, updated_at: minutesAgo(-90) }, stage: "processing" },
  { of: "a row without a time", row: { ...raw, updated_at: "вчера" }, stage: "processing" },
  { of: "an old row with vectors", row: embedded, stage: "unknown", label: "—" },
  { of: "an old row without any", row: raw, stage: "error", label: "Ошибка" },
])("the stage of $of", ({ row, snapshot, of, ...expected }) => {
  // The age of a row is taken from Date.now(), so the clock must stand before the call. A time in
  // the future gives a negative age and "вчера" gives NaN; neither reaches the limit, so both are
  // "processing".
  vi.useFakeTimers({ now: NOW });
  // Compares only the fields that a case names; `of` is taken out above because no result has it.
  expect(documentStageFromList(row, snapshot)).toMatchObject(expected);
});
