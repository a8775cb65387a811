import { textOf, timeOf } from "../../repositories/messageMatches.ts";
import { type ChatSendRequest, DIALOG_MISSING, type DialogRow, type MessageRow } from "../../utils/chat.ts";
import { isDefaultDialogTitle } from "../../utils/dialogTitle.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { failureText } from "../../utils/humanizeError.ts";
import { NetworkError, statusOf } from "../../utils/serviceErrors.ts";
import { Answer } from "./Answer.ts";
import type { AnswersInFlight, ChatFlowNeeds } from "./AnswersInFlight.ts";
import type { AnswerControl } from "./answerControl.ts";
import type { AnswerStreaming } from "./answerStreaming.ts";
import { countMessages } from "./createChatPoller.ts";
import { type SendAction, sendErrorText, unsavedQuestionText } from "./sendErrorText.ts";

/** How the question is to be answered. */
type Options = Omit<ChatSendRequest, "dialogId" | "text" | "leftGroup">;

const JOB_LIMIT_MS = 15_000;
const TITLE_LENGTH = 60;
/** Some may have come from elsewhere since a question was asked in vain. */
const NEWEST_COUNT = 10;

/** Brings a question to the server, up to where its answer can be read. */
export function questionSending(
  flow: AnswersInFlight,
  { streaming, stopAnswer }: { streaming: AnswerStreaming; stopAnswer: AnswerControl["stopAnswer"] },
  { client, dialogs, messages, activeJobs, orphanWatcher, emit }: ChatFlowNeeds,
) {
  /** The questions that the user got back and nobody has worked at, by group and local id. */
  const givenBack = new Set<string>();

  /** Stops the answers that are on their way, in whichever dialogs. One that is paused elsewhere waits to be opened. */
  async function send({ dialogId, text, leftGroup, ...options }: ChatSendRequest) {
    const question = text.trim();
    if (!question) return;
    const answer = new Answer(dialogId, question, emit);
    const before = flow.find(dialogId);
    for (const other of leftGroup ? [] : flow.all()) {
      if (other === before || !other.pause || other.isResuming) stopAnswer(other);
    }
    flow.add(answer);
    const hasBegun = await flow.inTurn(() => begin(answer));
    if (hasBegun) await flow.onServer(answer, () => ask(answer, options));
    answer.isCommandRunning = false;
  }

  /** False when there is no dialog to ask in. */
  async function begin(answer: Answer) {
    try {
      const { uuid } = await findDialog(answer);
      answer.dialogUuid = uuid ?? "";
      // The server can take long, and the application may end before it answers.
      await storeHere(answer);
      const { questionRowId: id, formerRowId: formerId, question: content } = answer;
      answer.emit("user-message", { id, formerId, content });
      answer.emit("streaming-start", {});
      return true;
    } catch (error) {
      // Not waited for: it has its own turn.
      streaming.fail(answer, failureText(error), { givesBack: true });
      return false;
    }
  }

  async function findDialog({ dialogId }: Answer) {
    let dialog: DialogRow | null;
    try {
      dialog = await dialogs.getById(dialogId);
    } catch (error) {
      throw new Error(`Не удалось загрузить диалог: ${failureText(error)}`, { cause: error });
    }
    if (!dialog) throw new Error(DIALOG_MISSING);
    return dialog;
  }

  /** A question whose answer has been stopped meanwhile is sent as well: it stands in the dialog. */
  async function ask(answer: Answer, options: Options) {
    try {
      await findOnServer(answer, options);
      await post(answer);
      if (answer.isOver) return;
      givenBack.delete(keyOf(answer, answer.questionRowId));
      // Only the poller needs it, and a stop must not wait for it.
      countMessages(client, answer.dialogServerId).then(
        (count) => {
          // Later the answer can be among them.
          if (!answer.jobId) answer.baselineMsgCount = count;
        },
        (error) => console.warn("[ChatFlow] baseline getDialogs failed:", errorMessage(error)),
      );
      answer.jobId = await attempt("принять запрос", () => createJob(answer, options));
      // The stop that has come meanwhile finds the job and cancels it.
      if (answer.isOver) return;
      const { jobId, dialogServerId, askedAt, isAnalysis } = answer;
      activeJobs.setActiveJob(dialogServerId, { jobId, label: "Соединение", askedAt, isAnalysis });
      streaming.read(answer, jobId);
    } catch (error) {
      // A question that stands in the dialog comes back only when nothing can come of it, and not when it was stopped.
      const givesBack = answer.questionId === null || !(answer.isInWork || answer.isOver);
      if (givesBack && !answer.isInWork) givenBack.add(keyOf(answer, answer.questionRowId));
      await streaming.fail(answer, failureText(error), { givesBack });
    }
  }

  /** Creates the dialog where the server doesn't have it, and names one that has no name yet. */
  async function findOnServer(answer: Answer, options: Options) {
    const dialog = await findDialog(answer);
    const isUnnamed = isDefaultDialogTitle(dialog.title);
    const title = isUnnamed ? [...answer.question].slice(0, TITLE_LENGTH).join("") : dialog.title;
    if (dialog.uuid) {
      answer.dialogUuid = dialog.uuid;
      answer.dialogServerId = dialog.server_id ?? 0;
      if (!isUnnamed) return;
      try {
        if (!dialog.title && dialog.server_id) await client.updateDialog(dialog.server_id, { title });
        await rename(answer, title);
      } catch (error) {
        console.warn("[ChatFlow] update title failed:", errorMessage(error));
      }
      return;
    }
    const { searches, graphMode, otherMode } = modesOf(options);
    const created = await attempt("создать диалог", () =>
      client.createDialog({
        mode: searches ? "graph_rag" : otherMode,
        graph_mode: searches ? graphMode : null,
        title,
        access_level: dialog.access_level,
      }),
    );
    answer.dialogUuid = created.uuid;
    answer.dialogServerId = created.id;
    await dialogs.markSynced(dialog.id, created.id, created.uuid);
    if (isUnnamed) await rename(answer, title);
  }

  async function rename({ dialogId, group }: Answer, title: string | null) {
    await dialogs.update(dialogId, { title });
    emit("dialogs-updated", group ? { groupId: group } : {});
  }

  /** An answer comes also when the server could not store the question; somebody else's dialog takes none. */
  async function post(answer: Answer) {
    try {
      const stored = (answer.formerRowId !== null && (await findPosted(answer))) || (await postAnew(answer));
      answer.questionId = stored.id;
      answer.askedAt = timeOf(stored) || null;
      orphanWatcher.waitAgain(answer);
      const { questionRowId } = answer;
      if (questionRowId === null) return;
      await messages.updateIdentity(questionRowId, { uuid: stored.uuid, serverId: stored.id });
    } catch (error) {
      console.warn("[ChatFlow] push user msg to server failed:", errorMessage(error));
      const status = statusOf(error);
      // Nobody could tell whose answer it is that comes into a dialog without its question.
      const isUnheard = status === undefined && answer.questionId === null;
      if (status === 403 || isUnheard || answer.isOver) {
        throw new Error(sendErrorText(error, "отправить сообщение"));
      }
      // Without a session no answer comes either, which is told next.
      if (status === undefined || status === 401) return;
      answer.emit("error", { message: unsavedQuestionText(status), soft: true });
    }
  }

  /** When nobody has answered, the question may stand there all the same. */
  async function postAnew(answer: Answer) {
    const { dialogServerId, question: content } = answer;
    const add = () => client.addDialogMessage(dialogServerId, { role: "user", content });
    try {
      return await add();
    } catch (error) {
      if (statusOf(error) !== undefined) throw error;
      return (await findPosted(answer)) ?? (await add());
    }
  }

  /** The question, if it is the last one on the server already, and nothing behind it can be its answer. */
  async function findPosted(answer: Answer) {
    const { dialogServerId, question, questionRowId, formerRowId } = answer;
    const { messages: stored = [] } = await client.getDialog(dialogServerId);
    const place = stored.findLastIndex(({ role }) => role === "user");
    const last = stored[place];
    if (!last) return null;
    const row = await messages.getByServerId(last.id);
    if ((textOf(last) ?? row?.content) !== question) return null;
    const wasWorkedAt = formerRowId !== null && !givenBack.has(keyOf(answer, formerRowId));
    // What stands behind it belongs to the question before it only when that has no answer yet.
    const mayBeAnswered = wasWorkedAt || stored[place - 1]?.role !== "user";
    if (mayBeAnswered && last !== stored.at(-1)) return null;
    // Somebody may have opened the dialog meanwhile, which has named the row of this question. One that was asked elsewhere
    // came with the server's time; if it was stopped there, what comes behind it is cleared away.
    const isOwn = !row || (row.id === questionRowId && row.created_at !== timeOf(last));
    if (!isOwn) return null;
    answer.passedId = stored.at(-1)?.id ?? 0;
    return last;
  }

  /** When that fails, the next pull brings the question. */
  async function storeHere(answer: Answer) {
    const { dialogId, dialogUuid, question: content } = answer;
    try {
      const { newest } = await messages.getNewest(dialogId, NEWEST_COUNT);
      const lastAnswer = newest.findLastIndex(({ role }) => role === "assistant");
      const lastSent = newest.findLast(({ role, uuid }) => role === "user" && uuid);
      // The answer behind a question can be that to an earlier one, or its own: the server answers also what it has failed
      // to store.
      const isInVain = (row: MessageRow, index: number) => {
        const next = newest[index + 1];
        const isPassedOver = next?.role === "user" || (next && next.created_at < row.created_at);
        // An earlier one keeps its place on the server, and is asked anew.
        const isGivenBack = givenBack.has(keyOf(answer, row.id)) && (!row.uuid || row === lastSent);
        return index > lastAnswer || isGivenBack || (!row.uuid && isPassedOver);
      };
      // Whoever asks the same once more, because nothing has come of it, finds it here.
      const asked = newest.findLast(
        (row, index) => row.role === "user" && row.content === content && isInVain(row, index),
      );
      answer.formerRowId = asked?.id ?? null;
      answer.questionRowId = asked?.uuid
        ? asked.id
        : (await messages.add({ dialogId, dialogUuid, role: "user", content })).id;
      // What never arrived is asked as of now, behind whatever was asked since.
      if (asked && !asked.uuid) await messages.hardDelete(asked.id);
    } catch (error) {
      console.warn("[ChatFlow] save user msg failed:", errorMessage(error));
    }
  }

  async function createJob(answer: Answer, options: Options) {
    const { isManual, searches, graphMode, otherMode } = modesOf(options);
    const { multiStage, tagIds = [], tagMatchMode = "any" } = options;
    const { splitSubtasks = false, maxChapters, analyzeDocIds = [], retrievalGranularity = "off" } = options;
    answer.isAnalysis = searches && analyzeDocIds.length > 0;
    answer.heldText = answer.isAnalysis ? "" : null;
    const job = client.createQueuedQuery({
      query: answer.question,
      mode: searches ? graphMode : otherMode,
      dialogId: answer.dialogServerId,
      ...(isManual && { multiStage, tagIds, tagMatchMode }),
      ...(searches && {
        splitSubtasks,
        maxChapters: splitSubtasks ? maxChapters : 10,
        analyzeDocIds,
        modifyDocIds: [],
        retrievalGranularity,
      }),
    });
    answer.isInWork = true;
    try {
      const { job_id } = await withinLimit(job, ({ job_id }) => client.cancelQueuedQuery(job_id));
      if (!job_id) throw new Error("Сервер не вернул job_id");
      return job_id;
    } catch (error) {
      // The server may have heard of it all the same. A job that comes too late is cancelled.
      answer.isInWork = error instanceof NetworkError;
      throw error;
    }
  }

  return { send };
}

/** Whether an answer is searched for, and how, is left to the server unless the user has chosen. */
function modesOf({ strategy = "auto", useGraphRag = true, graphMode = "hybrid" }: Options) {
  const isManual = strategy !== "auto";
  return { isManual, searches: isManual && useGraphRag, graphMode, otherMode: isManual ? "direct" : "auto" };
}

const keyOf = ({ group }: Answer, rowId: number | null) => `${group} ${rowId}`;

async function attempt<Result>(action: SendAction, run: () => Promise<Result>) {
  try {
    return await run();
  } catch (error) {
    throw new Error(sendErrorText(error, action), { cause: error });
  }
}

/** Nobody waits for a job that comes too late, so `dismiss` takes care of it. */
async function withinLimit<Job>(created: Promise<Job>, dismiss: (job: Job) => Promise<unknown>) {
  const { promise: limit, reject } = Promise.withResolvers<never>();
  const timer = setTimeout(() => {
    reject(new Error("Сервер не отвечает (15с на создание запроса)"));
    created.then(dismiss).catch(() => {});
  }, JOB_LIMIT_MS);
  try {
    return await Promise.race([created, limit]);
  } finally {
    clearTimeout(timer);
  }
}
