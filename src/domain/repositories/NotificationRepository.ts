import type { OpenDb } from "../db/OpenDb.ts";
import { hashPayload } from "../utils/hashPayload.ts";
import { parsePushPayload } from "../utils/parsePushPayload.ts";

/** Ids are those of the service. `deeplink` is the link that the sender gave, of whatever kind. */
export type NotificationRow = {
  id: number;
  dedup_key: string;
  push_id: string | null;
  group_name: string | null;
  category: string | null;
  title: string | null;
  message: string;
  dialog_id: string | null;
  document_id: string | null;
  conference_id: string | null;
  deeplink: string | null;
  created_at: string;
  read_at: string | null;
};

/** `subject` is what the notification is about, where the sender names it. */
export type PushMessage = { body: unknown; id?: string | null; subject?: string | null };

type Recording = PushMessage & {
  createdAt?: string;
  /** The user saw it come. */
  isRead?: boolean;
};

const MAX_ROWS = 300;
const NEWEST_FIRST = "ORDER BY created_at DESC, id DESC";

/** The notifications of all groups that have come to this computer. */
export class NotificationRepository {
  readonly #openSharedDb: OpenDb;

  constructor(openSharedDb: OpenDb) {
    this.#openSharedDb = openSharedDb;
  }

  /** Answers the id of the new row. A message may come several times, and some have nothing to say: then it is null. */
  async insert(message: Recording) {
    const { body, id, subject, createdAt = new Date().toISOString(), isRead = false } = message;
    const payload = parsePushPayload(body);
    if (!payload) return null;
    const db = await this.#openSharedDb();
    const { changes, lastInsertRowId } = await db.runAsync(
      `INSERT INTO push_notifications (dedup_key, push_id, group_name, category, title, message, dialog_id,
         document_id, conference_id, deeplink, created_at, read_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT (dedup_key) DO NOTHING`,
      [
        id ? `id:${id}` : `h:${hashPayload(payload)}`,
        id || null,
        payload.group,
        payload.category,
        subject?.trim() || payload.title,
        payload.message,
        textOf(payload.dialogId),
        textOf(payload.documentId),
        textOf(payload.conferenceId),
        payload.click,
        createdAt,
        isRead ? createdAt : null,
      ],
    );
    return changes === 1 ? lastInsertRowId : null;
  }

  /** Keeps the newest rows. */
  async prune() {
    const db = await this.#openSharedDb();
    await db.runAsync(
      `DELETE FROM push_notifications
       WHERE id NOT IN (SELECT id FROM push_notifications ${NEWEST_FIRST} LIMIT ?)`,
      [MAX_ROWS],
    );
  }

  async removeOfGroup(group: string) {
    const db = await this.#openSharedDb();
    await db.runAsync("DELETE FROM push_notifications WHERE group_name = ? COLLATE NOCASE", [group]);
  }

  async list(limit = 200) {
    const db = await this.#openSharedDb();
    return db.getAllAsync<NotificationRow>(`SELECT * FROM push_notifications ${NEWEST_FIRST} LIMIT ?`, [
      limit,
    ]);
  }

  async unreadCount() {
    const db = await this.#openSharedDb();
    const row = await db.getFirstAsync<{ count: number }>(
      "SELECT COUNT(*) AS count FROM push_notifications WHERE read_at IS NULL",
    );
    return row?.count ?? 0;
  }

  async markRead(id: number) {
    const db = await this.#openSharedDb();
    await db.runAsync("UPDATE push_notifications SET read_at = ? WHERE id = ? AND read_at IS NULL", [
      new Date().toISOString(),
      id,
    ]);
  }

  async markAllRead() {
    const db = await this.#openSharedDb();
    await db.runAsync("UPDATE push_notifications SET read_at = ? WHERE read_at IS NULL", [
      new Date().toISOString(),
    ]);
  }
}

const textOf = (id: string | number | null) => (id === null ? null : String(id));
