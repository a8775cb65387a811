import { createHash } from "node:crypto";
import type { SQLiteDatabase } from "../../platform/SQLite.ts";
import { changedAtMs } from "../utils/compareByUpdatedAt.ts";
import { plainValue } from "../utils/plainValue.ts";
import type { RowVersion, SyncedRow } from "./syncedRows.ts";

/** A value that the user has replaced, as its mark, and when he did. */
type Replaced = {
  mark: string;
  atMs: number;
  /** A text of others that he hasn't seen, as long as it stands on the server. */
  unseen?: string;
};

/** By the names of the fields that were changed here and not sent yet: what was replaced in each, the last at the end. */
export type Changes = Map<string, Replaced[]>;

type Unsent = {
  /** The date of the server's row that was taken last; 0 when nobody knows. */
  takenMs: number;
  changes: Changes;
};

type Note = {
  /** What stood there first. Earlier versions of the application write and read nothing else. */
  fields: Record<string, string>;
  replaced?: Record<string, Replaced[]>;
  takenMs?: number;
};

type Dates = {
  serverMs: number;
  /** The date of the row to which the server answers. Without it the server only lists its own. */
  sentMs?: number;
  /** Whether the server may have had what was written here, before others wrote there. */
  wasPerhapsThere?: boolean | undefined;
};

type Sides = Dates & {
  changes: Changes;
  here: object;
  /** A value that is undefined was not told. */
  server: object;
  /** The field of which no text may be lost. */
  textField?: string | undefined;
};

export type Merge = {
  /** The changes that stay when the server's row comes; all its other fields are right. */
  staying: Changes;
  /** The texts that somebody has just replaced without having seen them. */
  lost: string[];
};

export function mergeChanges({ changes, here, server, textField, ...dates }: Sides): Merge {
  const [own, theirs] = [new Map(Object.entries(here)), new Map(Object.entries(server))];
  const merge: Merge = { staying: new Map(), lost: [] };
  for (const [name, replaced] of changes) {
    const value = theirs.get(name);
    const mark = markOf(value);
    const isThere = (earlier: Replaced) => value === undefined || earlier.mark === mark;
    const field = { ...dates, mark, isThere, isSame: mark === markOf(own.get(name)) };
    const isText = name === textField;
    const staying = whatStays(replaced, { ...field, unseen: isText ? String(value ?? "") : undefined });
    if (staying) merge.staying.set(name, staying);
    if (isText) merge.lost = whatIsLost(replaced, { ...field, text: staying ? null : own.get(name) });
  }
  return merge;
}

/** How the server has a field. */
type Field = Dates & {
  mark: string;
  isThere: (value: Replaced) => boolean;
  /** As it is here. */
  isSame: boolean;
};

/**
 * Of two texts of a field the later one stays, but what the user has replaced is older than what he wrote, whatever the
 * clocks say.
 */
function whatStays(all: Replaced[], field: Field & Pick<Replaced, "unseen">) {
  const { mark, isThere, isSame, unseen, serverMs, sentMs = 0 } = field;
  const replaced = all
    .filter(({ atMs }) => atMs > sentMs)
    .map((value) => (isThere(value) ? value : { ...value, unseen: undefined }));
  const last = replaced.at(-1);
  // The answer tells what became of it.
  if (!last) return null;
  if (replaced.some(isThere)) return replaced;
  // What was written after the row was sent is later than the answer, too.
  const isLater = sentMs > 0 || last.atMs > serverMs;
  return isLater && !isSame ? [...replaced, { mark, atMs: last.atMs, unseen }] : null;
}

