import { setTimeout as delay } from "node:timers/promises";
import { timeOf } from "../../repositories/messageMatches.ts";
import { normalizeSources } from "../../utils/answerSources.ts";
import type { ServerId } from "../../utils/bridgeEvents.ts";
import type { AnswerStats } from "../../utils/chat.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { detailText } from "../../utils/humanizeError.ts";
import { pluralRu } from "../../utils/pluralRu.ts";
import { ServerError } from "../../utils/serviceErrors.ts";
import type { ServiceMessage } from "../client/dialogs.ts";
import type { Answer } from "./Answer.ts";
import { type AnswersInFlight, type ChatFlowNeeds, keyOf } from "./AnswersInFlight.ts";
import type { AnswerProgress, AnswerStreamDone, AnswerStreamEvent } from "./answerEvents.ts";
import {
  answersBehind,
  beginsWith,
  countDue,
  findIn,
  findOwn,
  findUnclear,
  isLike,
  openQuestions,
} from "./answersTo.ts";
import { countMessages, createChatPoller, LATE_INTERVAL_MS, LONGEST_WAIT_MS } from "./createChatPoller.ts";
import { isFinal } from "./OrphanWatcher.ts";
import { storeAnswer } from "./storeAnswer.ts";

/** So long may a stream say nothing before the dialog is watched as well. */
const IDLE_MS =
  Number(process.env.KORVAN_TEST_IDLE_MS) > 0 ? Number(process.env.KORVAN_TEST_IDLE_MS) : 150_000;
/** Each time the whole store of secrets is written anew. */
const SAVE_INTERVAL_MS = 500;
/** So long may the server take to store an answer that it has sent. */
const STORING_MS = 5000;

export type AnswerStreaming = ReturnType<typeof answerStreaming>;

