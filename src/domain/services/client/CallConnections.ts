import { errorMessage } from "../../utils/errorMessage.ts";
import type { GroupCredentialsStore } from "../groups/GroupCredentialsStore.ts";
import type { SavrionCredentials } from "../groups/SavrionCredentials.ts";
import { currentWindowGroup, requireWindowGroup } from "../groups/WindowGroupContext.ts";
import type { PreferencesService } from "../preferences/PreferencesService.ts";
import { path } from "./paths.ts";

/** Where one call goes, and with whose session. */
export type CallConnection = {
  baseUrl: string;
  group: string;
  email: string;
  password: string;
  sessionCookie: string;
  /** The group whose record keeps the session; null for the single connection of the first version. */
  recordName: string | null;
};

export type ClientStores = {
  groupCredentials: GroupCredentialsStore;
  savrionCredentials: SavrionCredentials;
  preferences: PreferencesService;
};

/** Finds the connection of each call afresh, as groups and sessions change while the application runs. */
export class CallConnections {
  readonly #stores: ClientStores;

  constructor(stores: ClientStores) {
    this.#stores = stores;
  }

  /** A group that is not connected gives a connection without an address, never that of another group. */
  async load() {
    return await this.#read(requireWindowGroup());
  }

  /** The same connection as it is stored now; the active group may be another one since. */
  async reload({ recordName }: CallConnection) {
    return await this.#read(recordName);
  }

  /** A session that cannot be stored costs a sign-in later; the call that brought it has been done. */
  async storeCookie({ recordName }: CallConnection, cookie: string) {
    const { groupCredentials, savrionCredentials } = this.#stores;
    const cookieObtainedAt = new Date().toISOString();
    try {
      if (recordName) await groupCredentials.setSessionCookie(recordName, cookie, cookieObtainedAt);
      else await savrionCredentials.save({ sessionCookie: cookie, cookieObtainedAt });
    } catch (error) {
      console.warn("[SavrionClient] storing the session failed:", errorMessage(error));
    }
  }

  /** The session cookie of the calling group, or without a group that of the first version; asks no server. */
  async activeSessionCookie() {
    return (await this.#read(currentWindowGroup())).sessionCookie || null;
  }

  async hasGroupContext() {
    const group = currentWindowGroup();
    return group !== null && Boolean((await this.#read(group)).baseUrl);
  }

  async #read(recordName: string | null): Promise<CallConnection> {
    if (!recordName) return { ...(await this.#stores.savrionCredentials.load()), recordName: null };
    const record = await this.#stores.groupCredentials.get(recordName);
    return {
      baseUrl: record?.base_url ?? "",
      group: recordName,
      email: record?.email ?? "",
      password: record?.password ?? "",
      sessionCookie: record?.session_cookie ?? "",
      recordName,
    };
  }
}

/** The address under which everything of a group lies, without a slash at its end. */
export function groupAddress(baseUrl: string, group: string) {
  return baseUrl.replace(/\/+$/, "") + path`/g/${group}`;
}
