/*
 * Puts together the access to stored articles from the shared handling of synced rows, the shared
 * handling of tag links, and a list, a search and a way to create of its own. The database is
 * asked for anew through openDb at each read of the list, so nothing here holds on to one.
 */
import type { OpenDb } from "../db/OpenDb.ts";
import { localSearch } from "../utils/localSearch.ts";
import { type ServerRow, type SyncedRow, syncedRows } from "./syncedRows.ts";
import { tagLinks } from "./tagLinks.ts";

export type ArticleRow = SyncedRow & {
  title: string;
  /** The text of the article. */
  description: string | null;
  status: "draft" | "published" | "archived";
  access_level: "link" | "public" | "group_members" | "invitation_only";
};

export type ArticleFields = Pick<ArticleRow, "title" | "description" | "status" | "access_level">;

/**
 * Only the title is sure to come from the server; the rest may be left out or null.
 */
type ServerArticle = ServerRow &
  Pick<ArticleFields, "title"> & { [Field in keyof ArticleFields]?: ArticleFields[Field] | null };

export type ArticleRepository = ReturnType<typeof createArticleRepository>;

/** The articles of the current group and their tags. */
export function createArticleRepository(openDb: OpenDb) {
  const rows = syncedRows<ArticleRow, ServerArticle>(openDb, {
    name: "articles",
    rowName: "Article",
    fields: ["title", "description", "status", "access_level"],
    textField: "description",
    // Left out and null come to the same: an article with only a title gets no text, "draft" and
    // "link".
    fromServer: ({ title, description, status, access_level }) => ({
      title,
      description: description ?? null,
      status: status ?? "draft",
      access_level: access_level ?? "link",
    }),
    dependents: [["article_tags", "article_id"]],
  });

  // An article whose deletion is still to be sent remains in the table but is hidden here, and so
  // from the search as well.
  async function getAll() {
    const db = await openDb();
    return db.getAllAsync<ArticleRow>(
      "SELECT * FROM articles WHERE sync_state <> 'pending_delete' ORDER BY updated_at DESC",
    );
  }

  return {
    ...rows,
    ...tagLinks(openDb, { name: "article_tags", owner: "article_id" }),

    /** The newest first. */
    getAll,

    /** In titles and texts. */
    async search(query: string) {
      return localSearch(await getAll(), query, ["title", "description"]);
    },

    /** The table refuses one without a title. */
    create: ({
      title,
      description = null,
      status = "draft",
      access_level = "link",
    }: Partial<ArticleFields>) => rows.insertPending({ title, description, status, access_level }),
  };
}
