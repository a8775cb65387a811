import type { ChatEvents, Emit, ServerId } from "../../utils/bridgeEvents.ts";
import type { AnswerSource } from "../../utils/chat.ts";
import type { ServiceMessage } from "../client/dialogs.ts";
import { currentWindowGroup, keepGroupWork } from "../groups/WindowGroupContext.ts";
import type { AnswerStreamHandle } from "./AnswerStreamHandle.ts";
import { AnswerText } from "./AnswerText.ts";
import type { ChatPoller } from "./createChatPoller.ts";

type Told = "dialogId" | "group" | "groupId";

/** One answer of the assistant, from the question to its end. */
export class Answer {
  /** Where it was asked for. All that concerns it happens there, whichever group the windows show by now. */
  readonly group = currentWindowGroup();
  /** Runs what somebody in another group may have asked for in that of the answer. */
  readonly run = keepGroupWork();
  /** The local id. */
  readonly dialogId: number;
  dialogUuid = "";
  dialogServerId = 0;

  readonly question: string;
  readonly userMsgCreatedAt = new Date().toISOString();
  /** The local id of the question. */
  questionRowId: number | null = null;
  /** Its local id of before, if it is asked again because nothing has come of it. It may stand on the server. */
  formerRowId: number | null = null;
  /** What the server calls the question, and when it got it by its own clock. */
  questionId: number | null = null;
  askedAt: string | null = null;
  /** The last message of the dialog when the question was found there already. Its answer comes behind that. */
  passedId = 0;
  /** How many answers can still come to its question as it was asked before, in the same place. */
  earlierCount = 0;
  /** How many messages the dialog had on the server when the work on the answer began. */
  baselineMsgCount = 0;

  /** Whether the server has been asked for it and has not refused. Nobody may have heard of the job. */
  isInWork = false;
  jobId: ServerId | null = null;
  /** What is here of its text comes from several streams, and may lack something that stood between them. */
  isPieced = false;
  /** The server waits to be told to go on. */
  pause: { runId: ServerId | null } | null = null;
  isResuming = false;
  /** Somebody has resumed it elsewhere, and wants what comes. */
  goesOnElsewhere = false;

  text = new AnswerText();
  planChapters: unknown[] | null = null;
  sourcesSynced: AnswerSource[] | null = null;
  lastStatus: string | null = null;
  /** Why the answer takes so long, for the user. */
  trouble: string | null = null;
  /** Whether whole documents are read for it. */
  isAnalysis = false;
  /** The server begins an analysis with a short preliminary text, which is shown only if more follows at once. */
  heldText: string | null = null;

  stream: AnswerStreamHandle | null = null;
  poller: ChatPoller | null = null;
  silenceTimer: NodeJS.Timeout | undefined;
  /** When its stream has last told something. */
  heardAtMs = performance.now();
  savedAtMs = Number.NEGATIVE_INFINITY;

  isStopped = false;
  /** The local id of what was written before the user stopped it. */
  stoppedId: number | null = null;
  /**
   * By which the server's copy is known: its id when the answer was found there, else what the stream has told. Null when
   * nobody can tell.
   */
  result: Partial<Pick<ServiceMessage, "id" | "content" | "trace_id">> | null = null;

  /** Whoever has waited asks this first: the user may have stopped the answer or asked something else. */
  isOver = false;
  isCommandRunning = true;

  readonly #emit: Emit<ChatEvents>;

  constructor(dialogId: number, question: string, emit: Emit<ChatEvents>) {
    this.dialogId = dialogId;
    this.question = question;
    this.#emit = emit;
  }

  /** Tells the windows of its group. */
  emit<Kind extends keyof ChatEvents>(kind: Kind, payload: Omit<ChatEvents[Kind], Told>) {
    const group = this.group ?? undefined;
    const about = { dialogId: this.dialogId, group, ...(this.isCommandRunning && { groupId: group }) };
    this.run(() => this.#emit(kind, { ...payload, ...about } as unknown as ChatEvents[Kind]));
  }

  showStatus(label: string) {
    this.lastStatus = label;
    this.emit("status", { label });
  }

  showTrouble(message: string) {
    this.trouble = message;
    this.emit("error", { message, soft: true, passes: true });
  }

  /** Nothing more comes from the server. */
  close() {
    this.isOver = true;
    clearTimeout(this.silenceTimer);
    this.poller?.stop();
    this.stream?.abort();
  }
}
