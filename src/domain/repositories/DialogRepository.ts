import type { OpenDb } from "../db/OpenDb.ts";
import { updateRow } from "../db/updateRow.ts";
import type { DialogRow } from "../utils/chat.ts";
import { localSearch } from "../utils/localSearch.ts";
import { type ServerRow, syncedRows } from "./syncedRows.ts";

export type ServerDialog = ServerRow &
  Partial<Pick<DialogRow, "user_id" | "title" | "graph_mode" | "share_link_hash">> & {
    mode?: string | null;
    access_level?: DialogRow["access_level"] | null;
  };

type NewDialog = Partial<Pick<DialogRow, "title" | "mode" | "graph_mode" | "access_level">>;

export type DialogRepository = ReturnType<typeof createDialogRepository>;

const ON_SERVER = "uuid IS NOT NULL AND server_id IS NOT NULL AND sync_state IN ('synced', 'pending_push')";

/** The conversations of the current group with the assistant. */
export function createDialogRepository(openDb: OpenDb) {
  const rows = syncedRows<DialogRow, ServerDialog>(openDb, {
    name: "dialogs",
    rowName: "Dialog",
    fields: ["title", "mode", "graph_mode", "access_level", "share_link_hash"],
    // Lists leave out the owner and the share link, which keep their values then.
    fromServer: ({ title, mode, graph_mode, access_level, user_id, share_link_hash }) => ({
      title: title ?? null,
      mode: mode || "agent_pattern",
      graph_mode: graph_mode ?? null,
      access_level: access_level || "group_members",
      user_id,
      share_link_hash,
    }),
    dependents: [["messages", "dialog_id"]],
  });

  async function getAll() {
    const db = await openDb();
    // The server's `updated_at` stays as it is when messages come, and moves when the server names the dialog.
    return db.getAllAsync<DialogRow>(
      `SELECT *, (
         SELECT messages.created_at FROM messages
         WHERE dialog_id = dialogs.id AND messages.sync_state <> 'pending_delete'
         ORDER BY messages.created_at DESC LIMIT 1
       ) AS _last_msg_at
       FROM dialogs WHERE sync_state <> 'pending_delete'
       ORDER BY COALESCE(_last_msg_at, created_at) DESC, id DESC`,
    );
  }

  return {
    ...rows,

    /** The one with the newest message first; one without messages stands where it was created. */
    getAll,

    /** In their titles. */
    async search(query: string) {
      return localSearch(await getAll(), query, ["title"]);
    },

    /**
     * Those that the server must have. Most changes of a dialog reach it by themselves and leave the row unsent, which
     * is no reason to keep one that was deleted elsewhere.
     */
    async getSyncedIds() {
      const db = await openDb();
      const found = await db.getAllAsync<{ id: number }>(`SELECT id FROM dialogs WHERE ${ON_SERVER}`);
      return new Set(found.map(({ id }) => id));
    },

    async findLocallySyncedMissingFromServer(serverUuids: string[]) {
      const db = await openDb();
      return db.getAllAsync<Pick<DialogRow, "id" | "uuid">>(
        `SELECT id, uuid FROM dialogs
         WHERE ${ON_SERVER} AND uuid NOT IN (SELECT value FROM json_each(?))`,
        [JSON.stringify(serverUuids)],
      );
    },

    /** Waits for the next push. */
    create: ({
      title = null,
      mode = "agent_pattern",
      graph_mode = null,
      access_level = "group_members",
    }: NewDialog = {}) => rows.insertPending({ title, mode, graph_mode, access_level }),

    /** What the server knows and a row that is newer here lacks. It is no change of the dialog. */
    async backfillMetadata(id: number, metadata: Partial<Pick<DialogRow, "user_id" | "share_link_hash">>) {
      const given = Object.entries(metadata).filter(([, value]) => value !== undefined);
      if (given.length) await updateRow(await openDb(), "dialogs", id, Object.fromEntries(given));
    },
  };
}
