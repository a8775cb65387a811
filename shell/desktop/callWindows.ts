type Argument = Buffer | number | bigint | null;
type ForeignFunctions = {
  dlopen(
    library: string,
    signatures: Record<string, { arguments: string[]; return: string }>,
  ): { functions: Record<string, (...args: Argument[]) => number> };
};

/**
 * Calls a function of a Windows library and answers its number. Numbers go as 32 bits, handles as `bigint`, and the
 * function writes into the buffers. Throws where there is no such function.
 */
export function callWindows(library: string, name: string, ...args: Argument[]) {
  const { dlopen } = process.getBuiltinModule("node:ffi") as unknown as ForeignFunctions;
  const { functions } = dlopen(library, { [name]: { arguments: args.map(typeOf), return: "uint32" } });
  const call = functions[name];
  if (!call) throw new Error(`${library} has no ${name}`);
  return call(...args);
}

/** A text as these functions take it. */
export const wideText = (text: string) => Buffer.from(`${text}\0`, "utf16le");

function typeOf(argument: Argument) {
  if (Buffer.isBuffer(argument)) return "buffer";
  return typeof argument === "number" ? "uint32" : "pointer";
}
