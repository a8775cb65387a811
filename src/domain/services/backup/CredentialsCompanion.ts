import type { FileSystem } from "../../../platform/FileSystem.ts";
import type { EncryptedRecord, SecureStore } from "../../../platform/SecureStore.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import type { GroupCredentialsStore } from "../groups/GroupCredentialsStore.ts";
import type { PreferencesService } from "../preferences/PreferencesService.ts";
import { storedText } from "../preferences/storedText.ts";
import { credentialsCompanionOf } from "./backupNames.ts";

type Needs = {
  files: FileSystem;
  secureStore: SecureStore;
  preferences: PreferencesService;
  groupCredentials: GroupCredentialsStore;
};

const STATE_KEY = "savrion_state_v1";
const PREFERENCES_KEY = "qel_preferences_v1";
const GROUPS_KEY = "qel_group_credentials_v1";
const KEYS = [STATE_KEY, PREFERENCES_KEY, GROUPS_KEY] as const;

/** The file beside a backup with what is needed to sign in again: each stored text, encrypted for this user. */
export class CredentialsCompanion {
  readonly #files: FileSystem;
  readonly #secureStore: SecureStore;
  readonly #preferences: PreferencesService;
  readonly #groupCredentials: GroupCredentialsStore;

  constructor({ files, secureStore, preferences, groupCredentials }: Needs) {
    this.#files = files;
    this.#secureStore = secureStore;
    this.#preferences = preferences;
    this.#groupCredentials = groupCredentials;
  }

  /** Null when there is nothing to keep, or nothing can be encrypted: it never holds a text in the clear. */
  async write(mainFile: string) {
    const records: Record<string, EncryptedRecord> = {};
    for (const key of KEYS) {
      const text = await storedText(this.#secureStore, key, "BackupService")();
      const record = text && (await this.#secureStore.encode(text));
      if (record) records[key] = record;
    }
    if (Object.keys(records).length === 0) {
      console.log("[BackupService] No credentials to sidecar");
      return null;
    }
    const address = credentialsCompanionOf(mainFile);
    await this.#files.writeAsStringAsync(address, JSON.stringify(records));
    return address;
  }

  /** Encrypts anew what has a key that others may know. */
  async renew(mainFile: string) {
    const records = Object.entries((await this.read(mainFile)) ?? {});
    const renewed = await Promise.all(
      records.map(async ([key, record]) => [key, await this.#secureStore.renew(record)] as const),
    );
    if (renewed.every(([, record], index) => record === records[index]?.[1])) return;
    const text = JSON.stringify(Object.fromEntries(renewed));
    await this.#files.writeAsStringAsync(credentialsCompanionOf(mainFile), text);
  }

  /** Null when there is none that can be read. */
  async read(mainFile: string): Promise<Record<string, unknown> | null> {
    try {
      return JSON.parse(await this.#files.readAsStringAsync(credentialsCompanionOf(mainFile)));
    } catch {
      return null;
    }
  }

  /** Whether anything was put back. What cannot be read here leaves the present value in place. */
  async restore(mainFile: string) {
    const records = await this.read(mainFile);
    let hasRestored = false;
    for (const key of KEYS) {
      if (records?.[key] === undefined) continue;
      try {
        await this.#restoreKey(key, await this.#secureStore.decode(records[key]));
        hasRestored = true;
      } catch (error) {
        console.warn(`[BackupService] restore key ${key} failed:`, errorMessage(error));
      }
    }
    return hasRestored;
  }

  /** Earlier versions wrote each text in the clear, or the record that it holds. */
  async #restoreKey(key: (typeof KEYS)[number], value: unknown) {
    if (value === null) throw new Error("The record cannot be decrypted here");
    if (key === STATE_KEY) {
      if (typeof value !== "string") throw new Error("The record is no text");
      await this.#secureStore.setItemAsync(key, value);
      return;
    }
    const record = typeof value === "string" ? JSON.parse(value) : value;
    if (key === PREFERENCES_KEY) await this.#preferences.replaceAll(record);
    else await this.#groupCredentials.replaceAll(record);
  }
}
