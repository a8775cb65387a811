/*
 * Reads the old contact-book file, writes its records into the tables of the shared database and
 * then renames the file to .bak. The run method decides whether there is anything to do and wraps
 * importBook in one transaction, so an error from any record undoes them all. Each record passes
 * through the small helpers at the end, which fill in a missing uuid or date and refuse values
 * that SQLite cannot store. The tables must exist before run is called.
 */
import { randomUUID } from "node:crypto";
import type { FileSystem } from "../../platform/FileSystem.ts";
import type { SQLiteDatabase, SQLiteValue } from "../../platform/SQLite.ts";
import { insertRow } from "./insertRow.ts";

/**
 * Both reasons are normal outcomes; a file that cannot be read, parsed or stored makes run reject
 * instead.
 */
type ImportResult = { migrated: true } | { migrated: false; reason: "no_json_file" | "already_migrated" };

type LegacyRecord = Record<string, unknown>;

/** Moves the contact book that earlier versions kept in a JSON file into the shared database, once. */
export class JsonToSqliteMigrator {
  readonly #files: FileSystem;
  readonly #jsonPath: string;

  constructor({ files }: { files: FileSystem }) {
    this.#files = files;
    this.#jsonPath = `${files.documentDirectory}calllog_data.json`;
  }

  /** All of the file is imported or nothing; a file that fails stays for the next start. */
  async run(db: SQLiteDatabase): Promise<ImportResult> {
    if (!(await this.#files.getInfoAsync(this.#jsonPath)).exists) {
      return { migrated: false, reason: "no_json_file" };
    }
    // A single organization is enough to count the book as in use, and the file is then set aside
    // unread.
    if (await db.getFirstAsync("SELECT 1 FROM organizations LIMIT 1")) {
      await this.#setFileAside("JSON file could not be renamed after prior migration:");
      return { migrated: false, reason: "already_migrated" };
    }
    const book: LegacyRecord = JSON.parse(await this.#files.readAsStringAsync(this.#jsonPath));
    await db.withTransactionAsync(() => importBook(db, book));
    // The rename waits for the commit, so a failed import leaves the file in place. If only the
    // rename fails, the next run finds the organizations and tries it again.
    await this.#setFileAside("Failed to rename JSON to .bak:");
    return { migrated: true };
  }

  /**
   * An error ends as a warning, because by now the data is in the database and the result must not
   * change.
   */
  async #setFileAside(warning: string) {
    try {
      await this.#files.moveAsync({ from: this.#jsonPath, to: `${this.#jsonPath}.bak` });
    } catch (error) {
      console.warn(`[JsonToSqliteMigrator] ${warning}`, error);
    }
  }
}

/**
 * Organizations, contacts and phones go in before the links, whose foreign keys are checked at
 * each insert.
 */
async function importBook(db: SQLiteDatabase, book: LegacyRecord) {
  // An absent field is written as an explicit null: for an id SQLite then picks a number, for a
  // NOT NULL column such as name the insert fails.
  const insert = (table: string, record: LegacyRecord) => {
    const row = Object.entries(record).map(([column, value]) => [column, columnValue(value)] as const);
    return insertRow(db, table, Object.fromEntries(row));
  };

  // Only the fields named here go on, because insertRow turns each key into a column name and an
  // unknown one would break the statement.
  for (const { id, name, inn, ...record } of recordsOf(book.organizations)) {
    await insert("organizations", { id, name, inn, ...identity(record), ...times(record) });
  }
  for (const { id, name, position, ...record } of recordsOf(book.contacts)) {
    await insert("contacts", { id, name, position, ...identity(record), ...times(record) });
  }
  for (const { id, phone_number, is_active, metadata, ...record } of recordsOf(book.phones)) {
    // An absent or null is_active counts as active, while 0 and false stay inactive. The metadata
    // becomes text, since columnValue throws on objects.
    await insert("phones", {
      id,
      phone_number,
      normalized_number: record.normalized_number || record.normalized,
      is_active: Boolean(is_active ?? true),
      metadata: JSON.stringify(metadata || {}),
      ...identity(record),
      ...times(record),
    });
  }

  // Links of the old file may lack an id; below zero none of the others is ever met.
  let nextLinkId = -1;
  const links = [
    { records: book.organizationPhones, table: "organization_phones", ends: ["organization_id", "phone_id"] },
    { records: book.contactPhones, table: "contact_phones", ends: ["contact_id", "phone_id"] },
    {
      records: book.contactOrganizations,
      table: "contact_organizations",
      ends: ["contact_id", "organization_id"],
    },
  ];
  for (const { records, table, ends } of links) {
    for (const record of recordsOf(records)) {
      // With ?? an id of 0 is kept and uses up no number. Link tables have no updated_at column,
      // so only created_at is taken from times.
      await insert(table, {
        id: record.id ?? nextLinkId--,
        ...Object.fromEntries(ends.map((end) => [end, record[end]])),
        ...identity(record),
        created_at: times(record).created_at,
      });
    }
  }

  for (const record of recordsOf(book.callRecordings)) {
    const { id, call_log_id, file_path, remote_url, duration_seconds } = record;
    await insert("call_recordings", {
      id,
      call_log_id,
      file_path,
      remote_url,
      duration_seconds,
      ...identity(record),
      ...times(record),
    });
  }
}

/**
 * An absent list is the same as an empty one; any other non-list stops the import.
 */
function recordsOf(member: unknown): LegacyRecord[] {
  if (!member) return [];
  if (!Array.isArray(member)) throw new Error("A member of the contact-book file is not a list");
  return member;
}

function identity({ uuid }: LegacyRecord) {
  return { uuid: uuid || randomUUID() };
}

/**
 * A record with only created_at gets the same value as updated_at; one with neither gets the
 * present moment for both.
 */
function times({ created_at, updated_at }: LegacyRecord) {
  const createdAt = created_at || new Date().toISOString();
  return { created_at: createdAt, updated_at: updated_at || createdAt };
}

function columnValue(value: unknown): SQLiteValue {
  if (value === undefined || value === null) return null;
  if (typeof value === "string" || typeof value === "number" || typeof value === "boolean") return value;
  throw new Error("The contact-book file holds a value that no column can take");
}
