/*
 * Pins down the exact stored text of a job, how old and broken entries are read, and what becomes
 * of calls that overlap. Each test opens stores of its own and calls them inside withWindowGroup,
 * because an entry bears the group that wrote it and is hidden from others.
 */
import { expect, test, vi } from "vitest";
import { createTestStores } from "../../../../testing/createTestStores.ts";
import { withWindowGroup } from "../groups/WindowGroupContext.ts";
import { ActiveJobStore } from "./ActiveJobStore.ts";

const KEY = "qel_active_job_5";
const JOB = { jobId: "j1", label: "Соединение", askedAt: "2027-01-04T10:00:00.000Z" };

async function openStore() {
  const { secureStore } = await createTestStores();
  return { secureStore, jobs: new ActiveJobStore(secureStore) };
}

test("keeps what the stored files of all versions have, in their order", async () => {
  const { secureStore, jobs } = await openStore();
  // Without fake timers this fixes only the date, so pausedAt is known while the awaited work goes
  // on.
  vi.setSystemTime("2027-01-04T10:05:00.000Z");
  await withWindowGroup("sales", async () => {
    await jobs.setActiveJob(5, JOB);
    await jobs.setActiveJobPaused(5, "До марта", "r1");
  });
  // Compared as text, because the order of the keys counts too. The pause has kept label and
  // askedAt from the first call.
  expect(await secureStore.getItemAsync(KEY)).toBe(
    '{"jobId":"j1","label":"Соединение","partialText":"До марта","paused":true,"pausedAt":"2027-01-04T10:05:00.000Z",' +
      '"runId":"r1","askedAt":"2027-01-04T10:00:00.000Z","group":"sales","isAnalysis":false}',
  );
  vi.useRealTimers();
});

// A broken text becomes the id as a whole, and the text "true" does not count as paused. An empty
// id or another group's entry gives null.
test.each([
  { stored: "j1", job: { job_id: "j1", label: null, partialText: null, paused: false } },
  { stored: "{j1", job: { job_id: "{j1" } },
  { stored: '{"jobId":7,"label":3,"paused":"true"}', job: { job_id: 7, label: null, paused: false } },
  { stored: '{"jobId":""}', job: null },
  { stored: '{"jobId":"j1","group":"logistika"}', job: null },
])("$stored reads as $job", async ({ stored, job }) => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const { secureStore, jobs } = await openStore();
  await secureStore.setItemAsync(KEY, stored);
  const found = await withWindowGroup("sales", () => jobs.getActiveJob(5));
  if (job) expect(found).toMatchObject(job);
  else expect(found).toBeNull();
});

test("a text that comes late brings no ended job back, and no other group ends it", async () => {
  const { jobs } = await openStore();
  const inSales = <Result>(task: () => Result) => withWindowGroup("sales", task);
  // None of these calls is awaited: the store's queue runs them in the order in which they were
  // made.
  inSales(() => jobs.setActiveJob(5, JOB));
  inSales(() => jobs.setActiveJobPartialText(5, "До марта"));
  withWindowGroup("logistika", () => jobs.clearActiveJob(5));
  // The new job can take over the text only if the entry survived the clearing by the other group.
  inSales(() => jobs.setActiveJob(5, { ...JOB, jobId: "j2", keepPartial: true }));
  expect(await inSales(() => jobs.getActiveJob(5))).toMatchObject({ job_id: "j2", partialText: "До марта" });

  inSales(() => jobs.clearActiveJob(5));
  // By its turn the entry is gone, so there is nothing to change and nothing is written.
  inSales(() => jobs.setActiveJobPartialText(5, "До марта 2027"));
  expect(await inSales(() => jobs.getActiveJob(5))).toBeNull();
});
