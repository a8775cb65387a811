import type { DialogRow } from "../domain/utils/chat.ts";
import { DEFAULT_DIALOG_TITLE } from "../domain/utils/dialogTitle.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { type ListPart, type PartOfList, readPart } from "../domain/utils/listPart.ts";
import { isRefusal } from "../domain/utils/serviceErrors.ts";
import { dialogsPullQuiet, isDialogsPullDone } from "./dialogsPullQuiet.ts";
import { orEmpty } from "./orEmpty.ts";
import { dialogSync, dialogs, savrionClient } from "./services.ts";

/** The list of dialogs. */
export const DIALOG_COMMANDS = {
  "chat.getDialogs": orEmpty(chatGetDialogs),
  "chat.dialogsSyncedState": chatDialogsSyncedState,
  "chat.startupPull": chatStartupPull,
  "chat.createDialog": chatCreateDialog,
  "chat.deleteDialog": chatDeleteDialog,
};

type DialogsRequest = {
  /** In the titles. */
  search?: string;
  /** Asks the server in the background; a "dialogs-updated" follows. */
  refresh?: boolean;
  /** Also while the server is left alone because it was not reached a moment ago. */
  userAction?: boolean;
  part?: ListPart;
};

/** Answers from this computer. */
export async function chatGetDialogs({
  search,
  refresh,
  userAction = false,
  part,
}: DialogsRequest): Promise<DialogRow[] | PartOfList<DialogRow>> {
  const found = await (search ? dialogs.search(search) : dialogs.getAll());
  // An empty list may only mean that nobody has asked the server yet.
  if (refresh || (found.length === 0 && !isDialogsPullDone())) void dialogsPullQuiet({ userAction });
  if (!part) return found;
  const byId = new Map(found.map((dialog) => [dialog.id, dialog]));
  return readPart(part, [...byId.keys()], async (ids) => ids.flatMap((id) => byId.get(id) ?? []));
}

export async function chatDialogsSyncedState() {
  return isDialogsPullDone();
}

export async function chatStartupPull() {
  void dialogsPullQuiet();
  return { ok: true as const };
}

/** Answers the local id. The server finds a better title after the first answer. */
export async function chatCreateDialog() {
  const dialog = await savrionClient.createDialog({
    mode: "graph_rag",
    graph_mode: "hybrid",
    title: DEFAULT_DIALOG_TITLE,
    access_level: "group_members",
  });
  return dialogs.upsertFromServer(dialog);
}

/** Without a connection the server hears of it with the next sync. What it refuses stays here as well. */
export async function chatDeleteDialog({ dialogId }: { dialogId: number }) {
  if (!dialogId) throw new Error("Не указан диалог для удаления");
  await dialogs.softDelete(dialogId);
  const dialog = await dialogs.getById(dialogId);
  try {
    if (dialog) await dialogSync.deleteOnServer(dialog);
  } catch (error) {
    if (isRefusal(error)) throw error;
    console.warn("[main-domain] server dialog delete failed, leaving pending_delete:", errorMessage(error));
  }
  return { deleted: true as const };
}
