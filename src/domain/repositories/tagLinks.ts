import type { OpenDb } from "../db/OpenDb.ts";
import type { TagRow } from "./TagRepository.ts";

/** A tag of a row, both by their local ids. */
export type TagLink = {
  ownerId: number;
  tagId: number;
  state: "synced" | "pending_push" | "pending_delete";
};

type LinkTable = { name: string; owner: string; tag?: string };

export type TagLinks = ReturnType<typeof tagLinks>;

/** The tags of the rows of one kind. Table and column names come from the code, never from data. */
export function tagLinks(openDb: OpenDb, { name: table, owner, tag = "tag_id" }: LinkTable) {
  async function inState(state: TagLink["state"], condition = "TRUE") {
    const db = await openDb();
    return db.getAllAsync<TagLink>(
      `SELECT ${owner} AS ownerId, ${tag} AS tagId, sync_state AS state FROM ${table}
       WHERE sync_state = ? AND ${condition}`,
      [state],
    );
  }

  const isLink = `${owner} = ? AND ${tag} = ?`;

  return {
    async getTags(ownerId: number) {
      const db = await openDb();
      return db.getAllAsync<TagRow>(
        `SELECT tags.* FROM tags JOIN ${table} AS link ON link.${tag} = tags.id
         WHERE link.${owner} = ? AND link.sync_state <> 'pending_delete' ORDER BY name COLLATE NOCASE`,
        [ownerId],
      );
    },

    /** Does nothing for a tag that is gone by now. */
    async addTag(ownerId: number, tagId: number) {
      const db = await openDb();
      await db.runAsync(
        `INSERT INTO ${table} (${owner}, ${tag}, sync_state) SELECT ?, id, 'pending_push' FROM tags WHERE id = ?
         ON CONFLICT DO UPDATE SET sync_state = 'pending_push'`,
        [ownerId, tagId],
      );
    },

    async removeTag(ownerId: number, tagId: number) {
      const db = await openDb();
      await db.runAsync(`UPDATE ${table} SET sync_state = 'pending_delete' WHERE ${isLink}`, [
        ownerId,
        tagId,
      ]);
    },

    /** A link outlives its tag, but then there is nothing to send. */
    getPendingTagPushes: () => inState("pending_push", `${tag} IN (SELECT id FROM tags)`),

    getPendingTagDeletes: () => inState("pending_delete"),

    /** Does nothing when the user has changed the link since it was read. */
    async markTagSynced({ ownerId, tagId, state }: TagLink) {
      const db = await openDb();
      await db.runAsync(`UPDATE ${table} SET sync_state = 'synced' WHERE ${isLink} AND sync_state = ?`, [
        ownerId,
        tagId,
        state,
      ]);
    },

    /** Does nothing when the user has changed the link since it was read. */
    async hardDeleteTagPair({ ownerId, tagId, state }: TagLink) {
      const db = await openDb();
      await db.runAsync(`DELETE FROM ${table} WHERE ${isLink} AND sync_state = ?`, [ownerId, tagId, state]);
    },
  };
}
