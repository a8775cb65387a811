/*
 * Keeps the tags of a group and their parent links, and can merge one tag into another. Reading,
 * changing and syncing the rows comes from syncedRows, the handling of parent pairs from tagLinks;
 * the returned object joins both and adds what is particular to tags. Search works in memory on
 * what getAll reads, while replace reaches into the link tables of articles, documents and
 * conferences as well.
 */
import type { OpenDb } from "../db/OpenDb.ts";
import { asTyped } from "../utils/asTyped.ts";
import { localSearch } from "../utils/localSearch.ts";
import { type ServerRow, type SyncedRow, syncedRows } from "./syncedRows.ts";
import { tagLinks } from "./tagLinks.ts";

export type TagRow = SyncedRow & { name: string; description: string | null };

type ServerTag = ServerRow & { name: string; description?: string | null };

export type TagRepository = ReturnType<typeof createTagRepository>;

/**
 * With this sensitivity "Скидка" and "скидка" compare as equal.
 */
const letters = new Intl.Collator("ru", { sensitivity: "base" });

/** Everywhere that a tag is named, with the column that names the other side. */
const LINKS_TO_TAGS = [
  { table: "tag_parents", tag: "tag_id", other: "parent_tag_id" },
  { table: "tag_parents", tag: "parent_tag_id", other: "tag_id" },
  { table: "article_tags", tag: "tag_id", other: "article_id" },
  { table: "document_tags", tag: "tag_id", other: "document_id" },
  { table: "conference_tags", tag: "tag_id", other: "conference_id" },
];

/** The tags of the current group and their parents. */
export function createTagRepository(openDb: OpenDb) {
  // The link table is named twice under dependents, since a tag can stand on either side of a
  // pair.
  const rows = syncedRows<TagRow, ServerTag>(openDb, {
    name: "tags",
    rowName: "Tag",
    fields: ["name", "description"],
    fromServer: ({ name, description = null }) => ({ name, description }),
    dependents: [
      ["tag_parents", "tag_id"],
      ["tag_parents", "parent_tag_id"],
    ],
  });
  const parents = tagLinks(openDb, { name: "tag_parents", owner: "tag_id", tag: "parent_tag_id" });

  // Tags waiting for their deletion to be sent are left out, and so search does not find them
  // either. NOCASE folds ASCII letters alone, so Cyrillic capitals sort before small letters.
  async function getAll() {
    const db = await openDb();
    return db.getAllAsync<TagRow>(
      "SELECT * FROM tags WHERE sync_state <> 'pending_delete' ORDER BY name COLLATE NOCASE",
    );
  }

  return {
    ...rows,
    getAll,

    /** By their names. A tag that is called exactly so comes first. */
    async search(query: string, { limit = 20 } = {}) {
      const text = asTyped(query);
      // Scores 2 for the very same name, 1 when just the case differs and 0 otherwise: for
      // "скидка", "Скидка" gets 1 and "Скидка 50%" gets 0.
      const likeness = ({ name }: TagRow) =>
        Number(letters.compare(name, text) === 0) + Number(name === text);
      const found = localSearch(await getAll(), text, ["name"]);
      // The sort is stable, so equal scores keep the order in which they were found. Cutting to
      // the limit comes last, or an exact match far down the list could be lost.
      return found.toSorted((one, other) => likeness(other) - likeness(one)).slice(0, limit);
    },

    create: ({ name, description = null }: { name: string; description?: string | null }) =>
      rows.insertPending({ name, description }),

    getParents: parents.getTags,
    removeParent: parents.removeTag,

    async addParent(tagId: number, parentTagId: number) {
      if (tagId === parentTagId) throw new Error("Self-parent not allowed");
      await parents.addTag(tagId, parentTagId);
    },

    getPendingParentPushes: parents.getPendingTagPushes,
    getPendingParentDeletes: parents.getPendingTagDeletes,
    markParentSynced: parents.markTagSynced,
    hardDeleteParent: parents.hardDeleteTagPair,

    /** Gives the links of a tag to the one that stays in its place, and takes the tag away. */
    async replace(id: number, survivorId: number) {
      // Links between the two tags go first; moved over, they would make the survivor its own
      // parent. One transaction holds all the steps, so a failure leaves both tags as they were.
      const db = await openDb();
      await db.withTransactionAsync(async () => {
        // No tag is its own parent.
        await db.runAsync("DELETE FROM tag_parents WHERE tag_id IN (?1, ?2) AND parent_tag_id IN (?1, ?2)", [
          survivorId,
          id,
        ]);
        // Links still waiting to be pushed are copied to the survivor. Where it already has the
        // link, a pending deletion turns back into a push and any other state stays. tag_parents
        // takes two rounds, one for the tag as child and one as parent.
        for (const { table, tag, other } of LINKS_TO_TAGS) {
          await db.runAsync(
            `INSERT INTO ${table} (${tag}, ${other}, sync_state)
             SELECT ?1, ${other}, sync_state FROM ${table}
             WHERE ${tag} = ?2 AND sync_state = 'pending_push'
             ON CONFLICT DO UPDATE SET sync_state = 'pending_push' WHERE sync_state = 'pending_delete'`,
            [survivorId, id],
          );
          // Must follow the copy, which reads these rows.
          await db.runAsync(`DELETE FROM ${table} WHERE ${tag} = ?`, [id]);
        }
        await rows.hardDelete(id);
      });
    },
  };
}
