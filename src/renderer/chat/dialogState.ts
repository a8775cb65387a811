import type { BridgeEvent, ChatEvents, ServerId } from "../../domain/utils/bridgeEvents.ts";
import {
  type AnswerStats,
  DIALOG_MISSING,
  type DialogAccess,
  type DialogRow,
  type MessageRow,
  markStopped,
  type OpenedDialog,
} from "../../domain/utils/chat.ts";

/** A stored message, or one that has just come and is not read from the database yet. */
export type ShownMessage = Pick<MessageRow, "role" | "content"> &
  Partial<Pick<MessageRow, "created_at" | "server_id" | "trace_id" | "edited">> & {
    id?: number | string;
    stats?: string | AnswerStats | null;
  };

/** The server waits before it writes the chapters of an answer. */
export type Pause = {
  runId: ServerId | null;
  chapters: unknown[];
  /** It goes on by itself after some seconds, unless that has been tried in vain. */
  goesOn: boolean;
};

export type DialogState = {
  dialog: DialogRow | null;
  /** It was deleted here or elsewhere, or is no longer meant for this user. */
  isGone?: boolean;
  /** Missing until they have been read. */
  messages?: readonly ShownMessage[];
  /** So many come before them that have not been read yet. */
  earlierCount: number;
  isStreaming: boolean;
  status: string | null;
  chapters: unknown[];
  pause: Pause | null;
  /** The last question could be answered at more length. */
  hasOffer: boolean;
  error: string | null;
  /** Stands there only until the answer has come. */
  trouble: string | null;
  /** Why the server's messages are missing, until they come. */
  failure?: string | undefined;
};

/** The last messages of a dialog as they stand here. */
type DialogEnd = Omit<OpenedDialog, "resumable"> & { earlierCount: number };

/** What the screen itself brings about. */
type OwnChanges = {
  /** While the whole of the dialog is on its way. */
  glimpsed: DialogEnd;
  opened: Omit<OpenedDialog, "resumable"> & {
    /** Somebody waits for what the server has. */
    isAwaited?: boolean;
  };
  /** After a change that its own event does not tell whole. */
  described: DialogEnd;
  failed: { message: string };
  gone: Record<never, never>;
  asked: Record<never, never>;
  tried: Record<never, never>;
  "offer-closed": Record<never, never>;
  shared: { accessLevel: DialogAccess; shareHash: string | null };
};

export type DialogChange = BridgeEvent<ChatEvents & OwnChanges>;

export const UNREAD_DIALOG: DialogState = {
  dialog: null,
  earlierCount: 0,
  isStreaming: false,
  status: null,
  chapters: [],
  pause: null,
  hasOffer: false,
  error: null,
  trouble: null,
};

/** A question that has created its dialog stands there from the start, and is being asked. */
export function beginDialog(firstQuestion: string | undefined): DialogState {
  if (!firstQuestion) return UNREAD_DIALOG;
  const messages = [{ role: "user", content: firstQuestion } as const];
  return { ...UNREAD_DIALOG, messages, isStreaming: true };
}

/** The text of an answer while it grows is kept apart, in a `GrowingAnswer`. */
export function changeDialog(state: DialogState, { kind, payload }: DialogChange): DialogState {
  switch (kind) {
    case "glimpsed":
      // Without messages it may only not have been fetched yet.
      return state.messages || payload.messages.length === 0 ? state : { ...state, ...payload };
    case "opened": {
      const { dialog, messages: read, failure, isAwaited } = payload;
      const messages = withUnread(read, state);
      const opened = { ...state, dialog, messages, earlierCount: 0, isGone: false };
      if (isAwaited && failure) return { ...opened, error: null, failure };
      // Whoever has something to read need not know, unless he has been told already or would find it nowhere else.
      const isTold = read.length === 0 || messages.some(isUnstored) || state.failure;
      return { ...opened, failure: isTold ? failure : undefined };
    }
    case "described":
      return { ...state, dialog: payload.dialog, messages: withStored(state, payload) };
    case "failed":
      return { ...state, error: payload.message, messages: state.messages ?? [] };
    case "gone":
      return { ...state, isGone: true, error: DIALOG_MISSING, messages: state.messages ?? [] };
    case "asked":
      return { ...state, hasOffer: false, error: null, failure: undefined };
    case "tried":
      return { ...state, error: null, failure: undefined };
    case "user-message":
      return { ...state, messages: addQuestion(state.messages, payload) };
    case "streaming-start":
      return { ...state, isStreaming: true, chapters: [], error: null, trouble: null, failure: undefined };
    case "status":
      return { ...state, status: payload.label || null };
    case "plan":
      return payload.chapters.length ? { ...state, chapters: payload.chapters } : state;
    case "affordance":
      return { ...state, hasOffer: true };
    case "offer-closed":
      return { ...state, hasOffer: false };
    case "paused": {
      const chapters = payload.chapters ?? state.chapters;
      return { ...state, pause: { runId: payload.runId, chapters, goesOn: !payload.hasFailed } };
    }
    case "pause-ended":
      return { ...state, pause: null, trouble: null };
    case "done":
      return endAnswer(state, payload.message);
    case "stopped": {
      const { id, partialText } = payload;
      if (!partialText.trim()) return endAnswer(state);
      const content = markStopped(partialText);
      const created_at = new Date().toISOString();
      return endAnswer(state, { id: id ?? undefined, role: "assistant", content, created_at });
    }
    case "error": {
      const error = payload.message || "Ошибка";
      if (payload.passes) return { ...state, trouble: error };
      return payload.soft ? { ...state, error } : { ...endAnswer(state), error };
    }
    case "edited":
      return {
        ...state,
        messages: state.messages?.map((old) => (old.id === payload.message.id ? payload.message : old)),
      };
    case "shared": {
      const { accessLevel: access_level, shareHash: share_link_hash } = payload;
      return { ...state, dialog: state.dialog && { ...state.dialog, access_level, share_link_hash } };
    }
    default:
      return state;
  }
}

