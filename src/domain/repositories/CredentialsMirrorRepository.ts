import type { SQLiteDatabase } from "../../platform/SQLite.ts";
import { createQueue } from "../utils/createQueue.ts";
import { errorMessage } from "../utils/errorMessage.ts";
import type { CredentialsCrypto } from "./credentialsCrypto.ts";

type Options = {
  openSharedDb: () => Promise<SQLiteDatabase>;
  crypto: CredentialsCrypto;
  /** Rebuilds the file of the shared database without remains of earlier rows. */
  compactSharedDb: () => Promise<void>;
};

const TABLES = ["group_credentials_mirror", "preferences_mirror"];

/** The mark of a database file in which all rows have the key of an installation. */
const RENEWED = 1;

/** Encrypted copies of the connections and the preferences, which every backup of the database carries along. */
export class CredentialsMirrorRepository {
  readonly #openSharedDb: () => Promise<SQLiteDatabase>;
  readonly #crypto: CredentialsCrypto;
  readonly #compactSharedDb: Options["compactSharedDb"];
  readonly #inTurn = createQueue();

  constructor({ openSharedDb, crypto, compactSharedDb }: Options) {
    this.#openSharedDb = openSharedDb;
    this.#crypto = crypto;
    this.#compactSharedDb = compactSharedDb;
  }

  async upsertCredential(shortName: string, connection: object) {
    if (!shortName) throw new Error("short_name required");
    // The caller may change its record while this waits for the database.
    const text = JSON.stringify(connection);
    await this.#write(async (db) =>
      db.runAsync(
        `INSERT INTO group_credentials_mirror (short_name, encrypted_blob, updated_at) VALUES (?, ?, ?)
         ON CONFLICT (short_name) DO UPDATE SET
           encrypted_blob = excluded.encrypted_blob, updated_at = excluded.updated_at`,
        [shortName, await this.#crypto.encryptString(text), new Date().toISOString()],
      ),
    );
  }

  async deleteCredential(shortName: string) {
    if (!shortName) return;
    await this.#write((db) =>
      db.runAsync("DELETE FROM group_credentials_mirror WHERE short_name = ?", [shortName]),
    );
  }

  async clearAllCredentials() {
    await this.#write((db) => db.runAsync("DELETE FROM group_credentials_mirror"));
  }

  /** Null when there is no row, or none that can be read with the present key. */
  async getCredential(shortName: string): Promise<unknown> {
    if (!shortName) return null;
    const db = await this.#openSharedDb();
    const row = await db.getFirstAsync<{ encrypted_blob: string }>(
      "SELECT encrypted_blob FROM group_credentials_mirror WHERE short_name = ?",
      [shortName],
    );
    const text = await this.#crypto.decryptString(row?.encrypted_blob);
    return parse(text, "credential JSON parse failed:");
  }

  /** Leaves out the rows that cannot be read. */
  async listCredentials() {
    const db = await this.#openSharedDb();
    const rows = await db.getAllAsync<{ short_name: string; encrypted_blob: string }>(
      "SELECT short_name, encrypted_blob FROM group_credentials_mirror",
    );
    const credentials: unknown[] = [];
    let undecryptedCount = 0;
    for (const { short_name, encrypted_blob } of rows) {
      const text = await this.#crypto.decryptString(encrypted_blob);
      if (text === null) {
        undecryptedCount++;
        continue;
      }
      try {
        credentials.push(JSON.parse(text));
      } catch {
        console.warn("[CredentialsMirrorRepository] skip corrupt credential:", short_name);
      }
    }
    if (undecryptedCount > 0) {
      console.warn(
        `[CredentialsMirrorRepository] ${undecryptedCount}/${rows.length} credential(s) failed decrypt — ` +
          "possible AES key change (firstInstallTime reset by uninstall/reinstall?)",
      );
    }
    return credentials;
  }

  async hasAnyCredentials() {
    const db = await this.#openSharedDb();
    return (await db.getFirstAsync("SELECT 1 FROM group_credentials_mirror LIMIT 1")) !== null;
  }

  async savePreferences(preferences: object) {
    const text = JSON.stringify(preferences);
    await this.#write(async (db) =>
      db.runAsync(
        `INSERT INTO preferences_mirror (id, encrypted_blob, updated_at) VALUES (1, ?, ?)
         ON CONFLICT (id) DO UPDATE SET
           encrypted_blob = excluded.encrypted_blob, updated_at = excluded.updated_at`,
        [await this.#crypto.encryptString(text), new Date().toISOString()],
      ),
    );
  }

  async loadPreferences(): Promise<unknown> {
    const db = await this.#openSharedDb();
    const row = await db.getFirstAsync<{ encrypted_blob: string }>(
      "SELECT encrypted_blob FROM preferences_mirror WHERE id = 1",
    );
    const text = await this.#crypto.decryptString(row?.encrypted_blob);
    return parse(text, "prefs JSON parse failed:");
  }

  async clearPreferences() {
    await this.#write((db) => db.runAsync("DELETE FROM preferences_mirror WHERE id = 1"));
  }

  /**
   * Rows of earlier versions have a key that every copy of the program knows. Encrypts them anew and clears away what
   * was left of them and of those before; once for each file, since a restored backup can bring old ones back. Never
   * fails: a damaged database must still be saved, and the next backup tries again.
   */
  async renewRows() {
    await this.#write(async (db) => {
      const mark = await db.getFirstAsync<{ user_version: number }>("PRAGMA user_version");
      if (mark?.user_version === RENEWED) return;
      await db.execAsync("PRAGMA secure_delete = ON");
      for (const table of TABLES) await this.#renewTable(db, table);
      await this.#compactSharedDb();
      await db.execAsync(`PRAGMA user_version = ${RENEWED}`);
    }).catch((error) => {
      console.warn("[CredentialsMirrorRepository] rows keep their old key:", errorMessage(error));
    });
  }

  async #renewTable(db: SQLiteDatabase, table: string) {
    const rows = await db.getAllAsync<{ row: number; blob: string }>(
      `SELECT rowid AS row, encrypted_blob AS blob FROM ${table}`,
    );
    for (const { row, blob } of rows) {
      const renewed = await this.#crypto.renewString(blob);
      if (renewed)
        await db.runAsync(`UPDATE ${table} SET encrypted_blob = ? WHERE rowid = ?`, [renewed, row]);
    }
  }

  /** In the order of the calls: the first one of a process waits longer for the database than those after it. */
  async #write(statement: (db: SQLiteDatabase) => Promise<unknown>) {
    await this.#inTurn(async () => statement(await this.#openSharedDb()));
  }
}

function parse(text: string | null, warning: string): unknown {
  if (text === null) return null;
  try {
    return JSON.parse(text);
  } catch (error) {
    console.warn(`[CredentialsMirrorRepository] ${warning}`, errorMessage(error));
    return null;
  }
}
