import type { FileSystem } from "../../../platform/FileSystem.ts";
import type { SQLite } from "../../../platform/SQLite.ts";
import { companionOf, credentialsCompanionOf } from "./backupNames.ts";
import { databasesFolder } from "./databaseFiles.ts";

const TABLES = ["dialogs", "messages", "documents", "tags"] as const;

type Needs = { files: FileSystem; sqlite: SQLite };

/** Tells what a backup holds. It counts in temporary copies, because opening a database writes beside it. */
export class BackupPreview {
  readonly #files: FileSystem;
  readonly #sqlite: SQLite;

  constructor({ files, sqlite }: Needs) {
    this.#files = files;
    this.#sqlite = sqlite;
  }

  /** A backup with groups is counted in their databases only. What cannot be counted is 0. */
  async count(backupUri: string) {
    const counts = { dialogs: 0, messages: 0, documents: 0, tags: 0 };
    for (const [index, source] of (await this.#sources(backupUri)).entries()) {
      const copy = `peek_${Date.now()}_${index}.db`;
      try {
        await this.#files.copyAsync({ from: source, to: databasesFolder(this.#files) + copy });
        const db = await this.#sqlite.openDatabaseAsync(copy);
        for (const table of TABLES) {
          const row = await db
            .getFirstAsync<{ count: number }>(`SELECT COUNT(*) AS count FROM ${table}`)
            .catch(() => null);
          counts[table] += row?.count ?? 0;
        }
      } finally {
        await this.#sqlite.deleteDatabaseAsync(copy).catch(() => {});
      }
    }
    const { exists: hasCredentials } = await this.#files.getInfoAsync(credentialsCompanionOf(backupUri));
    return { ...counts, hasCredentials };
  }

  async #sources(backupUri: string) {
    const folder = backupUri.slice(0, backupUri.lastIndexOf("/") + 1);
    const groupStart = companionOf(backupUri.slice(folder.length), "_group_");
    const names = await this.#files.readDirectoryAsync(folder).catch(() => []);
    const groups = names.filter((name) => name.startsWith(groupStart) && name.endsWith(".db"));
    return groups.length > 0 ? groups.map((name) => folder + name) : [backupUri];
  }
}
