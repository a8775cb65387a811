/** Work that can't be sent would be lost with what was asked for. The message says so, and the user decides. */
export class UnsentWorkError extends Error {
  override readonly name = "UnsentWorkError";
}
