import { AsyncLocalStorage } from "node:async_hooks";
import { mkdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { backup, DatabaseSync, type SQLInputValue, type StatementSync } from "node:sqlite";
import { setTimeout as sleep } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import { BackgroundCalls } from "./BackgroundCalls.ts";
import type { DatabaseProcess } from "./databaseProcess.ts";
import { makeAllPrivate } from "./makePrivate.ts";
import { flush } from "./replaceFile.ts";

export type SQLiteValue = string | number | bigint | boolean | Uint8Array | null | undefined;

/** The values of the "?" placeholders in their order; a single value needs no list. */
export type SQLiteParameters = readonly SQLiteValue[] | SQLiteValue;

export type RunResult = { lastInsertRowId: number; changes: number };

// A process that was just killed may hold its locks a moment longer.
const LOCK_TIMEOUT_MS = 5000;

/** For what reads or writes all of a file, which would hold up everything else for seconds. */
const wholeFiles = new BackgroundCalls<DatabaseProcess>(new URL("databaseProcess.ts", import.meta.url), {
  isTrusted: true,
});
const WHOLE_FILE_LIMIT_MS = 30 * 60_000;
const FLUSH_PERIOD_MS = 20;

/** The damage of a database that was opened and never used. */
export const NO_TABLES = "no tables";
/** The engine's words for a file that is missing, or that this account must not open; its data may be sound. */
export const NOT_OPENED = "unable to open database file";

/** The databases of one folder; each file has one connection in the whole process. */
export class SQLite {
  readonly #folder: string | undefined;
  readonly #connections = new Map<string, SQLiteDatabase>();

  /** Without a folder every database lives in memory only. */
  constructor({ folder }: { folder: string | undefined }) {
    this.#folder = folder;
  }

  async openDatabaseAsync(name: string): Promise<SQLiteDatabase> {
    const connected = this.#connections.get(name);
    if (connected) return connected;
    if (this.#folder) mkdirSync(this.#folder, { recursive: true });
    const engine = new DatabaseSync(this.#path(name), {
      timeout: LOCK_TIMEOUT_MS,
      // Tables of other versions may have their defaults in double quotes, and could not be rebuilt without this.
      enableDoubleQuotedStringLiterals: true,
    });
    if (this.#folder) makeAllPrivate(this.#folder);
    const database = new SQLiteDatabase({
      name,
      engine,
      onClose: () => {
        if (this.#connections.get(name) === database) this.#connections.delete(name);
      },
    });
    this.#connections.set(name, database);
    return database;
  }

  async deleteDatabaseAsync(name: string) {
    const closed = this.#connections.get(name)?.closeAsync();
    if (this.#folder) {
      // In the same moment: whoever opened the file in between would write into one that is no longer there.
      for (const ending of ["", "-wal", "-shm"]) rmSync(this.#path(name) + ending, { force: true });
    }
    await closed;
  }

  /** Writes the whole file anew, without remains of what was deleted; nobody else may write it meanwhile. */
  async compactDatabaseAsync(name: string) {
    // In memory no remains outlive the process.
    if (this.#folder) await wholeFiles.call(WHOLE_FILE_LIMIT_MS, "compact", this.#path(name));
  }

  #path(name: string) {
    return this.#folder ? join(this.#folder, name) : ":memory:";
  }
}

/** Far more than the application has; a text that is put together from data would otherwise fill the memory. */
const MAX_STATEMENTS = 1000;

type Transaction = { end: Promise<void>; followUps: (() => void)[] };

type Connection = { name: string; engine: DatabaseSync; onClose: () => void };

/** One open database. A statement runs to its end in the moment of the call, in the order of the calls. */
export class SQLiteDatabase {
  readonly name: string;
  readonly #engine: DatabaseSync;
  readonly #onClose: () => void;
  readonly #ownTransaction = new AsyncLocalStorage<Transaction>();
  /** To compile a statement takes ten times as long as to run it. */
  readonly #statements = new Map<string, StatementSync>();
  #transaction: Transaction | null = null;

  constructor({ name, engine, onClose }: Connection) {
    this.name = name;
    this.#engine = engine;
    this.#onClose = onClose;
  }

  get isOpen() {
    return this.#engine.isOpen;
  }

  /** Whether the code that asks runs as a part of a transaction of this database. */
  get isInOwnTransaction() {
    return this.#transaction !== null && this.#transaction === this.#ownTransaction.getStore();
  }

  /** Runs any number of statements that take no parameters. */
  async execAsync(sql: string) {
    await this.#run(() => this.#engine.exec(sql));
  }

  async runAsync(sql: string, parameters: SQLiteParameters = []): Promise<RunResult> {
    return this.#run(() => {
      const { lastInsertRowid, changes } = this.#prepare(sql).run(...bindable(parameters));
      return { lastInsertRowId: Number(lastInsertRowid), changes: Number(changes) };
    });
  }

  async getAllAsync<Row = Record<string, unknown>>(
    sql: string,
    parameters: SQLiteParameters = [],
  ): Promise<Row[]> {
    return this.#run(() => this.#prepare(sql).all(...bindable(parameters)) as Row[]);
  }

  async getFirstAsync<Row = Record<string, unknown>>(
    sql: string,
    parameters: SQLiteParameters = [],
  ): Promise<Row | null> {
    return this.#run(() => (this.#prepare(sql).get(...bindable(parameters)) as Row) ?? null);
  }

  /**
   * Keeps all that the task writes, or nothing when it fails. Everybody else's statements wait for the end, so
   * the task may only wait for this database and for nobody who needs it. Within a transaction the task is a part
   * of that one.
   */
  async withTransactionAsync<Result>(task: () => Promise<Result>): Promise<Result> {
    return this.#run(async () => {
      if (this.#transaction) return await task();
      this.#engine.exec("BEGIN TRANSACTION");
      const { promise: end, resolve: finish } = Promise.withResolvers<void>();
      const transaction: Transaction = { end, followUps: [] };
      this.#transaction = transaction;
      try {
        const result = await this.#ownTransaction.run(transaction, task);
        this.#engine.exec("COMMIT");
        for (const followUp of transaction.followUps) followUp();
        return result;
      } catch (error) {
        this.#rollBack();
        throw error;
      } finally {
        this.#transaction = null;
        finish();
      }
    });
  }

  /** For what can't be undone: it happens once the own transaction is kept, without one at once. */
  whenKept(followUp: () => void) {
    if (this.isInOwnTransaction) this.#transaction?.followUps.push(followUp);
    else followUp();
  }

  /** A transaction that is under way fails and leaves nothing. */
  async closeAsync() {
    this.#onClose();
    this.#statements.clear();
    this.#engine.close();
  }

  #prepare(sql: string) {
    let statement = this.#statements.get(sql);
    if (!statement) {
      if (this.#statements.size === MAX_STATEMENTS) this.#statements.clear();
      statement = this.#engine.prepare(sql);
      this.#statements.set(sql, statement);
    }
    return statement;
  }

  async #run<Result>(statement: () => Result): Promise<Awaited<Result>> {
    while (this.#transaction && !this.isInOwnTransaction) {
      await this.#transaction.end;
    }
    return await statement();
  }

  #rollBack() {
    // Closing the database, a full disk and some other failures have already ended the transaction.
    if (this.#engine.isOpen && this.#engine.isTransaction) this.#engine.exec("ROLLBACK");
  }
}

