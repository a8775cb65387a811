import { errorMessage } from "./errorMessage.ts";

/** Then nothing that follows will fit either, unlike after other failures of a single file. */
export function isDiskFull(error: unknown) {
  // The number is that of a used-up quota on Linux, for which Node has no name.
  return /^ENOSPC|^Unknown system error -122|^database or disk is full/.test(errorMessage(error));
}
