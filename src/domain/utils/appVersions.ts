// The versions and build numbers of the application itself. Both come from manifests and stored records, too, so these
// functions take whatever stands there.

/** Null for anything that numbers no build: builds are counted from 1. */
export function toBuildNumber(value: unknown) {
  const build = Number(value);
  return Number.isFinite(build) && build > 0 ? build : null;
}

type Build = { version: string | null; build: unknown };

/** Versions alone don't tell: several builds may have one. */
export function isSameBuild(a: Build, b: Build) {
  return a.version === b.version && toBuildNumber(a.build) === toBuildNumber(b.build);
}

/** 4.2.0 (сборка 270); the version alone when nobody knows the build. */
export function formatUpdateVersion(version: string | null | undefined, build?: unknown) {
  const number = toBuildNumber(build);
  return `${version ?? ""}${number ? ` (сборка ${number})` : ""}`;
}

/** -1 for an older `a`, 1 for a newer one. A tail ranks above none: 1.2.0-beta follows 1.2.0. */
export function compareSemver(a: string | null | undefined, b: string | null | undefined) {
  const [left, right] = [splitVersion(a), splitVersion(b)];
  for (let place = 0; place < Math.max(left.length, right.length); place++) {
    const { number = 0, tail = "" } = left[place] ?? {};
    const other = { number: 0, tail: "", ...right[place] };
    if (number !== other.number) return number < other.number ? -1 : 1;
    if (tail !== other.tail) return tail < other.tail ? -1 : 1;
  }
  return 0;
}

function splitVersion(version: string | null | undefined) {
  const parts = String(version ?? "")
    .trim()
    .split(".");
  return parts.map((part) => {
    const [digits = ""] = /^\d*/.exec(part) ?? [];
    return { number: Number(digits), tail: part.slice(digits.length) };
  });
}

/** Builds decide only between equal versions, and only when both are known. */
export function isUpdateAvailable(
  runningVersion: string | null | undefined,
  offeredVersion: string | null | undefined,
  runningBuild: unknown = null,
  offeredBuild: unknown = null,
) {
  if (!runningVersion || !offeredVersion) return false;
  const order = compareSemver(offeredVersion, runningVersion);
  if (order !== 0) return order > 0;
  const [running, offered] = [toBuildNumber(runningBuild), toBuildNumber(offeredBuild)];
  return running !== null && offered !== null && offered > running;
}
