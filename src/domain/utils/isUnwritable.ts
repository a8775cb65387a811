import { errorMessage } from "./errorMessage.ts";

/** Whether the disk has failed or takes nothing more, or the databases belong to another account of this computer. */
export function isUnwritable(error: unknown) {
  return /^disk I\/O error|^attempt to write a readonly database|^unable to open database file/.test(
    errorMessage(error),
  );
}
