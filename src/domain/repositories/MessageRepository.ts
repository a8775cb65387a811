import { insertRow } from "../db/insertRow.ts";
import type { OpenDb } from "../db/OpenDb.ts";
import { isRefusedByTable } from "../db/refusedValues.ts";
import { updateRow } from "../db/updateRow.ts";
import { extractTraceId, normalizeSources } from "../utils/answerSources.ts";
import type { AnswerSource, AnswerStats, AnswerWithSources, MessageRow } from "../utils/chat.ts";
import {
  type ComparedMessage,
  findLost,
  matchMessages,
  type ServerMessage,
  serverIdOf,
  timeOf,
} from "./messageMatches.ts";

export type NewMessage = {
  dialogId: number;
  dialogUuid: string;
  role: MessageRow["role"];
  content: string;
  uuid?: string | null;
  serverId?: number | null;
  /** Without it the message is of this moment. */
  createdAt?: string | null;
  traceId?: string | null;
  sources?: AnswerSource[] | null;
  stats?: AnswerStats | null;
};

type ServerIdentity = { uuid?: string | null; serverId?: number | null };

/** Of answers that have their name from the server nobody compares texts, and those are long to read. */
const COMPARED_COLUMNS = `id, uuid, server_id, role,
  iif(uuid IS NULL OR role = 'user', content, '') AS content,
  iif(uuid IS NULL, created_at, '') AS created_at`;

const STALE_LOCAL_MS = 10 * 60 * 1000;

/** The questions and answers in the dialogs of the current group. */
export class MessageRepository {
  readonly #openDb: OpenDb;

  constructor(openDb: OpenDb) {
    this.#openDb = openDb;
  }

  async getByDialog(dialogId: number) {
    const db = await this.#openDb();
    return inOrder(
      await db.getAllAsync<MessageRow>("SELECT * FROM messages WHERE dialog_id = ? ORDER BY id", [dialogId]),
    );
  }

  /** The last messages of a dialog, and how many stand before them. */
  async getNewest(dialogId: number, limit: number) {
    const db = await this.#openDb();
    const newest = await db.getAllAsync<MessageRow>(
      "SELECT * FROM messages WHERE dialog_id = ? ORDER BY id DESC LIMIT ?",
      [dialogId, limit],
    );
    const row = await db.getFirstAsync<{ count: number }>(
      "SELECT COUNT(*) AS count FROM messages WHERE dialog_id = ?",
      [dialogId],
    );
    return { newest: inOrder(newest.reverse()), earlierCount: (row?.count ?? 0) - newest.length };
  }

  async getById(id: number) {
    const db = await this.#openDb();
    return db.getFirstAsync<MessageRow>("SELECT * FROM messages WHERE id = ?", [id]);
  }

  async getByServerId(serverId: number) {
    const db = await this.#openDb();
    return db.getFirstAsync<MessageRow>("SELECT * FROM messages WHERE server_id = ?", [serverId]);
  }