function endAnswer(state: DialogState, message?: ShownMessage): DialogState {
  const { messages = [] } = state;
  // A list that was read a moment ago may have it already.
  const others = message?.id === undefined ? messages : messages.filter(({ id }) => id !== message.id);
  return {
    ...state,
    messages: message && state.messages ? [...others, message] : state.messages,
    isStreaming: false,
    status: null,
    pause: null,
    trouble: null,
  };
}

/** A question that is asked again stands here already, and so does the one that has created the dialog. */
function addQuestion(
  messages: DialogState["messages"],
  { id, formerId, content }: Pick<ChatEvents["user-message"], "id" | "formerId" | "content">,
): DialogState["messages"] {
  const isSame = (old: ShownMessage) =>
    old.id === undefined
      ? old === messages?.at(-1) && old.role === "user" && old.content === content
      : old.id === id || old.id === formerId;
  const asked = { role: "user", content, ...messages?.find(isSame), id: id ?? undefined } as const;
  return messages && [...messages.filter((old) => !isSame(old)), asked];
}

/** A message of the moment learns its time and what the server calls it. What came from elsewhere is read with the whole. */
function withStored(state: DialogState, stored: DialogEnd) {
  const { messages, earlierCount } = state;
  if (!messages || !hasSameMessages(state, stored)) return messages;
  return [...messages.slice(0, stored.earlierCount - earlierCount), ...stored.messages];
}

/** False once messages have come or gone elsewhere. */
export function hasSameMessages({ messages = [], earlierCount }: DialogState, stored: DialogEnd) {
  return (
    earlierCount + messages.length === stored.earlierCount + stored.messages.length &&
    lastQuestion(messages) === lastQuestion(stored.messages)
  );
}

const lastQuestion = (messages: DialogState["messages"]) =>
  messages?.findLast(({ role }) => role === "user")?.content;

/** Only what has its row in the database is known by a number. */
const isUnstored = ({ id }: ShownMessage) => typeof id !== "number";

/**
 * A list that was read just before lacks the question of the moment, and on a full disk all that could not be stored. That
 * keeps its place until it comes from the server.
 */
function withUnread(read: readonly ShownMessage[], { messages = [], isStreaming }: DialogState) {
  const rows = new Map(read.map((row) => [row.id, row]));
  const knownIds = new Set(messages.map(({ id }) => id));
  const all = [...read];
  let before: ShownMessage | undefined;
  for (const message of messages) {
    const { id, role, content } = message;
    const isAsked = isStreaming && message === messages.at(-1) && role === "user";
    let row = rows.get(id);
    if (!row && (isAsked || isUnstored(message))) {
      const place = before ? all.indexOf(before) + 1 : 0;
      // The server may have an answer in other words.
      row = all.find(
        (other, index) =>
          isUnstored(message) &&
          !knownIds.has(other.id) &&
          other.role === role &&
          (other.content === content || (role === "assistant" && index === place)),
      );
      if (row) knownIds.add(row.id);
      else all.splice(isAsked ? all.length : place, 0, message);
      row ??= message;
    }
    before = row ?? before;
  }
  return all;
}
