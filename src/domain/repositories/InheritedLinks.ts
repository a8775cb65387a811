import type { OpenDb } from "../db/OpenDb.ts";
import type { SyncLogRepository } from "./SyncLogRepository.ts";

const LINKS = [
  { table: "tag_parents", rows: "tags", row: "tag_id", tag: "parent_tag_id", entity: "tag" },
  { table: "article_tags", rows: "articles", row: "article_id", tag: "tag_id", entity: "article" },
  {
    table: "conference_tags",
    rows: "conferences",
    row: "conference_id",
    tag: "tag_id",
    entity: "conference",
  },
] as const;

type Table = (typeof LINKS)[number]["table"];

/** The uuids of a row and of its tag, as JSON text. */
type SentLinks = { table: Table; pairs: string[] }[];

/**
 * Which tags a row has, the server takes and never tells. So whoever uses the group next gets these links from the user
 * before: they wait beside the ids of the rows, under types of their own, until the rows are here.
 */
export class InheritedLinks {
  readonly #openDb: OpenDb;
  readonly #syncLog: SyncLogRepository;

  constructor(openDb: OpenDb, syncLog: SyncLogRepository) {
    this.#openDb = openDb;
    this.#syncLog = syncLog;
  }

  /** What the server has, also when it was inherited and still waits. What was not sent is nobody else's. */
  async getSent(): Promise<SentLinks> {
    const db = await this.#openDb();
    const found: SentLinks = [];
    for (const { table, rows, row, tag } of LINKS) {
      const links = await db.getAllAsync<{ pair: string }>(
        `SELECT json_array(owners.uuid, tags.uuid) AS pair FROM ${table} AS link
         JOIN ${rows} AS owners ON owners.id = link.${row} JOIN tags ON tags.id = link.${tag}
         WHERE link.sync_state = 'synced' AND owners.uuid IS NOT NULL AND tags.uuid IS NOT NULL
         UNION SELECT uuid FROM entity_sync_map WHERE entity_type = ?`,
        [typeOf(table)],
      );
      found.push({ table, pairs: links.map(({ pair }) => pair) });
    }
    return found;
  }

  async add(links: SentLinks) {
    const db = await this.#openDb();
    for (const { table, pairs } of links) {
      await db.runAsync(
        `INSERT OR IGNORE INTO entity_sync_map (entity_type, local_id, server_id, uuid, last_synced_at)
         SELECT ?, key, 0, value, ? FROM json_each(?)`,
        [typeOf(table), new Date().toISOString(), JSON.stringify(pairs)],
      );
    }
  }

  /** Joins the rows as soon as the server has listed them all. What is not among them, this user is not to see. */
  async putBack() {
    for (const { table, rows, row, tag, entity } of LINKS) {
      const type = typeOf(table);
      const db = await this.#openDb();
      const isWaiting = await db.getFirstAsync("SELECT 1 FROM entity_sync_map WHERE entity_type = ?", [type]);
      if (!isWaiting || !(await this.#isListed("tag")) || !(await this.#isListed(entity))) continue;
      await db.withTransactionAsync(async () => {
        await db.runAsync(
          `INSERT OR IGNORE INTO ${table} (${row}, ${tag}, sync_state)
           SELECT owners.id, tags.id, 'synced' FROM entity_sync_map AS link
           JOIN ${rows} AS owners ON owners.uuid = link.uuid ->> 0 JOIN tags ON tags.uuid = link.uuid ->> 1
           WHERE entity_type = ?`,
          [type],
        );
        await db.runAsync("DELETE FROM entity_sync_map WHERE entity_type = ?", [type]);
      });
    }
  }

  async #isListed(entity: (typeof LINKS)[number]["entity"]) {
    return (await this.#syncLog.getLastCleanPullCount(entity)) !== null;
  }
}

const typeOf = (table: Table) => `${table} inherited`;