/** Reads an answer as the server writes it, up to its end. */
export function answerStreaming(
  flow: AnswersInFlight,
  { client, graphRag, messages, activeJobs, orphanWatcher }: ChatFlowNeeds,
) {
  /** Until when the right answer may follow one that was taken for it, by dialog. */
  const lateUntil = new Map<string, number>();

  /** Reads the answer's job. An earlier stream of a resumed answer is given up. */
  function read(answer: Answer, jobId: ServerId) {
    answer.jobId = jobId;
    answer.stream?.abort();
    const stillThere = () => expectMore(answer);
    expectMore(answer);

    answer.stream = graphRag.streamQueuedJob(jobId, {
      onStatus(label) {
        if (label === "Генерация...") beginPass(answer);
        answer.showStatus(label);
      },
      onToken(text) {
        stillThere();
        if (answer.heldText === null) addText(answer, text);
        else answer.heldText += text;
      },
      onSources(sources) {
        stillThere();
        answer.sourcesSynced = normalizeSources(sources);
        answer.emit("sources", { sources: answer.sourcesSynced });
      },
      onProgress(progress) {
        stillThere();
        const label = progressLabel(progress);
        if (label) answer.showStatus(label);
      },
      onPlan({ chapters }) {
        if (!chapters.length) return;
        stillThere();
        answer.text.beginChapters();
        answer.planChapters = chapters;
        answer.emit("plan", { chapters });
        const { length } = chapters;
        answer.showStatus(`Готовим ${length} ${pluralRu(length, "глава", "главы", "глав")}…`);
      },
      onChapterHeading({ title, index, total }) {
        if (!title) return;
        stillThere();
        answer.emit("token", { text: answer.text.addHeading(title) });
        if (index !== null && total) answer.showStatus(`Глава ${index + 1} из ${total}`);
      },
      onRouter({ queryType }) {
        if (queryType === "rag") stillThere();
      },
      onAffordance: () => answer.emit("affordance", {}),
      onEditPhase({ phase, data }) {
        stillThere();
        answer.showStatus(editPhaseLabel(phase, data));
      },
      onHeartbeat: stillThere,
      onPaused: ({ runId }) => pause(answer, runId),
      onDone(done) {
        clearTimeout(answer.silenceTimer);
        const text = done.answer || (answer.heldText ?? answer.text.serverText);
        if ((done.tagFilterEmpty || done.docPlanEmpty) && !text.trim()) {
          // The next question need not reckon with an answer to this one.
          answer.isInWork = false;
          fail(answer, emptyAnswerText(done));
        } else if (answer.heldText !== null) endPreAnswer(answer);
        else if (answer.isPieced && !done.answer) finishWhole(answer, done);
        else finish(answer, done);
      },
      onError(error) {
        clearTimeout(answer.silenceTimer);
        answer.stream = null;
        if (answer.pause) return console.log("[ChatFlow] SSE closed after paused — awaiting resume/cancel");
        console.warn("[ChatFlow] SSE error:", errorMessage(error));
        if (error instanceof ServerError) answer.showTrouble(troubleText(error));
        answer.showStatus(answer.isAnalysis ? "Анализ документа…" : "Проверяем ответ…");
        watchDialog(answer);
      },
    });
  }

  function expectMore(answer: Answer) {
    clearTimeout(answer.silenceTimer);
    answer.heardAtMs = performance.now();
    if (!answer.pause) answer.silenceTimer = setTimeout(noteSilence, IDLE_MS, answer);
  }

  function addText(answer: Answer, text: string) {
    answer.text.add(text);
    answer.emit("token", { text });
    if (performance.now() - answer.savedAtMs < SAVE_INTERVAL_MS) return;
    answer.savedAtMs = performance.now();
    activeJobs.setActiveJobPartialText(answer.dialogServerId, answer.text.streamingText);
  }

  function beginPass(answer: Answer) {
    const { heldText } = answer;
    if (heldText) {
      answer.heldText = null;
      addText(answer, heldText);
      return;
    }
    const separator = answer.text.beginPass();
    if (separator) answer.emit("token", { text: separator });
  }

  /** The real answer to an analysis is written into the dialog later, without a stream. */
  function endPreAnswer(answer: Answer) {
    answer.heldText = null;
    answer.stream = null;
    activeJobs.clearActiveJob(answer.dialogServerId);
    answer.showStatus("Анализ документа…");
    watchDialog(answer);
  }

  /** The stream stays open: whichever brings the answer first ends it. */
  function noteSilence(answer: Answer) {
    if (answer.poller) return;
    const { eventTypes } = answer.stream?.getDebugInfo() ?? {};
    console.warn(`[ChatFlow] ${IDLE_MS / 1000}s SSE idle — engaging polling fallback`, eventTypes);
    watchDialog(answer);
  }

  /** While the computer slept the answer may have come, and its stream may have died without a word. */
  function lookAfterSleep(answer: Answer) {
    if (!isAwaited(answer)) return;
    answer.poller?.stop();
    answer.poller = null;
    answer.heardAtMs = Number.NEGATIVE_INFINITY;
    answer.run(() => watchDialog(answer));
  }

  /**
   * For whoever has just read the dialog on the server: he would see an answer there, and its beginning once more from a
   * stream that has died.
   */
  async function lookThrough(answer: Answer, stored: ServiceMessage[]) {
    if (!isAwaited(answer)) return;
    const found = findStored(answer, stored);
    if (found) await finishWithFound(answer, found, stored);
    else watchDialog(answer);
  }

  function findStored(answer: Answer, stored: ServiceMessage[]) {
    const findGivenUp = givenUpBefore(answer);
    if (!isTelling(answer)) {
      return findIn(stored, answer, findGivenUp) ?? findUnclear(stored, answer, findGivenUp);
    }
    const found = findIn(stored, answer, findGivenUp, LONGEST_WAIT_MS);
    return found && beginsWith(found.content, answer.text.serverText) ? found : undefined;
  }

  /** For an answer that comes into its dialog without a stream. */
  function watchDialog(answer: Answer) {
    if (answer.poller) return;
    const showNew = newsOf(answer);
    let stored: ServiceMessage[] = [];
    answer.poller = createChatPoller(client);
    answer.poller.start({
      dialogServerId: answer.dialogServerId,
      findAnswer(messages) {
        stored = messages;
        const found = findStored(answer, messages);
        // Nobody can tell yet what has come, but it can be read.
        if (!found) showNew(messages);
        return found;
      },
      baselineCount: answer.baselineMsgCount,
      onStatus(label) {
        if (isTelling(answer)) return;
        const isLast = label === "Генерация ответа";
        answer.showStatus(answer.isAnalysis && !isLast ? "Анализ документа…" : label);
      },
      onNewAssistant: (message) => finishWithFound(answer, message, stored),
      onGiveUp: () =>
        fail(
          answer,
          "Ответ не пришёл за 40 минут ожидания. Если сервер завершит генерацию позже — ответ появится после повторного открытия диалога.",
        ),
    });
  }

  /**
   * The first answer has ended the wait, whoever it is for. As long as the right one may follow, whatever comes is shown,
   * and nothing is cleared away.
   */
  async function showWhatFollows(answer: Answer, stored: ServiceMessage[]) {
    const { dialogId, dialogServerId, questionId, earlierCount } = answer;
    const key = keyOf(answer);
    const isLooking = lateUntil.has(key);
    const findGivenUp = givenUpBefore(answer);
    // What was asked before in the same words has an answer of its own.
    const asked = { ...answer, question: "" };
    const isClear = !earlierCount && findIn(stored, asked, findGivenUp, LONGEST_WAIT_MS);
    if (answer.result || (isClear && !isLooking)) return;
    lateUntil.set(key, performance.now() + LONGEST_WAIT_MS);
    if (isLooking) return;

    const firstId = openQuestions(answer, stored, LONGEST_WAIT_MS)[0]?.id ?? questionId;
    const showNew = newsOf(answer);
    let messages = stored;
    while (
      countDue(messages, firstId, findGivenUp) + earlierCount > 0 &&
      performance.now() < (lateUntil.get(key) ?? 0)
    ) {
      await delay(LATE_INTERVAL_MS, undefined, { ref: false });
      // If the windows read a late answer now, it would end the wait for the next one.
      if (flow.find(dialogId)) continue;
      try {
        if ((await countMessages(client, dialogServerId)) === messages.length) continue;
        ({ messages = [] } = await client.getDialog(dialogServerId));
        showNew(messages);
      } catch (error) {
        // The dialog is gone, or the group.
        if (isFinal(error)) break;
      }
    }
    lateUntil.delete(key);
  }

  /** Whether the right answer to an earlier question of its dialog may still follow. */
  const isFollowed = (answer: Answer) => lateUntil.has(keyOf(answer));

  /** Lets the windows read the dialog whenever it has more answers. */
  function newsOf(answer: Answer) {
    let count = 0;
    return (messages: ServiceMessage[]) => {
      const { length } = answersBehind(answer, messages);
      if (length > count) answer.emit("messages-changed", {});
      count = length;
    };
  }

  const givenUpBefore =
    ({ group }: Answer) =>
    (questionId: number) =>
      orphanWatcher.findGivenUp(group, questionId);

  function pause(answer: Answer, runId: ServerId | null) {
    answer.pause = { runId };
    clearTimeout(answer.silenceTimer);
    answer.poller?.stop();
    answer.poller = null;
    activeJobs.setActiveJobPaused(answer.dialogServerId, answer.text.streamingText, runId);
    answer.emit("paused", { runId, chapters: answer.planChapters });
  }

  /** What was pieced together here can have a hole, which the server's copy has not. It may be stored a little later. */
  async function finishWhole(answer: Answer, done: AnswerStreamDone) {
    answer.result = { trace_id: done.traceId };
    for (const waitMs of [0, STORING_MS]) {
      await delay(waitMs);
      try {
        const { messages: stored = [] } = await client.getDialog(answer.dialogServerId);
        if (answer.isOver) return;
        const found = findIn(stored, answer, givenUpBefore(answer));
        if (found) return finish(answer, { ...done, answer: found.content }, knownBy(answer, found));
      } catch (error) {
        console.warn("[ChatFlow] looking for the whole answer failed:", errorMessage(error));
      }
    }
    if (!answer.isOver) finish(answer, done);
  }

  async function finish(answer: Answer, done: AnswerStreamDone, result?: Answer["result"]) {
    const content = done.answer || answer.text.serverText;
    if (!content.trim()) return fail(answer, emptyAnswerText(done));
    const { traceId } = done;
    answer.result = result === undefined ? { content, trace_id: traceId } : result;
    flow.end(answer);
    const sources = normalizeSources(done.sources) ?? answer.sourcesSynced;
    const stats = statsOf(done);
    await flow.conclude(answer, async () => {
      const id = await storeAnswer(messages, answer, { content, traceId, sources, stats });
      answer.emit("done", {
        message: {
          id: id ?? `local-assistant-${Date.now()}`,
          role: "assistant",
          content: done.answer || answer.text.streamingText,
          trace_id: traceId,
          created_at: new Date().toISOString(),
          stats,
          sources,
        },
      });
    });
  }

  async function finishWithFound(answer: Answer, found: ServiceMessage, stored: ServiceMessage[]) {
    const { id, uuid, content } = found;
    answer.result = knownBy(answer, found);
    flow.end(answer);
    showWhatFollows(answer, stored);
    const createdAt = timeOf(found) || new Date().toISOString();
    const traceId = found.trace_id ?? null;
    const sources = normalizeSources(found.sources);
    await flow.conclude(answer, async () => {
      const facts = { content, uuid, serverId: id, createdAt, traceId, sources };
      const localId = await storeAnswer(messages, answer, facts);
      const message = {
        ...(localId !== null && { id: localId }),
        role: "assistant" as const,
        content,
        trace_id: traceId,
        sources,
        created_at: createdAt,
      };
      answer.emit("done", { message });
      // Another may have come with it.
      if (!answer.result && answersBehind(answer, stored).length > 1) answer.emit("messages-changed", {});
    });
  }

  /** The user gets back a question of which nothing comes, even when he has gone on, unless to the same. */
  async function fail(answer: Answer, message: string, { givesBack = false } = {}) {
    const { question } = answer;
    const soft = answer.isOver;
    if (soft && (!givesBack || flow.find(answer.dialogId)?.question === question)) return;
    if (!soft) {
      flow.end(answer);
      orphanWatcher.giveUp(answer);
    }
    await flow.inTurn(async () =>
      answer.emit("error", { message, ...(soft && { soft }), ...(givesBack && { question }) }),
    );
  }

  return { read, watchDialog, lookAfterSleep, lookThrough, isFollowed, fail };
}

