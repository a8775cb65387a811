/** The shells before this one run on Windows 7 and 8. */
const FIRST_MODERN_SHELL = 23;

type System = { platform: string; arch: string; shellVersion: string | undefined };

/** Under this name the server keeps the builds for this system. */
export function updateChannel({ platform, arch, shellVersion = "" }: System) {
  if (platform !== "win32") return "linux";
  const isLegacy = Number.parseInt(shellVersion, 10) < FIRST_MODERN_SHELL;
  if (arch === "ia32") return isLegacy ? "windows-win7-ia32" : "windows-ia32";
  return isLegacy ? "windows-win7-x64" : "windows";
}
