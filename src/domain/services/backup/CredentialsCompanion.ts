import type { FileSystem } from "../../../platform/FileSystem.ts";
import type { EncryptedRecord, SecureStore } from "../../../platform/SecureStore.ts";
import { sanitizeShortName } from "../../db/Database.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { isSameUser } from "../../utils/isSameUser.ts";
import { isValidSavrionBaseUrl } from "../../utils/serverAddress.ts";
import { shareDatabase } from "../../utils/shareDatabase.ts";
import type { GroupConnection, GroupCredentialsStore } from "../groups/GroupCredentialsStore.ts";
import { markOfUser } from "../groups/GroupManager.ts";
import { endGroupWork } from "../groups/WindowGroupContext.ts";
import type { PreferencesService } from "../preferences/PreferencesService.ts";
import { pushRegistration } from "../preferences/pushPreferences.ts";
import { storedText } from "../preferences/storedText.ts";
import { copyOfGroup, deriveSidecarUri } from "./backupNames.ts";
import { findOwner } from "./databaseFiles.ts";

type Needs = {
  files: FileSystem;
  secureStore: SecureStore;
  preferences: PreferencesService;
  groupCredentials: GroupCredentialsStore;
};

const STATE_KEY = "savrion_state_v1";
const PREFERENCES_KEY = "qel_preferences_v1";
const GROUPS_KEY = "qel_group_credentials_v1";
const CREDS_SECURESTORE_KEYS = [STATE_KEY, PREFERENCES_KEY, GROUPS_KEY] as const;
type Key = (typeof CREDS_SECURESTORE_KEYS)[number];
type Records = Record<string, unknown>;

