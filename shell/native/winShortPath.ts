import { callWindows, wideText } from "../desktop/callWindows.ts";

const BUFFER_UNITS = 1024;

/** Takes off the prefix of an extended-length path, which many functions of the system refuse. */
export function stripWin32Prefix(path: string) {
  if (path.startsWith("\\\\?\\UNC\\")) return `\\\\${path.slice(8)}`;
  return path.startsWith("\\\\?\\") ? path.slice(4) : path;
}

/**
 * The 8.3 form of a Windows path; null when there is none. On a disk without such names it is the long path
 * itself, so the caller looks whether it is plain ASCII.
 */
export function winShortPath(path: string) {
  try {
    const out = Buffer.alloc(BUFFER_UNITS * 2);
    const asked = wideText(stripWin32Prefix(path));
    const length = callWindows("kernel32.dll", "GetShortPathNameW", asked, out, BUFFER_UNITS);
    return length > 0 && length < BUFFER_UNITS ? out.toString("utf16le", 0, length * 2) : null;
  } catch {
    return null;
  }
}
