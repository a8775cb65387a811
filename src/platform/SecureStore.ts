import { mkdir, readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { StringEncryption } from "./Host.ts";
import { replaceFile } from "./replaceFile.ts";

export type EncryptedRecord = { enc: string };

type Options = {
  /** Without a folder the store lives in memory only. */
  dataFolder: string | undefined;
  encryption: () => StringEncryption;
};

/** Small texts that only this user can read, kept in one file. */
export class SecureStore {
  readonly #folder: string | undefined;
  readonly #findEncryption: () => StringEncryption;
  #encryption: StringEncryption | null = null;
  #opening: Promise<void> | null = null;
  #lastChange: Promise<void> = Promise.resolve();

  /** What the file holds, key by key; texts of old files stand there in the clear until the next rewrite. */
  #records = new Map<string, unknown>();
  /** Texts set while nothing can be encrypted. They end with the process, and the file keeps what it had. */
  readonly #unwritable = new Map<string, string>();
  #fileIsDamaged = false;

  constructor({ dataFolder, encryption }: Options) {
    this.#folder = dataFolder;
    this.#findEncryption = encryption;
  }

  /** The text as it was set, null when there is none; a record that cannot be decrypted is an error. */
  async getItemAsync(key: string): Promise<unknown> {
    await this.#open();
    return this.#unwritable.get(key) ?? this.decode(this.#records.get(key) ?? null);
  }

  async setItemAsync(key: string, value: string) {
    await this.#change(async () => {
      const record = await this.encode(value);
      if (record) this.#records.set(key, record);
      else this.#unwritable.set(key, value);
    });
  }

  async deleteItemAsync(key: string) {
    await this.#change(async () => {
      this.#records.delete(key);
      this.#unwritable.delete(key);
    });
  }

  /** The form in which a text may lie in a file; null while nothing can be encrypted. */
  async encode(text: string): Promise<EncryptedRecord | null> {
    await this.#open();
    return this.#encryption && encrypt(this.#encryption, text);
  }

  /** Gives back what is not encrypted as it is; an encrypted record is null while nothing can be decrypted. */
  async decode(record: unknown): Promise<unknown> {
    await this.#open();
    if (!isEncrypted(record)) return record;
    return this.#encryption ? this.#encryption.decrypt(Buffer.from(record.enc, "base64")) : null;
  }

  /** Whether nobody but this user can have written the record: it has the key of today. */
  async isOwn(record: unknown) {
    await this.#open();
    return isEncrypted(record) && this.#encryption?.isOutdated(Buffer.from(record.enc, "base64")) === false;
  }

  #change(apply: () => Promise<void>) {
    const change = this.#lastChange.then(async () => {
      await this.#open();
      await apply();
      await this.#rewriteFile();
    });
    this.#lastChange = change.catch(() => {});
    return change;
  }

  #open() {
    this.#opening ??= this.#load();
    return this.#opening;
  }

  async #load() {
    this.#encryption = this.#availableEncryption();
    if (!this.#folder) return;
    try {
      const stored: unknown = JSON.parse(await readFile(this.#file(this.#folder), "utf8"));
      if (typeof stored !== "object" || stored === null || Array.isArray(stored)) {
        throw new Error("The file holds no records");
      }
      this.#records = new Map(Object.entries(stored));
    } catch (error) {
      if (isMissingFile(error)) return;
      console.error("[SecureStore] The stored records cannot be read:", error);
      this.#fileIsDamaged = true;
    }
    this.#renewRecords();
  }

  #renewRecords() {
    let hasRenewed = false;
    for (const [key, record] of this.#records) {
      const renewed = this.#encryption ? renew(this.#encryption, record) : record;
      if (renewed === record) continue;
      this.#records.set(key, renewed);
      hasRenewed = true;
    }
    if (!hasRenewed) return;
    this.#change(async () => {}).catch((error) => {
      console.warn("[SecureStore] The records keep their old key until the next change:", error);
    });
  }

  #availableEncryption() {
    try {
      const encryption = this.#findEncryption();
      if (encryption.isAvailable()) return encryption;
    } catch (error) {
      console.warn("[SecureStore] String encryption cannot be reached:", error);
    }
    return null;
  }

  async #rewriteFile() {
    if (!this.#folder) return;
    const file = this.#file(this.#folder);
    if (this.#encryption) {
      for (const [key, record] of this.#records) {
        if (typeof record === "string") this.#records.set(key, encrypt(this.#encryption, record));
      }
    }
    await mkdir(this.#folder, { recursive: true });
    if (this.#fileIsDamaged) {
      await rename(file, `${file}.bad-${Date.now()}`);
      this.#fileIsDamaged = false;
    }
    const text = JSON.stringify(Object.fromEntries(this.#records));
    await replaceFile(file, (temporaryFile) => writeFile(temporaryFile, text, { mode: 0o600 }));
  }

  #file(folder: string) {
    return join(folder, "secure-store.json");
  }
}

function encrypt(encryption: StringEncryption, text: string): EncryptedRecord {
  return { enc: Buffer.from(encryption.encrypt(text)).toString("base64") };
}

function renew(encryption: StringEncryption, record: unknown) {
  if (!isEncrypted(record)) return record;
  const bytes = Buffer.from(record.enc, "base64");
  if (!encryption.isOutdated(bytes)) return record;
  try {
    return encrypt(encryption, encryption.decrypt(bytes));
  } catch {
    // Whoever asks for the text learns that it cannot be read.
    return record;
  }
}

function isEncrypted(record: unknown): record is EncryptedRecord {
  return typeof record === "object" && record !== null && "enc" in record && typeof record.enc === "string";
}

function isMissingFile(error: unknown) {
  return error instanceof Error && "code" in error && error.code === "ENOENT";
}
