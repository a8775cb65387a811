import type { ServerId } from "../../utils/bridgeEvents.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { failureText } from "../../utils/humanizeError.ts";
import { statusOf } from "../../utils/serviceErrors.ts";
import { Answer } from "./Answer.ts";
import type { AnswersInFlight, ChatFlowNeeds } from "./AnswersInFlight.ts";
import { AnswerText } from "./AnswerText.ts";
import type { AnswerStreaming } from "./answerStreaming.ts";
import { storeAnswer } from "./storeAnswer.ts";

/** Without a dialog of the calling group it is about all answers that are on their way. */
type Choice = { dialogId?: number };

export type AnswerControl = ReturnType<typeof answerControl>;

/** Stops an answer, lets a paused one go on, and finds one again that its dialog was left without. */
export function answerControl(
  flow: AnswersInFlight,
  streaming: AnswerStreaming,
  { client, dialogs, messages, activeJobs, orphanWatcher, emit }: ChatFlowNeeds,
) {
  async function stop({ dialogId }: Choice = {}) {
    const answers = chosen(dialogId);
    // The screen that has asked may not have heard yet that its answer is over.
    if (!answers.length) emit("stopped", { dialogId, partialText: "", userCancelled: true });
    await Promise.all(answers.map(stopAnswer));
  }

  function chosen(dialogId: number | undefined) {
    if (dialogId === undefined) return flow.all();
    const answer = flow.find(dialogId);
    return answer ? [answer] : [];
  }

  /** What is written so far stays. The server hears of it as soon as it can, and nobody waits for that. */
  async function stopAnswer(answer: Answer) {
    const partialText = answer.text.serverText;
    answer.isStopped = true;
    flow.end(answer);
    flow.onServer(answer, async () => {
      if (!(await cancelOnServer(answer))) return;
      // What comes there may be the right answer to an earlier question.
      if (streaming.isFollowed(answer)) orphanWatcher.giveUp(answer);
      else flow.watchOver(answer);
    });
    await flow.conclude(answer, async () => {
      if (partialText.trim()) {
        answer.stoppedId = await storeAnswer(messages, answer, { content: partialText, isStopped: true });
      }
      answer.emit("stopped", { id: answer.stoppedId, partialText, userCancelled: true });
    });
  }

  /** False when the server may have an answer that somebody wants: the run is over, or goes on elsewhere. */
  async function cancelOnServer({ pause, jobId, goesOnElsewhere }: Answer) {
    if (goesOnElsewhere) return false;
    try {
      if (pause?.runId) await client.cancelQueuedRun(pause.runId);
      else if (jobId) await client.cancelQueuedQuery(jobId);
      return true;
    } catch (error) {
      // What is still being written gets cleared away later, though the server did not hear of the stop.
      return !pause && !isOutOfReach(error);
    }
  }

  async function cancelPaused({ dialogId }: Choice = {}) {
    const paused = chosen(dialogId).filter(({ pause }) => pause);
    await Promise.all(paused.map(stopAnswer));
  }

  async function resumePaused({ dialogId }: Choice = {}) {
    await Promise.all(chosen(dialogId).map(resume));
  }

  /** When it fails the answer stays paused, and the user can try again. */
  async function resume(answer: Answer) {
    const runId = answer.pause?.runId;
    if (!runId || answer.isResuming) return;
    answer.isResuming = true;
    answer.isCommandRunning = true;
    await flow.onServer(answer, async () => {
      if (answer.isOver) return;
      try {
        const jobId = await resumeOnServer(runId);
        answer.jobId = jobId;
        answer.goesOnElsewhere = jobId === null;
        answer.isPieced = true;
        answer.pause = null;
        answer.trouble = null;
        // The stop that has come meanwhile finds the job and cancels it.
        if (answer.isOver) return;
        answer.emit("pause-ended", {});
        if (!jobId) {
          // The stream of before the pause brings nothing more, and must not be waited for.
          answer.stream?.abort();
          answer.stream = null;
          return streaming.watchDialog(answer);
        }
        const { dialogServerId, askedAt } = answer;
        activeJobs.setActiveJob(dialogServerId, {
          jobId,
          label: "Возобновление",
          askedAt,
          keepPartial: true,
        });
        answer.showStatus("Возобновление");
        streaming.read(answer, jobId);
      } catch (error) {
        if (answer.isOver) return;
        answer.showTrouble(`Не удалось возобновить: ${failureText(error)}`);
        answer.emit("paused", { runId, chapters: answer.planChapters, hasFailed: true });
      }
    });
    answer.isResuming = false;
    answer.isCommandRunning = false;
  }

  /** Answers the new job; null when the run is over or goes on elsewhere, and its answer comes into the dialog. */
  async function resumeOnServer(runId: ServerId) {
    try {
      const { job_id } = await client.resumeQueuedRun(runId);
      if (!job_id) throw new Error("Сервер не вернул job_id");
      return job_id;
    } catch (error) {
      if (isOutOfReach(error)) return null;
      throw error;
    }
  }

  /** Shows the answer of a dialog that is opened again, also after a restart. False when there is none. */
  async function resumeActiveJob({ dialogId, dialogServerId }: { dialogId: number; dialogServerId: number }) {
    return flow.inTurn(async () => {
      const running = flow.find(dialogId);
      if (running) {
        // Somebody has gone on with it elsewhere, and there is nothing to ask about.
        if (running.pause && (await hasAnswer(dialogId))) resume(running);
        replay(running);
        return true;
      }
      const answer = await findAgain(dialogId, dialogServerId).catch((error) => {
        console.warn("[ChatFlow] looking for a running answer failed:", errorMessage(error));
      });
      // Somebody may have asked something else there meanwhile.
      if (!answer || flow.find(dialogId)) return false;
      flow.add(answer);
      replay(answer);
      if (!answer.pause && answer.jobId) streaming.read(answer, answer.jobId);
      answer.isCommandRunning = false;
      return true;
    });
  }

  async function hasAnswer(dialogId: number) {
    const { newest } = await messages.getNewest(dialogId, 1);
    return newest[0]?.role === "assistant";
  }

  async function findAgain(dialogId: number, dialogServerId: number) {
    const job = await activeJobs.getActiveJob(dialogServerId);
    const dialog = await dialogs.getById(dialogId);
    if (!job || !dialog?.uuid) return null;
    const question = (await messages.getByDialog(dialogId)).findLast(({ role }) => role === "user");
    const answer = new Answer(dialogId, question?.content ?? "", emit);
    answer.dialogUuid = dialog.uuid;
    answer.dialogServerId = dialogServerId;
    answer.questionRowId = question?.id ?? null;
    answer.questionId = question?.server_id ?? null;
    answer.askedAt = job.askedAt;
    answer.jobId = job.job_id;
    answer.isInWork = true;
    answer.isPieced = true;
    answer.isAnalysis = job.isAnalysis;
    // What is held back is not kept, so whatever was kept is the answer itself.
    answer.heldText = job.isAnalysis && !job.partialText ? "" : null;
    // Without the id of its run it goes on only if the server says so on the stream.
    answer.pause = job.paused && job.runId ? { runId: job.runId } : null;
    answer.text = new AnswerText(job.partialText ?? "");
    answer.lastStatus = "Проверяем ответ…";
    return answer;
  }

  /** For a screen that has seen nothing of the answer yet. */
  function replay(answer: Answer) {
    const { lastStatus, trouble, text, sourcesSynced: sources, planChapters: chapters } = answer;
    const pause = answer.isResuming ? null : answer.pause;
    answer.emit("streaming-start", {});
    answer.showStatus(lastStatus ?? "Генерируем ответ…");
    if (trouble) answer.showTrouble(trouble);
    if (text.streamingText) answer.emit("token", { text: text.streamingText });
    if (sources?.length) answer.emit("sources", { sources });
    if (chapters?.length) answer.emit("plan", { chapters });
    if (pause) answer.emit("paused", { runId: pause.runId, chapters });
  }

  return { stop, stopAnswer, cancelPaused, resumePaused, resumeActiveJob };
}

/** Whether the server refuses because a run is over, or goes on for somebody else. */
const isOutOfReach = (error: unknown) => [404, 409].includes(statusOf(error) ?? 0);
