/** 4.2.0 (сборка 270); builds are numbered from 1, so 0 means that nobody knows the number. */
export function formatUpdateVersion(version: string | null | undefined, build?: number | null) {
  return `${version ?? ""}${build && build > 0 ? ` (сборка ${build})` : ""}`;
}
