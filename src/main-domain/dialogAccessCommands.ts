import { requireArgument } from "../domain/services/client/requireArgument.ts";
import { asTyped } from "../domain/utils/asTyped.ts";
import type { DialogAccess } from "../domain/utils/chat.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { noteUnsent } from "./backgroundPush.ts";
import { callConnection, callWebAddress } from "./callGroup.ts";
import { orEmpty } from "./orEmpty.ts";
import { requireServerDialog } from "./requireServerDialog.ts";
import { dialogs, savrionClient } from "./services.ts";
import { emitChatEvent } from "./sinks.ts";

/** Whose a dialog is, and who else may read it. */
export const DIALOG_ACCESS_COMMANDS = {
  "chat.currentUserId": chatCurrentUserId,
  "chat.updateAccessLevel": chatUpdateAccessLevel,
  "chat.generateShareLink": chatGenerateShareLink,
  "chat.buildShareUrl": orEmpty(chatBuildShareUrl),
  "chat.dialogViewers": chatDialogViewers,
  "chat.addDialogViewer": chatAddDialogViewer,
  "chat.removeDialogViewer": chatRemoveDialogViewer,
  "chat.searchUsers": orEmpty(chatSearchUsers),
};

type Dialog = { dialogId: number };
type Viewer = Dialog & { userId: number };

const SIGN_IN_INTERVAL_MS = 60_000;

/** By group: the last sign-ins that were only to tell who the user is. */
const signIns = new Map<string, { until: number; done: Promise<unknown> }>();

/** The user's id on the server; null when nobody can tell without his password. */
export async function chatCurrentUserId() {
  const connection = await callConnection();
  if (connection?.user_id_on_server) return Number(connection.user_id_on_server);
  if (!connection?.password) return null;
  await signInOnce(connection.short_name);
  const { user_id_on_server: userId } = (await callConnection()) ?? {};
  return userId ? Number(userId) : null;
}

function signInOnce(group: string) {
  const last = signIns.get(group);
  if (last && performance.now() < last.until) return last.done;
  const done = savrionClient.loginForGroup(group).catch((error) => {
    console.warn("[chatCurrentUserId] backfill failed:", errorMessage(error));
  });
  signIns.set(group, { until: performance.now() + SIGN_IN_INTERVAL_MS, done });
  return done;
}

export async function chatUpdateAccessLevel({
  dialogId,
  accessLevel,
}: Dialog & { accessLevel: DialogAccess }) {
  const { server_id } = await requireServerDialog(dialogId);
  try {
    await savrionClient.updateDialog(server_id, { access_level: accessLevel });
  } catch (error) {
    // Perhaps only the answer was lost, and others may read the dialog by now. Else the next sync tells how it stands.
    noteUnsent(error);
    const { access_level } = await savrionClient.getDialog(server_id);
    if (access_level !== accessLevel) throw error;
  }
  await dialogs.update(dialogId, { access_level: accessLevel });
  // The list and the dialog itself both show it, and each can change it.
  emitChatEvent("dialogs-updated", {});
  return { accessLevel };
}

export async function chatGenerateShareLink({ dialogId }: Dialog) {
  const { server_id } = await requireServerDialog(dialogId);
  const { share_link_hash: shareHash = null } = (await savrionClient.generateShareLink(server_id)) ?? {};
  await dialogs.backfillMetadata(dialogId, { share_link_hash: shareHash });
  return { shareHash };
}

export async function chatBuildShareUrl({ hash }: { hash?: string | null }) {
  if (!hash) return null;
  return `${await callWebAddress()}/ai/shared/${encodeURIComponent(hash)}`;
}

/** Without names, which the search for users tells. */
export async function chatDialogViewers({ dialogId }: Dialog) {
  const { server_id } = await requireServerDialog(dialogId);
  const viewers = await savrionClient.getDialogViewers(server_id);
  return Array.isArray(viewers) ? viewers : [];
}

// The answer to a first try can be lost on its way, and the server refuses the second: there is nothing left to change.

export async function chatAddDialogViewer({ dialogId, userId }: Viewer) {
  requireArgument(userId, "userId");
  const { server_id } = await requireServerDialog(dialogId);
  try {
    return await savrionClient.addDialogViewer(server_id, userId);
  } catch (error) {
    const viewer = await findViewer({ dialogId, userId });
    if (!viewer) throw error;
    return viewer;
  }
}

export async function chatRemoveDialogViewer({ dialogId, userId }: Viewer) {
  requireArgument(userId, "userId");
  const { server_id } = await requireServerDialog(dialogId);
  try {
    return await savrionClient.removeDialogViewer(server_id, userId);
  } catch (error) {
    if (await findViewer({ dialogId, userId })) throw error;
    return { removed: true };
  }
}

async function findViewer({ dialogId, userId }: Viewer) {
  return (await chatDialogViewers({ dialogId })).find((viewer) => viewer.user_id === userId);
}

export async function chatSearchUsers({ q = "", limit = 20 }: { q?: string; limit?: number }) {
  return savrionClient.searchUsers(asTyped(q), { limit });
}