/** Whether it comes from the server, and not before somebody is asked. */
const isAwaited = ({ pause, stream, poller }: Answer) => !pause && Boolean(stream || poller);

/** Such a stream brings its answer to the end by itself. */
const isTelling = ({ stream, heardAtMs }: Answer) =>
  stream !== null && performance.now() - heardAtMs < IDLE_MS;

function progressLabel(progress: AnswerProgress) {
  if (progress.phase === "multi_stage") {
    return `Расширение поиска (${progress.iteration}/${progress.totalIterations})`;
  }
  if (progress.phase === "multi_stage_done") return null;
  return progress.answerType === "short" ? "Авто: краткий ответ" : "Авто: развёрнутый ответ";
}

function editPhaseLabel(phase: string, { round }: AnswerStreamEvent) {
  if (phase === "edit_resolve") return "Проверяем документ…";
  if (phase === "edit_plan")
    return `ИИ планирует правки${typeof round === "number" ? ` (раунд ${round})` : ""}…`;
  if (phase === "edit_execute") return "Применяем правки…";
  return phase === "edit_result" ? "Правки готовы — собираем ответ…" : "Правим документ…";
}

/** What begins as it was read, or has its trace, is the answer for certain; the server may have left others there. */
function knownBy(answer: Answer, found: ServiceMessage) {
  const isCertain = Boolean(findOwn(answer, [found])) || isLike(found.content, answer.text.serverText);
  return isCertain ? { id: found.id } : null;
}

/** The server may finish the answer all the same. */
function troubleText({ message }: Error) {
  return detailText(message) ?? "Сервер сообщил об ошибке, но ответ ещё может прийти.";
}

function emptyAnswerText({ tagFilterEmpty, docPlanEmpty }: AnswerStreamDone) {
  if (tagFilterEmpty) return "По выбранным тегам не нашлось документов. Измените теги или уберите фильтр.";
  if (docPlanEmpty) {
    return "Документ пуст или ещё не обработан — анализ невозможен. Проверьте статус документа в разделе «Документы».";
  }
  return "Ответ не пришёл: сервер завершил генерацию без текста. Попробуйте повторить вопрос или изменить фильтры.";
}

function statsOf({ tokens, durationMs = null }: AnswerStreamDone): AnswerStats | null {
  const { prompt: promptTokens = null, completion: completionTokens = null } = tokens ?? {};
  const isKnown = promptTokens !== null || completionTokens !== null || durationMs !== null;
  return isKnown ? { promptTokens, completionTokens, durationMs } : null;
}