  async add(message: NewMessage) {
    const { uuid = null, serverId = null, traceId: trace_id = null } = message;
    const sources = message.sources?.length ? message.sources : null;
    const stats = message.stats ?? null;
    const facts = {
      dialog_id: message.dialogId,
      dialog_uuid: message.dialogUuid,
      role: message.role,
      content: message.content,
      created_at: message.createdAt || new Date().toISOString(),
      trace_id,
    };
    const { lastInsertRowId: id } = await insertRow(await this.#openDb(), "messages", {
      ...facts,
      uuid,
      server_id: serverId,
      sources: sources && JSON.stringify(sources),
      stats: stats && JSON.stringify(stats),
      sync_state: "synced",
    });
    return { id, uuid, serverId, ...facts, sources, stats };
  }

  /** What the server calls a message that was written here. */
  async updateIdentity(id: number, { uuid, serverId }: ServerIdentity) {
    const identity = { ...(uuid && { uuid }), ...(serverId && { server_id: serverId }) };
    if (uuid || serverId) await updateRow(await this.#openDb(), "messages", id, identity);
  }

  /** Takes the server's copy in place of the one here. */
  async refreshFromServer(
    id: number,
    { uuid = null, serverId = null, content }: ServerIdentity & { content: string },
  ) {
    await updateRow(await this.#openDb(), "messages", id, { uuid, server_id: serverId, content });
  }

  /** Gives a row back to the stopped answer whose place a message of the server had taken. */
  async restoreStopped(id: number, content: string) {
    const nothingOfServer = { uuid: null, server_id: null, trace_id: null, sources: null };
    await updateRow(await this.#openDb(), "messages", id, { ...nothingOfServer, content });
  }

  /** For a text that the user has changed, once the server has it. */
  async editContent(id: number, { content }: { content: string }) {
    await updateRow(await this.#openDb(), "messages", id, { content, edited: 1 });
  }

  async hardDelete(id: number) {
    const db = await this.#openDb();
    await db.runAsync("DELETE FROM messages WHERE id = ?", [id]);
  }

  async deleteByServerId(serverId: number) {
    const db = await this.#openDb();
    await db.runAsync("DELETE FROM messages WHERE server_id = ?", [serverId]);
  }

  async getLastAssistantWithSources(dialogId: number): Promise<AnswerWithSources | null> {
    // An older answer may have come here later.
    const row = (await this.getByDialog(dialogId)).findLast(({ role }) => role === "assistant");
    return row ? { ...row, sources: storedSources(row) } : null;
  }

  /** Differs after every message that came, went, was changed here, or learnt who it is on the server. */
  async getVersion(dialogId: number) {
    const db = await this.#openDb();
    const rows = await db.getAllAsync<{ version: string }>(
      `SELECT id || ' ' || COALESCE(uuid, '') || iif(edited, content, '') AS version
       FROM messages WHERE dialog_id = ? ORDER BY id`,
      [dialogId],
    );
    return rows.map(({ version }) => version).join();
  }

  /**
   * Makes the messages of a dialog those of the server. Answers how many rows went and how many messages could not be
   * kept, or null when a message has come, gone or changed here since `version`: the server's list may be older than that,
   * and says nothing about it.
   */
  async merge({ id, uuid }: { id: number; uuid: string }, messages: ServerMessage[], version: string) {
    const db = await this.#openDb();
    return db.withTransactionAsync(async () => {
      if ((await this.getVersion(id)) !== version) return null;
      // An empty list is more likely a fault of the server than a dialog that has lost all.
      if (!messages.length) return { prunedCount: 0, refusedCount: 0 };
      const added = await this.addMany(id, uuid, messages);
      const refusedCount = added.filter((row) => row === null).length;
      return { prunedCount: await this.pruneMissingFromServer(id, messages), refusedCount };
    });
  }

  /** Brings the messages that the server has of a dialog here. Answers those that were new, null for one that is refused. */
  async addMany(dialogId: number, dialogUuid: string, messages: ServerMessage[]) {
    const { matches, missing } = matchMessages(await this.#readCompared(dialogId), messages);
    for (const { message, row, takesText } of matches) {
      const identity = { uuid: message.uuid ?? row.uuid, serverId: serverIdOf(message) ?? row.server_id };
      if (takesText) await this.refreshFromServer(row.id, { ...identity, content: message.content ?? "" });
      else await this.updateIdentity(row.id, identity);
      await this.#addFacts(row.id, message);
    }
    const added = [];
    for (const message of missing) {
      const adding = this.add({
        dialogId,
        dialogUuid,
        role: message.role,
        content: message.content ?? "",
        uuid: message.uuid,
        serverId: serverIdOf(message),
        createdAt: timeOf(message),
        ...factsOf(message),
      });
      // A newer server may know other roles.
      const row = await adding.catch((error) => {
        if (isRefusedByTable(error)) return null;
        throw error;
      });
      added.push(row);
    }
    return added;
  }

  /** Takes away what `addMany` has left without a message of the server. Answers how many rows went. */
  async pruneMissingFromServer(
    dialogId: number,
    messages: ServerMessage[],
    { staleLocalMs = STALE_LOCAL_MS } = {},
  ) {
    const lost = findLost(await this.#readCompared(dialogId), messages, Date.now() - staleLocalMs);
    for (const { id } of lost) await this.hardDelete(id);
    return lost.length;
  }

  async #readCompared(dialogId: number) {
    const db = await this.#openDb();
    return inOrder(
      await db.getAllAsync<ComparedMessage>(
        `SELECT ${COMPARED_COLUMNS} FROM messages WHERE dialog_id = ? ORDER BY id`,
        [dialogId],
      ),
    );
  }

  /** An answer that was stopped, or not read from its stream, stands here without its sources. */
  async #addFacts(id: number, message: ServerMessage) {
    const { traceId, sources } = factsOf(message);
    const db = await this.#openDb();
    await db.runAsync(
      "UPDATE messages SET trace_id = COALESCE(trace_id, ?), sources = COALESCE(sources, ?) WHERE id = ?",
      [traceId, sources && JSON.stringify(sources), id],
    );
  }
}

/**
 * As on the server, whose ids count up: an answer can come here later than the next question was asked. What has none yet
 * stands behind what was here before it. The clocks of the two sides would place an answer between two copies of its
 * question.
 */
function inOrder<Row extends Pick<MessageRow, "server_id">>(rows: Row[]) {
  let last = 0;
  const places = new Map(
    rows.map((row) => {
      last = Math.max(last, row.server_id ?? 0);
      return [row, row.server_id ?? last];
    }),
  );
  return rows.toSorted((one, other) => (places.get(one) ?? 0) - (places.get(other) ?? 0));
}

function factsOf({ trace_id, sources }: ServerMessage) {
  return { traceId: trace_id || extractTraceId(sources), sources: normalizeSources(sources) };
}

function storedSources({ id, sources }: MessageRow) {
  try {
    const stored: unknown = JSON.parse(sources ?? "null");
    return Array.isArray(stored) ? (stored as AnswerSource[]) : null;
  } catch {
    console.warn("[MessageRepository] sources JSON corrupt for msg", id);
    return null;
  }
}
