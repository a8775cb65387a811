import type { OpenDb } from "../db/OpenDb.ts";

const TABLES = { tag: "tags", article: "articles", conference: "conferences", document: "documents" };

export type MappedType = keyof typeof TABLES;

/** In place of the server's id, for a new row that may have been sent after the backup from which it comes. */
export const PERHAPS_SENT = -1;

/** A row that was sent to the server and of which no answer told whether it arrived. */
export type UnansweredRow = {
  id: number;
  /** 0 for a new row. */
  server_id: number;
  /** Of the row as it was sent. */
  updated_at: string;
  /** What was sent, as a digest. */
  digest: string;
};

/** Which row of the server a local row is. */
export class EntitySyncMapRepository {
  readonly #openDb: OpenDb;

  constructor(openDb: OpenDb) {
    this.#openDb = openDb;
  }

  /** A row that stands there already is not written again. */
  async setMapping(entityType: MappedType, localId: number, serverId: number, uuid: string | null) {
    const db = await this.#openDb();
    // The server gives an id to one row only, and to another one after it was put back to a backup.
    await db.runAsync(
      "DELETE FROM entity_sync_map WHERE entity_type = ? AND server_id = ? AND local_id <> ?",
      [entityType, serverId, localId],
    );
    // The local id can stand in one row and the uuid in another; REPLACE clears both.
    await db.runAsync(
      `INSERT OR REPLACE INTO entity_sync_map (entity_type, local_id, server_id, uuid, last_synced_at)
       SELECT ?1, ?2, ?3, ?4, ?5 WHERE NOT EXISTS (
         SELECT 1 FROM entity_sync_map
         WHERE entity_type = ?1 AND local_id = ?2 AND server_id = ?3 AND uuid IS ?4
       )`,
      [entityType, localId, serverId, uuid, new Date().toISOString()],
    );
  }

  async getServerId(entityType: MappedType, localId: number) {
    const db = await this.#openDb();
    const row = await db.getFirstAsync<{ server_id: number }>(
      "SELECT server_id FROM entity_sync_map WHERE entity_type = ? AND local_id = ?",
      [entityType, localId],
    );
    return row?.server_id ?? null;
  }

  /** Walks through all rows of the type, so call it once after many deletions. */
  async cleanupOrphans(entityType: MappedType) {
    if (!Object.hasOwn(TABLES, entityType)) throw new Error(`Unknown entity_type: ${entityType}`);
    const db = await this.#openDb();
    await db.runAsync(
      `DELETE FROM entity_sync_map
       WHERE entity_type IN (?, ?) AND local_id NOT IN (SELECT id FROM ${TABLES[entityType]})`,
      [entityType, toldType(entityType)],
    );
  }

  /** For a new row that can't be sent, and of which the user shall hear once. Answers whether he hasn't yet. */
  async noteTold(entityType: MappedType, localId: number) {
    const db = await this.#openDb();
    const { changes } = await db.runAsync(
      `INSERT OR IGNORE INTO entity_sync_map (entity_type, local_id, server_id, last_synced_at)
       VALUES (?, ?, 0, ?)`,
      [toldType(entityType), localId, new Date().toISOString()],
    );
    return changes === 1;
  }

  // What is being sent must outlive the process that waits for the answer. It stands under a type of its own. Before
  // anything else is sent, the list tells what became of it.

  async noteSent(entityType: MappedType, { id, server_id, updated_at, digest }: UnansweredRow) {
    const db = await this.#openDb();
    // Two rows may say the same, and the column takes no text twice.
    await db.runAsync(
      `INSERT OR REPLACE INTO entity_sync_map (entity_type, local_id, server_id, uuid, last_synced_at)
       VALUES (?, ?, ?, ?, ?)`,
      [sentType(entityType), id, server_id, `${digest} ${id}`, updated_at],
    );
  }

  async getUnanswered(entityType: MappedType) {
    const db = await this.#openDb();
    return db.getAllAsync<UnansweredRow>(
      `SELECT local_id AS id, server_id, last_synced_at AS updated_at,
         substr(uuid, 1, instr(uuid || ' ', ' ') - 1) AS digest
       FROM entity_sync_map WHERE entity_type = ? ORDER BY local_id`,
      [sentType(entityType)],
    );
  }

  async forgetSent(entityType: MappedType, rows: Pick<UnansweredRow, "id">[]) {
    const db = await this.#openDb();
    await db.runAsync(
      `DELETE FROM entity_sync_map
       WHERE entity_type = ? AND local_id IN (SELECT value FROM json_each(?))`,
      [sentType(entityType), JSON.stringify(rows.map(({ id }) => id))],
    );
  }
}

const sentType = (entityType: MappedType) => `${entityType} sent`;

const toldType = (entityType: MappedType) => `${entityType} told`;