/** The members that matter here, of whichever record. */
type Content = {
  baseUrl?: string;
  updateHostOverride?: string | null;
  groups?: Record<string, Partial<GroupConnection> | null> | null;
};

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
  async writeCredentialsSidecar(mainFile: string) {
    const records: Record<string, EncryptedRecord> = {};
    for (const key of CREDS_SECURESTORE_KEYS) {
      const text = await storedText(this.#secureStore, key, "BackupService")();
      const record = text && (await this.#secureStore.encode(text));
      if (record) records[key] = record;
    }
    if (Object.keys(records).length === 0) {
      console.log("[BackupService] No credentials to sidecar");
      return null;
    }
    const address = deriveSidecarUri(mainFile);
    await this.#files.writeAsStringAsync(address, JSON.stringify(records));
    return address;
  }

  /** Encrypts anew what has a key that others may know; what they could have put there stays behind. */
  async renew(mainFile: string) {
    const records = (await this.readCredentialsSidecar(mainFile)) ?? {};
    let hasRenewed = false;
    for (const key of CREDS_SECURESTORE_KEYS) {
      const record = records[key];
      if (await this.#secureStore.isOwn(record)) continue;
      // Texts in the clear are for other computers too, so they stay as they are.
      const text = await this.#secureStore.decode(record);
      if (text === record || typeof text !== "string") continue;
      records[key] = await this.#secureStore.encode(JSON.stringify(withoutStrangers(key, JSON.parse(text))));
      hasRenewed = true;
    }
    if (!hasRenewed) return;
    await this.#files.writeAsStringAsync(deriveSidecarUri(mainFile), JSON.stringify(records));
  }

  /** Null when there is none that can be read. */
  async readCredentialsSidecar(mainFile: string): Promise<Records | null> {
    try {
      return JSON.parse(await this.#files.readAsStringAsync(deriveSidecarUri(mainFile)));
    } catch {
      return null;
    }
  }

  /** The groups whose sign-ins a restore leaves as they are, though the backup has another user's data for them. */
  async findGroupsOfOthers(mainFile: string, { leavesSignIns }: { leavesSignIns: boolean }) {
    const content = await this.#readGroups(mainFile);
    if (content) return leavesSignIns ? await this.#findGroupsOfOthers(content) : [];
    // From another computer. The data tell themselves whose they are.
    const found: string[] = [];
    for (const { short_name, user_id_on_server: userId } of await this.#groupCredentials.list()) {
      const owner = await findOwner(copyOfGroup(mainFile, sanitizeShortName(short_name)));
      if (owner && userId && owner !== markOfUser(userId)) found.push(short_name);
    }
    return found;
  }

  async #findGroupsOfOthers({ groups }: Content) {
    const saved = Object.entries(groups ?? {});
    const present = await this.#groupCredentials.list();
    const isOfOther = (connection: GroupConnection) =>
      saved.some(
        ([name, user]) => shareDatabase(name, connection.short_name) && !isSameUser(user ?? {}, connection),
      );
    return present.filter(isOfOther).map(({ short_name }) => short_name);
  }

  /** Whether the backup has sign-ins that this computer can read: a restore puts them in the place of the present ones. */
  async hasSignIns(mainFile: string) {
    return (await this.#readGroups(mainFile)) !== null;
  }

  /** The groups that are connected once the backup was restored. */
  async findGroupsAfterRestore(mainFile: string) {
    const content = await this.#readGroups(mainFile);
    if (content) return Object.keys(content.groups ?? {});
    return (await this.#groupCredentials.list()).map(({ short_name }) => short_name);
  }

  async #readGroups(mainFile: string) {
    const records = await this.readCredentialsSidecar(mainFile);
    return await this.#readContent(GROUPS_KEY, records?.[GROUPS_KEY] ?? null).catch(() => null);
  }

  /**
   * The records for the next process: those of earlier versions are in the clear. Null while nothing can be encrypted;
   * what is put back then would not outlive this process either.
   */
  async seal(records: Records | null) {
    return await this.#secureStore.encode(JSON.stringify(records));
  }

  async unseal(sealed: EncryptedRecord | null): Promise<Records | null> {
    try {
      return JSON.parse(String(await this.#secureStore.decode(sealed)));
    } catch (error) {
      console.warn("[BackupService] The sign-ins of a restore cannot be read:", errorMessage(error));
      return null;
    }
  }

  /** Whether anything was put back. What cannot be read here leaves the present value in place. */
  async restoreCredentialsState(records: Records | null) {
    let hasRestored = false;
    for (const key of CREDS_SECURESTORE_KEYS) {
      if (records?.[key] === undefined) continue;
      try {
        await this.#restoreKey(key, records[key]);
        hasRestored = true;
      } catch (error) {
        console.warn(`[BackupService] restore key ${key} failed:`, errorMessage(error));
      }
    }
    return hasRestored;
  }

  /** Earlier versions wrote each text in the clear, or what it holds. */
  async #readContent(key: Key, record: unknown): Promise<Content> {
    const value = await this.#secureStore.decode(record);
    if (value === null) throw new Error("The record cannot be decrypted here");
    if (key === STATE_KEY && typeof value !== "string") throw new Error("The record is no text");
    const stored = typeof value === "string" ? JSON.parse(value) : value;
    return (await this.#secureStore.isOwn(record)) ? stored : withoutStrangers(key, stored);
  }

  async #restoreKey(key: Key, record: unknown) {
    const content = await this.#readContent(key, record);
    if (key === STATE_KEY) await this.#secureStore.setItemAsync(key, JSON.stringify(content));
    else if (key === GROUPS_KEY) {
      const others = await this.#findGroupsOfOthers(content);
      await this.#preferences.change(({ replacedUsersOf }) => ({
        replacedUsersOf: [...replacedUsersOf, ...others],
      }));
      await this.#groupCredentials.replaceAll(content);
      others.forEach(endGroupWork);
    } else {
      const present = await this.#preferences.load();
      const { updateHostOverride } = present;
      await this.#preferences.replaceAll({ updateHostOverride, ...content, ...pushRegistration(present) });
    }
  }
}

/**
 * The content without the servers that somebody else could have written into it: passwords go to the one, and updates
 * come from the other.
 */
function withoutStrangers(key: Key, content: Content) {
  if (key === PREFERENCES_KEY) {
    const { updateHostOverride: _, ...others } = content;
    return others;
  }
  if (key === STATE_KEY) return isKnownServer(content.baseUrl) ? content : {};
  const groups = Object.entries(content.groups ?? {}).filter(([, connection]) =>
    isKnownServer(connection?.base_url),
  );
  return { ...content, groups: Object.fromEntries(groups) };
}

/** A connection without an address has the service's own. */
function isKnownServer(address: string | null | undefined) {
  return !address || isValidSavrionBaseUrl(address);
}
