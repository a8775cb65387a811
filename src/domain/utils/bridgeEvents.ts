import type { AnswerSource, AnswerStats, MessageRow } from "./chat.ts";
import type { VoiceEngineId } from "./voiceEngines.ts";
import type { VoiceReports } from "./voiceMessages.ts";

// What the main process tells the windows: one table for each channel, with the payload of every kind. Whoever emits,
// forwards or listens takes the types from here.

/** One event of a table: its `kind` tells what its `payload` is. */
export type BridgeEvent<Events> = {
  [Kind in keyof Events]: { kind: Kind; payload: Events[Kind] };
}[keyof Events];

export type EventSink<Events> = (event: BridgeEvent<Events>) => void;

export type Emit<Events> = <Kind extends keyof Events>(kind: Kind, payload: Events[Kind]) => void;

export function emitInto<Events>(sink: EventSink<Events>): Emit<Events> {
  return (kind, payload) => sink({ kind, payload } as BridgeEvent<Events>);
}

type Nothing = Record<never, never>;

/**
 * After a refresh in the background `offline` tells whether the server could not be reached, and `failure`, a sentence
 * for the user, why nothing was brought; with `isLocal` it is to be put right on this computer. Whatever else changes
 * a list tells nothing of it.
 */
type ListChange = { offline?: boolean; failure?: string; isLocal?: true };

/**
 * `dialogId` is the local id, which is unique only within `group`, where the answer was asked for. `groupId` says the
 * same while the command that began the answer still runs.
 */
type AnswerEvent = { dialogId: number; group?: string; groupId?: string };

export type ServerId = number | string;

/** Sent on `chat:event` to every window that shows the group they come from. */
export type ChatEvents = {
  "groups-changed": Nothing;
  /** Of these groups the rows were replaced; the names are those of their databases. */
  "data-restored": { groups: string[] };
  "data-damaged": Nothing;
  /** Somebody else has signed in to the group, and begins without the data of the user before. */
  "user-replaced": { group: string };
  /** Only the window that it happened to hears of it. */
  fullscreen: { on: boolean };

  "docs-updated": ListChange & { changed?: boolean };
  "tags-updated": ListChange;
  "articles-updated": ListChange;
  "conferences-updated": ListChange;
  "dialogs-updated": ListChange & { groupId?: string };

  /** With its local id, unless it could not be stored. One that is asked again stood there as `formerId`. */
  "user-message": AnswerEvent & { id: number | null; formerId: number | null; content: string };
  /** A question has another text now. */
  edited: AnswerEvent & { message: MessageRow };
  "streaming-start": AnswerEvent;
  status: AnswerEvent & { label: string };
  /** Text to append to the answer. */
  token: AnswerEvent & { text: string };
  sources: AnswerEvent & { sources: AnswerSource[] | null };
  plan: AnswerEvent & { chapters: unknown[] };
  /** With `hasFailed` going on was tried in vain: the answer waits until the user tries again. */
  paused: AnswerEvent & { runId: ServerId | null; chapters: unknown[] | null; hasFailed?: true };
  /** Another window may still ask whether to go on. */
  "pause-ended": Partial<AnswerEvent>;
  affordance: AnswerEvent;
  done: AnswerEvent & { message: FinishedAnswer };
  /**
   * A soft error stands beside an answer that goes on, with `passes` only until that comes. Of `question` nothing comes,
   * and it can be asked again.
   */
  error: AnswerEvent & { message: string; soft?: boolean; passes?: true; question?: string };
  /** Without `dialogId` there was nothing to stop. What was written so far has its local id, unless it could not be stored. */
  stopped: Partial<AnswerEvent> & { id?: number | null; partialText: string; userCancelled: true };
  /** The server has messages that are not here yet. */
  "messages-changed": AnswerEvent;
  "orphan-deleted": AnswerEvent & { dialogServerId: ServerId; serverId: ServerId };
  "orphan-fixed": AnswerEvent & { dialogServerId: ServerId };
};

/** An answer that was found on the server, and not streamed, has no `stats`. */
type FinishedAnswer = {
  /** The local one, by which a window knows an answer that it has read already. */
  id?: number | string;
  role: "assistant";
  content: string;
  trace_id: string | null;
  created_at: string;
  stats?: AnswerStats | null;
  sources: AnswerSource[] | null;
};

/** Tells that a list should be read again. */
export type ListEvent = Extract<keyof ChatEvents, `${string}-updated`>;

/** Sent on `voice:event` to the main window. */
export type VoiceEvents = {
  /** With `init` it tells of the engine, else of the request `reqId`. */
  "tts-state": {
    state: VoiceReports["tts:state"]["state"] | "idle";
    reqId?: number;
    engineId?: VoiceEngineId;
    pipeline?: VoiceReports["tts:ready"]["pipeline"];
    firstChunkMs?: number;
    message?: string;
    init?: true;
  };
  "tts-chunk": VoiceReports["tts:chunk"];
  "stt-ready": VoiceReports["stt:ready"];
  /** The dictation has ended without a final text, also because the voice process has. */
  "stt-error": VoiceReports["stt:error"];
  "stt-partial": VoiceReports["stt:partial"];
  "stt-final": VoiceReports["stt:final"];
  /** Everybody there would hear what is being read. */
  "meeting-entered": Nothing;
  /** Another voice was chosen, or a package removed. */
  "voices-changed": Nothing;
  "voice-download": {
    engineId: VoiceEngineId;
    phase: "manifest" | "downloading" | "preparing" | "done" | "cancelled" | "error";
    bytes: number;
    totalBytes: number;
    /** Counts from 1; 0 before the first file. */
    fileIndex: number;
    fileCount: number;
    /** From 0 to 1. */
    progress: number;
    message?: string;
  };
};

/** What the server offers. Further fields pass through to the screens. */
export type UpdateManifest = {
  version: string;
  build_number?: number | string;
  url: string;
  sha256?: string;
  size?: number;
  notes?: string;
  patches?: UpdatePatch[];
};

/** Leads from one build to another. */
export type UpdatePatch = {
  url?: string;
  sha256?: string;
  size?: number;
  fromBuild?: number;
  toBuild?: number;
  platform?: string;
};

export type UpdateCheckResult = {
  status: "no-data" | "up-to-date" | "dismissed" | "available" | "error";
  version: string | null;
  buildNumber: number | string | null;
  error: string | null;
};

/** Sent on `update:event` to the main window. */
export type UpdateEvents = {
  available: { manifest: UpdateManifest; mode: string };
  "check-result": UpdateCheckResult;
  /** `total` is 0 when nobody knows it. */
  "download-progress": { percent: number; received: number; total: number };
  verifying: { size: number };
  downloaded: {
    version: string;
    build: number | null;
    /** Without it the update never installs by itself. */
    sha256: string | null;
    path: string;
    platform: "windows" | "linux";
    isPatch?: true;
    patchSize?: number;
  };
  error: { message: string };
  /** Another build was installed while this one runs. */
  replaced: Record<string, never>;
};
