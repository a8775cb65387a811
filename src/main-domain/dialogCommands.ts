import { DEFAULT_DIALOG_TITLE } from "../domain/utils/dialogTitle.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { isRefusal } from "../domain/utils/serviceErrors.ts";
import type { RefreshRequest } from "./backgroundPull.ts";
import { noteUnsent } from "./backgroundPush.ts";
import { dialogsPullQuiet, isDialogsPullDone } from "./dialogsPullQuiet.ts";
import { endOfflineCooldown } from "./offlineCooldown.ts";
import { orEmpty } from "./orEmpty.ts";
import { dialogSync, dialogs, savrionClient } from "./services.ts";
import { emitChatEvent } from "./sinks.ts";

/** The list of dialogs. */
export const DIALOG_COMMANDS = {
  "chat.getDialogs": orEmpty(chatGetDialogs),
  "chat.dialogsSyncedState": chatDialogsSyncedState,
  "chat.startupPull": orEmpty(chatStartupPull),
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
};

/** Answers from this computer. */
export async function chatGetDialogs({ search, refresh, userAction }: DialogsRequest) {
  const found = await (search ? dialogs.search(search) : dialogs.getAll());
  // An empty list may only mean that nobody has asked the server yet.
  if (refresh || (found.length === 0 && !isDialogsPullDone())) void dialogsPullQuiet({ userAction });
  return found;
}

export async function chatDialogsSyncedState() {
  return isDialogsPullDone();
}

/** Asks the server in the background, without reading any rows. */
export async function chatStartupPull({
  userAction,
  ifOld,
}: Pick<DialogsRequest, "userAction"> & Pick<RefreshRequest, "ifOld">) {
  void dialogsPullQuiet({ userAction, ifOld });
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
  // It is opened next, and should not say that its server can't be reached.
  endOfflineCooldown();
  const id = await dialogs.upsertFromServer(dialog).catch(async (error) => {
    // On a full disk every try would leave one more empty dialog, which the whole group sees.
    await savrionClient.deleteDialog(dialog.id).catch((failure) => {
      console.warn("[main-domain] unstored dialog stays on the server:", errorMessage(failure));
    });
    throw error;
  });
  emitChatEvent("dialogs-updated", {});
  return id;
}

/**
 * Without a connection the server hears of it with the next sync. A dialog that the server refuses to delete is back when
 * this fails.
 */
export async function chatDeleteDialog({ dialogId }: { dialogId: number }) {
  if (!dialogId) throw new Error("Не указан диалог для удаления");
  await dialogs.softDelete(dialogId);
  // No window should go on showing it while the server is asked.
  emitChatEvent("dialogs-updated", {});
  const dialog = await dialogs.getById(dialogId);
  try {
    if (dialog) await dialogSync.deleteOnServer(dialog);
  } catch (error) {
    if (isRefusal(error)) throw error;
    noteUnsent(error);
    console.warn("[main-domain] server dialog delete failed, leaving pending_delete:", errorMessage(error));
  } finally {
    emitChatEvent("dialogs-updated", {});
  }
  return { deleted: true as const };
}