/** The text of others that the one from here has replaced, or the `text` from here that doesn't stay. */
function whatIsLost(all: Replaced[], field: Field & { text: unknown }) {
  const { isThere, isSame, text, sentMs = 0, wasPerhapsThere } = field;
  const covered = all.findIndex((value) => value.unseen !== undefined && !isThere(value));
  // Perhaps the user has gone on since.
  const hasArrived = isSame || all.some(({ atMs }) => atMs <= sentMs) || all.findLastIndex(isThere) > covered;
  const lost = [hasArrived || wasPerhapsThere ? all[covered]?.unseen : null, hasArrived ? null : text];
  return lost.map((value) => String(value ?? "")).filter((value) => value.trim());
}

/** Remembers what was changed of the rows of one table. It lies beside the ids of the rows, under a type of its own. */
export function changedFields(table: string, fields: readonly string[]) {
  const type = `${table} changed`;
  const unknown = Object.fromEntries(fields.map((name) => [name, UNKNOWN]));

  async function get(db: SQLiteDatabase, row: RowVersion): Promise<Unsent> {
    const atMs = changedAtMs(row);
    if (row.sync_state !== "pending_push") return { takenMs: atMs, changes: new Map() };
    // Some earlier versions change rows and leave the notes beside them as they are, others give them no date.
    const stored = await db.getFirstAsync<{ note: string }>(
      `SELECT uuid AS note FROM entity_sync_map WHERE entity_type = ? AND local_id = ?
       AND last_synced_at IN ('', (SELECT updated_at FROM ${table} WHERE id = local_id))`,
      [type, row.id],
    );
    const note: Note = stored ? JSON.parse(stored.note) : { fields: unknown };
    const { replaced = {}, takenMs = 0 } = note;
    const changes: Changes = new Map();
    for (const [name, mark] of Object.entries(note.fields))
      changes.set(name, replaced[name] ?? [{ mark, atMs }]);
    return { takenMs, changes };
  }

  /** For a row as it is stored with these changes. */
  async function set(
    db: SQLiteDatabase,
    { id, updated_at }: Pick<RowVersion, "id" | "updated_at">,
    { takenMs, changes }: Unsent,
  ) {
    const fields = Object.fromEntries([...changes].map(([name, [first]]) => [name, first?.mark ?? UNKNOWN]));
    const note: Note = { fields, replaced: Object.fromEntries(changes), takenMs };
    await db.runAsync(
      `INSERT INTO entity_sync_map (entity_type, local_id, server_id, uuid, last_synced_at)
       VALUES (?, ?, 0, ?, ?)
       ON CONFLICT (entity_type, local_id) DO UPDATE SET (uuid, last_synced_at) = (excluded.uuid, excluded.last_synced_at)
       WHERE (uuid, last_synced_at) IS NOT (excluded.uuid, excluded.last_synced_at)`,
      // The column takes no text twice.
      [type, id, JSON.stringify({ id, ...note }), updated_at],
    );
  }

  return {
    get,
    set,

    /** For a row as it was before, and the date of its change. */
    async add(
      db: SQLiteDatabase,
      row: SyncedRow,
      names: string[],
      { updated_at, isDerived }: { updated_at: string; isDerived: boolean },
    ) {
      const { takenMs, changes } = await get(db, row);
      const old = new Map<string, unknown>(Object.entries(row));
      for (const name of names) {
        const replaced = isDerived
          ? { mark: UNKNOWN, atMs: takenMs }
          : { mark: markOf(old.get(name)), atMs: changedAtMs({ updated_at }) };
        changes.set(name, [...(changes.get(name) ?? []), replaced]);
      }
      await set(db, { id: row.id, updated_at }, { takenMs, changes });
    },

    async forget(db: SQLiteDatabase, id: number) {
      await db.runAsync("DELETE FROM entity_sync_map WHERE entity_type = ? AND local_id = ?", [type, id]);
    },
  };
}

/** In place of a mark: nobody knows what was replaced. */
const UNKNOWN = "";

/** Tells one value from another. */
const markOf = (value: unknown) =>
  createHash("sha256")
    .update(String(plainValue(value)))
    .digest("base64url")
    .slice(0, 16);
