import { timeOf } from "../domain/repositories/messageMatches.ts";
import type { ActiveJob } from "../domain/services/chat/ActiveJobStore.ts";
import type { ServiceDialog, ServiceMessage } from "../domain/services/client/dialogs.ts";
import type { DialogRow, MessageRow, OpenedDialog } from "../domain/utils/chat.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { failureText } from "../domain/utils/humanizeError.ts";
import { isRefusal } from "../domain/utils/serviceErrors.ts";
import { isOfflineCooldown, noteOfflineFailure, offlineFailure } from "./offlineCooldown.ts";
import {
  activeJobs,
  chatFlow,
  dialogSync,
  dialogs,
  dialogTitles,
  messages,
  savrionClient,
} from "./services.ts";
import { emitChatEvent } from "./sinks.ts";

/** More than a window shows at once. */
const NEWEST_COUNT = 40;
const MINUTE_MS = 60_000;
const RESUMABLE_MS = 30 * MINUTE_MS;
const PAUSED_RESUMABLE_MS = 24 * 60 * MINUTE_MS;

type DialogRequest = {
  dialogId: number;
  /** Asks the server also while it is left alone because it was not reached a moment ago. */
  userAction?: boolean;
};

/** Opens a dialog: with what its server has, or as it is here when that cannot be reached. */
export async function chatGetMessages({ dialogId, userAction }: DialogRequest): Promise<OpenedDialog> {
  const known = await dialogs.getById(dialogId);
  let isAnswerDue = false;
  let failure: string | undefined;
  if (known?.server_id && !userAction && isOfflineCooldown()) {
    failure = offlineFailure();
  } else if (known?.server_id) {
    try {
      isAnswerDue = await pullDialog(known, known.server_id);
    } catch (error) {
      noteOfflineFailure(error);
      failure = failureText(error);
      console.warn("[main-domain] chat getMessages pull failed:", errorMessage(error));
      try {
        // A colleague may have kept it for himself. The lists and the other windows show it as well.
        if (isRefusal(error) && (await dialogSync.removeWithdrawn(dialogId))) {
          emitChatEvent("dialogs-updated", {});
        }
      } catch (cause) {
        // A full disk lets nothing be deleted either, and what lies there is not for him any more.
        return { dialog: null, messages: [], resumable: false, failure: failureText(cause) };
      }
    }
  }
  return {
    dialog: await dialogs.getById(dialogId),
    messages: (await messages.getByDialog(dialogId)).map(withoutSources),
    resumable: isAnswerDue || chatFlow.isBusyWith(dialogId),
    failure,
  };
}

/** The end of a dialog as it stands here, to be read while the server is asked for the whole. */
export async function chatGetNewestMessages({ dialogId }: { dialogId: number }) {
  const { newest, earlierCount } = await messages.getNewest(dialogId, NEWEST_COUNT);
  return {
    dialog: await dialogs.getById(dialogId),
    messages: newest.map(withoutSources),
    earlierCount,
    isAnswering: chatFlow.isWritingIn(dialogId),
  };
}

const withoutSources = ({ sources, ...message }: MessageRow) => message;

/** Answers whether the dialog ends with a question that the server is still at. */
async function pullDialog(dialog: DialogRow, serverId: number) {
  const job = await activeJobs.getActiveJob(serverId);
  let detail: ServiceDialog | undefined;
  let sent: ServiceMessage[] = [];
  await dialogSync.pullMessages(dialog, async () => {
    detail = await savrionClient.getDialog(serverId);
    sent = detail.messages ?? [];
    return sent;
  });
  if (sent.at(-1)?.role === "assistant") await chatFlow.lookThrough(dialog.id, sent);
  if (dialog.user_id === null) await dialogs.backfillMetadata(dialog.id, { user_id: detail?.user_id });
  if (await dialogTitles.applyServerDialogTitle(dialog, detail)) emitChatEvent("dialogs-updated", {});
  return job !== null && (await isWaiting(sent.at(-1), job));
}

/** The clock of the server may be a little ahead. */
async function isWaiting(last: ServiceMessage | undefined, { paused, askedAt }: ActiveJob) {
  if (last?.role !== "user") return false;
  // The application ended before the job did, and somebody has asked something else since, on another computer.
  if (Date.parse(timeOf(last)) > Date.parse(askedAt ?? "")) return false;
  // What was asked here is dated by this computer, whose clock may be an hour off.
  const question = await messages.getByServerId(last.id);
  const ageMs = Date.now() - Date.parse(question?.created_at ?? timeOf(last));
  return ageMs < (paused ? PAUSED_RESUMABLE_MS : RESUMABLE_MS) && ageMs >= -MINUTE_MS;
}