/**
 * Copies a database with all that is committed, also what still stands in its write-ahead log, while others go on
 * reading and writing it.
 */
export async function copyDatabase({ from, to }: { from: string; to: string }) {
  // On a connection of its own the engine copies one consistent state and keeps no statement waiting.
  const source = openExisting(from);
  try {
    const copy = backup(source, to, { rate: 2 ** 31 - 1 });
    // All at once in the end, a large copy would keep the disk from those who save a row meanwhile. Opening it once more
    // takes its locks away, but nobody else knows of it yet.
    while (await Promise.race([copy.then(() => false), sleep(FLUSH_PERIOD_MS, true)])) {
      await flush(to).catch(() => {});
    }
  } finally {
    source.close();
  }
}

/**
 * What is wrong with a database, null when nothing. One without rows in the table is none of ours. Fails when nobody can
 * look, as after an update: that says nothing of the file.
 */
export async function findDamage(path: string, { table }: { table: string }) {
  return await wholeFiles.call(WHOLE_FILE_LIMIT_MS, "inspect", path, table);
}

/** Whether one of the tables has a row; no matter how many, this takes a moment. Fails like `findDamage`. */
export async function holdsRows(path: string, tables: readonly string[]) {
  return await wholeFiles.call(WHOLE_FILE_LIMIT_MS, "lookForRows", path, tables);
}

/** The text that a query finds first; null when it finds none, or the file is no database. Fails like `findDamage`. */
export async function findText(path: string, sql: string) {
  return await wholeFiles.call(WHOLE_FILE_LIMIT_MS, "lookForText", path, sql);
}

/** Opening by the path alone would create a missing file. */
export function openExisting(path: string) {
  const address = pathToFileURL(path);
  address.search = "mode=rw";
  return new DatabaseSync(address, { timeout: LOCK_TIMEOUT_MS });
}

function bindable(parameters: SQLiteParameters): SQLInputValue[] {
  const values: readonly SQLiteValue[] = isList(parameters) ? parameters : [parameters];
  return values.map((value) => {
    if (value === undefined) return null;
    if (typeof value === "boolean") return Number(value);
    // The engine takes every number for a fraction, and a text column would keep 5 as "5.0".
    return Number.isSafeInteger(value) ? BigInt(value as number) : value;
  });
}

function isList(parameters: SQLiteParameters): parameters is readonly SQLiteValue[] {
  return Array.isArray(parameters);
}
