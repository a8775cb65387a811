// What the assistant's domain layer and its screens tell each other.

/** Stands at the end of an answer that the user has stopped, below an empty line. */
export const CANCEL_MARKER = "[отменено пользователем]";

/** An answer that the user has stopped, as it is stored and shown. */
export const markStopped = (text: string) => `${text}\n\n${CANCEL_MARKER}`;

/** For a dialog that was deleted, maybe elsewhere. */
export const DIALOG_MISSING = "Диалог не найден. Вернитесь и откройте заново.";

export const DIALOG_ACCESS_LEVELS = ["group_members", "link", "public", "invitation_only"] as const;

/** Who may read a dialog. */
export type DialogAccess = (typeof DIALOG_ACCESS_LEVELS)[number];

/** The server's own record of where an answer comes from, kept whole. */
export type AnswerSource = Record<string, unknown>;

export type AnswerStats = {
  promptTokens: number | null;
  completionTokens: number | null;
  durationMs: number | null;
};

export type GraphMode = "agent_pattern" | "agent_llm" | "agent_mangle" | "vector" | "hybrid" | "cypher";

export type TagMatchMode = "any" | "all";

/** A document that a question can be about, by its server id. */
export type AnalyzedDocument = { id: number; title: string; format: string | null };

/** A question with how to answer it. Everything from `useGraphRag` on counts only when it is not "auto". */
export type ChatSendRequest = {
  dialogId: number;
  text: string;
  /**
   * The group in which it was asked, when its window has gone on to something else since. Then it stops no answer, as those
   * were asked for later.
   */
  leftGroup?: string;
  strategy?: "auto" | "manual";
  useGraphRag?: boolean;
  graphMode?: GraphMode;
  multiStage?: number;
  /** Server ids. */
  tagIds?: number[];
  tagMatchMode?: TagMatchMode;
  splitSubtasks?: boolean;
  maxChapters?: number;
  /** Server ids. */
  analyzeDocIds?: number[];
  retrievalGranularity?: string;
};

export type DialogRow = {
  id: number;
  /** Null, as the server's id, until the dialog has reached the server. */
  uuid: string | null;
  server_id: number | null;
  /** The owner's server id. */
  user_id: number | null;
  title: string | null;
  mode: string;
  graph_mode: string | null;
  access_level: DialogAccess;
  share_link_hash: string | null;
  created_at: string;
  updated_at: string;
  deleted_at: string | null;
  sync_state: "synced" | "pending_push" | "pending_delete" | "conflict";
  /** In lists only: when its newest message was written. */
  _last_msg_at?: string | null;
};

export type MessageRow = {
  /** Messages stand in this order, whatever their clocks say. */
  id: number;
  uuid: string | null;
  server_id: number | null;
  dialog_id: number;
  dialog_uuid: string;
  role: "user" | "assistant" | "system";
  content: string;
  created_at: string;
  sync_state: string;
  trace_id: string | null;
  /** `AnswerSource[]` as JSON. */
  sources: string | null;
  /** `AnswerStats` as JSON. */
  stats: string | null;
  /** 1 once the user has edited the message. */
  edited: 1 | null;
};

/** The last answer of a dialog, with its sources read. */
export type AnswerWithSources = Omit<MessageRow, "sources"> & { sources: AnswerSource[] | null };

export type OpenedDialog = {
  dialog: DialogRow | null;
  /** Their sources are many times their size, and only those of the last answer are ever looked at. */
  messages: Omit<MessageRow, "sources">[];
  /** Whether an answer is still on its way, so that the screen asks for it again. */
  resumable: boolean;
  /** Why the server's messages did not come, as a sentence for the user. */
  failure?: string | undefined;
};
