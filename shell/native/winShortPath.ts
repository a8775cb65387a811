const BUFFER_UNITS = 1024;

type ForeignFunctions = {
  dlopen(
    library: string,
    functions: Record<string, { arguments: string[]; return: string }>,
  ): { functions: { GetShortPathNameW(path: Buffer, out: Buffer, outUnits: number): number } };
};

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
    const { dlopen } = process.getBuiltinModule("node:ffi") as unknown as ForeignFunctions;
    const { functions } = dlopen("kernel32.dll", {
      GetShortPathNameW: { arguments: ["buffer", "buffer", "uint32"], return: "uint32" },
    });
    const out = Buffer.alloc(BUFFER_UNITS * 2);
    const length = functions.GetShortPathNameW(
      Buffer.from(`${stripWin32Prefix(path)}\0`, "utf16le"),
      out,
      BUFFER_UNITS,
    );
    return length > 0 && length < BUFFER_UNITS ? out.toString("utf16le", 0, length * 2) : null;
  } catch {
    return null;
  }
}
