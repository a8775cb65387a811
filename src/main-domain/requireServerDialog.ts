import { dialogs } from "./services.ts";

/** A dialog of the call's group with its id on the server. */
export async function requireServerDialog(dialogId: number) {
  const dialog = await dialogs.getById(dialogId);
  if (!dialog?.server_id) throw new Error("Диалог не найден на сервере");
  return { ...dialog, server_id: dialog.server_id };
}
