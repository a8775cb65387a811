import type { DialogRow } from "../../domain/utils/chat.ts";

/** Whether a dialog is the user's own; null when nobody can tell. A foreign one can be read, but not written to. */
export function dialogOwnership(dialog: Pick<DialogRow, "user_id"> | null, userId: number | null) {
  if (!dialog || dialog.user_id === null || userId === null) return null;
  return dialog.user_id === userId;
}
