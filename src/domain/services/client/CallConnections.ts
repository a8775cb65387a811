import { errorMessage } from "../../utils/errorMessage.ts";
import type { GroupConnection, GroupCredentialsStore } from "../groups/GroupCredentialsStore.ts";
import type { SavrionCredentials } from "../groups/SavrionCredentials.ts";
import { currentWindowGroup, requireWindowGroup } from "../groups/WindowGroupContext.ts";
import type { PreferencesService } from "../preferences/PreferencesService.ts";
import { path, withoutSlash } from "./paths.ts";

/** Where one call goes, and with whose session. */
export type CallConnection = {
  baseUrl: string;
  group: string;
  email: string;
  password: string;
  sessionCookie: string;
};

export type ClientStores = {
  groupCredentials: GroupCredentialsStore;
  savrionCredentials: SavrionCredentials;
  preferences: PreferencesService;
};

type Renewal = {
  cookie: string;
  obtainedAt: string;
  /** The stored cookies that it takes the place of. Any other has come with a new sign-in, and counts. */
  replaces: Set<string>;
};

const STORE_PAUSE_MS = 1000;

/** Finds the connection of each call afresh, as groups and sessions change while the application runs. */
export class CallConnections {
  readonly #stores: ClientStores;
  /** By group, what answers have renewed and the disk doesn't have yet. */
  readonly #renewals = new Map<string, Renewal>();

  constructor(stores: ClientStores) {
    this.#stores = stores;
  }

  async loadActive() {
    const connection = await this.ofGroup(requireWindowGroup());
    // It may be that of the group's next user by now.
    requireWindowGroup();
    return connection;
  }

  /** A group that is not connected gives a connection without an address, never that of another group. */
  async ofGroup(group: string): Promise<CallConnection> {
    const record = await this.#stores.groupCredentials.get(group);
    const stored = record?.session_cookie ?? "";
    const renewal = this.#renewals.get(group);
    return {
      baseUrl: record?.base_url ?? "",
      group,
      email: record?.email ?? "",
      password: record?.password ?? "",
      sessionCookie: renewal?.replaces.has(stored) ? renewal.cookie : stored,
    };
  }

  /**
   * The next call goes with the new cookie. Some servers send one with each answer, so the disk gets only the newest
   * of a second.
   */
  async persistCookie({ group, email }: CallConnection, cookie: string) {
    const stored = await this.#stores.groupCredentials.get(group);
    // An answer to the login before would bring that account back.
    if (stored?.email !== email) return;
    const { session_cookie } = stored;
    const renewal = this.#renewals.get(group);
    const replaces = renewal?.replaces.has(session_cookie) ? renewal.replaces : new Set([session_cookie]);
    this.#renewals.set(group, { cookie, obtainedAt: new Date().toISOString(), replaces });
    if (!renewal) this.#storeLater(group);
  }

  /** For the end of the application, which doesn't wait for the second to pass. */
  async storeRenewedCookies() {
    await Promise.all([...this.#renewals.keys()].map((group) => this.#store(group)));
  }

  /** The session cookie of the calling group, or without a group that of the first version; asks no server. */
  async activeSessionCookie() {
    const group = currentWindowGroup();
    const { sessionCookie } = await (group ? this.ofGroup(group) : this.#stores.savrionCredentials.load());
    return sessionCookie || null;
  }

  /** Of the calling group, without a slash at its end. */
  async serverAddress() {
    return withoutSlash((await this.loadActive()).baseUrl);
  }

  async hasGroupContext() {
    const group = currentWindowGroup();
    return group !== null && Boolean((await this.ofGroup(group)).baseUrl);
  }

  #storeLater(group: string) {
    setTimeout(() => this.#store(group), STORE_PAUSE_MS);
  }

  /** A session that cannot be stored costs a sign-in later; the call that brought it has been done. */
  async #store(group: string) {
    const renewal = this.#renewals.get(group);
    if (!renewal) return;
    const { cookie, obtainedAt, replaces } = renewal;
    replaces.add(cookie);
    const isReplaced = ({ session_cookie }: GroupConnection) => replaces.has(session_cookie);
    try {
      await this.#stores.groupCredentials.setSessionCookie(group, cookie, obtainedAt, isReplaced);
    } catch (error) {
      console.warn("[SavrionClient] storing the session failed:", errorMessage(error));
    }
    if (this.#renewals.get(group) === renewal) this.#renewals.delete(group);
    else this.#storeLater(group);
  }
}

/** The address under which everything of a group lies, without a slash at its end. */
export function groupAddress(baseUrl: string, group: string) {
  return withoutSlash(baseUrl) + path`/g/${group}`;
}
