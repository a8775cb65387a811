/*
 * Runs the update commands through the dispatcher, with the running version and build set by
 * stubbed environment variables. Each start loads the domain on a profile folder, a new one unless
 * the test hands over that of an earlier start, so that one build can find what another has stored
 * there.
 */
import { expect, test, vi } from "vitest";
import { loadDomain } from "../../testing/startDomain.ts";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";

const HOUR_MS = 60 * 60 * 1000;

/**
 * Null takes the build number out of the environment, rather than writing the text "null" there.
 */
async function startBuild(build: number | null, profile = temporaryFolder()) {
  vi.stubEnv("KORVAN_APP_VERSION", "1.4.0");
  vi.stubEnv("KORVAN_APP_BUILD", build === null ? undefined : String(build));
  const { dispatch } = await loadDomain(profile);
  return { dispatch, profile };
}

const offer = (build_number: number) => ({ version: "1.4.0", build_number, url: "/korvan.deb" });

test("a dismissed offer hides its build, a dismissed version all of them", async () => {
  const { dispatch } = await startBuild(57);
  const evaluate = async (build: number) =>
    (await dispatch("updates.evaluate", { manifest: offer(build) })).status;
  expect(await evaluate(57)).toBe("up-to-date");
  // With "+58" the dismissal covers one build, so 59 of the same version 1.4.0 is still offered.
  // The bare version further down hides 59 as well.
  await dispatch("updates.dismiss", { version: "1.4.0+58" });
  expect([await evaluate(58), await evaluate(59)]).toEqual(["dismissed", "available"]);
  await dispatch("updates.dismiss", { version: "1.4.0" });
  expect(await evaluate(59)).toBe("dismissed");
  expect(await dispatch("updates.evaluate")).toEqual({
    status: "no-data",
    mode: "notify",
    platformKey: "linux",
  });
});

test("after any check, also a failed one, the next is due in its time", async () => {
  const { dispatch } = await startBuild(57);
  const due = async () => [
    (await dispatch("updates.isStartupCheckDue")).due,
    (await dispatch("updates.isCheckDue")).due,
  ];
  expect(await due()).toEqual([true, true]);
  await dispatch("updates.recordCheck", { error: "manifest HTTP 500" });
  const checkedAt = Date.now();
  const clock = vi.spyOn(Date, "now");
  // The same moment is asked about from four distances: the startup check falls due between 5.9
  // and 6.1 hours, the other one between 6.1 and 24.1.
  for (const [hours, expected] of [
    [5.9, [false, false]],
    [6.1, [true, false]],
    [24.1, [true, true]],
    // The clock was ahead when it checked.
    [-1, [true, true]],
  ] as const) {
    clock.mockReturnValue(checkedAt + hours * HOUR_MS);
    expect(await due()).toEqual(expected);
  }
});

test("an older build than one that ran before is told of", async () => {
  const { profile, dispatch } = await startBuild(60);
  // Reading the state is what records build 60 in the profile; without it 57 would have nothing
  // higher to be compared with.
  await dispatch("updates.getState");
  // The rows share one profile and run in this order. 61 comes last because it raises the highest
  // build, after which 57 would be measured against 61.
  for (const [build, maxSeenBuild, downgradedFrom] of [
    [57, 60, 60],
    [null, null, null],
    [61, 61, null],
  ] as const) {
    const next = await startBuild(build, profile);
    expect(await next.dispatch("updates.getState")).toMatchObject({ maxSeenBuild, downgradedFrom });
  }
});

test("an unknown mode is refused, and the chosen one stays", async () => {
  const { dispatch } = await startBuild(null);
  await dispatch("updates.setMode", { mode: "auto" });
  await expect(dispatch("updates.setMode", { mode: "never" })).rejects.toThrow(
    "Неизвестный режим обновлений: never",
  );
  expect(await dispatch("updates.getState")).toMatchObject({ mode: "auto", modeIsExplicit: true });
});
