import { isDeepStrictEqual } from "node:util";
import type { SecureStore } from "../../../platform/SecureStore.ts";
import type { CredentialsMirrorRepository } from "../../repositories/CredentialsMirrorRepository.ts";
import { createQueue } from "../../utils/createQueue.ts";
import { cutName } from "../../utils/cutName.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { maskedEmail } from "../../utils/maskedEmail.ts";
import { cookieAge, isCookieFresh } from "../../utils/sessionCookie.ts";
import { DEFAULT_BASE_URL } from "../../utils/settings.ts";
import { storedText } from "../preferences/storedText.ts";

/** How a group on this computer reaches its server. Times are ISO texts. */
export type GroupConnection = {
  short_name: string;
  display_name: string;
  base_url: string;
  email: string;
  password: string;
  user_id_on_server: number | null;
  user_name: string | null;
  user_is_admin: 1 | 0 | boolean | null;
  user_role: string | { name: string } | null;
  session_cookie: string;
  cookie_obtained_at: string | null;
  added_at: string;
  last_used_at: string | null;
};

/** A connection as screens may see it: without the password. */
export type DisplayedConnection = GroupConnection & { has_password: boolean };

type Changes = { [Field in keyof GroupConnection]?: GroupConnection[Field] | null };
/** Whether a change still concerns the connection that is stored now. */
type IsMeant = (stored: GroupConnection) => boolean;
type Connections = Map<string, GroupConnection>;
type StoredState<Members> = { groups?: Record<string, Members> | null } | null;

type Needs = {
  secureStore: SecureStore;
  mirror: CredentialsMirrorRepository;
  /** The known user of a connection is called otherwise now, or has got other rights. */
  onUserChange?: () => void;
};

const KEY = "qel_group_credentials_v1";

/** The connections of all groups on this computer. */
export class GroupCredentialsStore {
  readonly #secureStore: SecureStore;
  readonly #mirror: CredentialsMirrorRepository;
  readonly #onUserChange: () => void;
  readonly #readText: () => Promise<string | null>;
  readonly #inTurn = createQueue();

  constructor({ secureStore, mirror, onUserChange = () => {} }: Needs) {
    this.#secureStore = secureStore;
    this.#mirror = mirror;
    this.#onUserChange = onUserChange;
    this.#readText = storedText(secureStore, KEY, "GroupCredentialsStore");
  }

  async get(shortName: string | null | undefined): Promise<GroupConnection | null> {
    if (!shortName) return null;
    return (await this.#read()).get(shortName) ?? null;
  }

  async has(shortName: string | null | undefined) {
    return (await this.get(shortName)) !== null;
  }

  /** In the order of their names. */
  async list() {
    const connections = [...(await this.#read()).values()];
    return connections.sort((a, b) => collator.compare(nameOf(a), nameOf(b)));
  }

  /** The same, but connections that are stored and can't be read are an error. */
  async listOrFail() {
    const text = await this.#secureStore.getItemAsync(KEY);
    if (typeof text === "string") JSON.parse(text);
    return await this.list();
  }

  /** For the windows, which get neither the password nor the session. */
  async listForDisplay(): Promise<DisplayedConnection[]> {
    const connections = await this.list();
    return connections.map((connection) => ({
      ...connection,
      password: "",
      session_cookie: "",
      has_password: Boolean(connection.password),
    }));
  }

  /** Creates the connection, or changes the members that `changes` carries: null sets one back to its default. */
  async upsert(shortName: string, changes: Changes): Promise<GroupConnection> {
    if (!shortName) throw new Error("short_name required");
    return await this.#inTurn(async () => {
      const connections = await this.#read();
      return await this.#put(connections, shortName, { ...connections.get(shortName), ...changes });
    });
  }

  /** Changes a connection that exists: what arrives for a group removed meanwhile must not bring it back. */
  async update(shortName: string, changes: Changes, isMeant: IsMeant = () => true) {
    return await this.#inTurn(async () => {
      const connections = await this.#read();
      const connection = connections.get(shortName);
      if (!connection || !isMeant(connection)) return null;
      const changed = await this.#put(connections, shortName, { ...connection, ...changes });
      // Whoever shows a group without a known user signs in, and learns it so.
      const wasKnown = connection.user_id_on_server !== null;
      if (wasKnown && !isDeepStrictEqual(userOf(changed), userOf(connection))) this.#onUserChange();
      return changed;
    });
  }

  async setSessionCookie(
    shortName: string,
    cookie: string,
    obtainedAt = new Date().toISOString(),
    isMeant?: IsMeant,
  ) {
    const changes = { session_cookie: cookie, cookie_obtained_at: obtainedAt };
    return await this.update(shortName, changes, isMeant);
  }

  /** Notes that the group was made the active one. */
  async touch(shortName: string) {
    await this.#inTurn(async () => {
      const connections = await this.#read();
      const connection = connections.get(shortName);
      if (!connection) return;
      connection.last_used_at = new Date().toISOString();
      await this.#write(connections);
      this.#mirrorLater("upsert", () => this.#mirror.upsertCredential(shortName, connection));
    });
  }

  async delete(shortName: string) {
    await this.#inTurn(async () => {
      const connections = await this.#read();
      if (!connections.delete(shortName)) return;
      await this.#write(connections);
      this.#mirrorLater("delete", () => this.#mirror.deleteCredential(shortName));
    });
  }

  async clear() {
    await this.#inTurn(async () => {
      await this.#secureStore.deleteItemAsync(KEY);
      this.#mirrorLater("clear", () => this.#mirror.clearAllCredentials());
    });
  }

  /** Puts the connections of a backup in the place of all present ones; answers how many there are now. */
  async replaceAll(state: StoredState<Changes | null>) {
    const connections: Connections = new Map();
    for (const [shortName, members] of groupsOf(state)) {
      try {
        connections.set(shortName, makeConnection({ ...members, short_name: shortName }));
      } catch (error) {
        console.warn("[GroupCredentialsStore] replaceAll skip invalid:", shortName, errorMessage(error));
      }
    }
    await this.#inTurn(() => this.#write(connections));
    try {
      await this.#mirror.clearAllCredentials();
      for (const [shortName, connection] of connections) {
        await this.#mirror.upsertCredential(shortName, connection);
      }
    } catch (error) {
      console.warn("[GroupCredentialsStore] replaceAll mirror sync failed:", errorMessage(error));
    }
    return connections.size;
  }

  async isCookieFresh(shortName: string) {
    const connection = await this.get(shortName);
    return isCookieFresh(connection?.session_cookie, connection?.cookie_obtained_at);
  }

  /** For the log: no passwords, no cookies. */
  async debugSummary() {
    const connections = await this.list();
    return connections.map((connection) => ({
      short_name: connection.short_name,
      display_name: connection.display_name,
      base_url: connection.base_url,
      email: maskedEmail(connection.email),
      hasPassword: Boolean(connection.password),
      hasCookie: Boolean(connection.session_cookie),
      cookieAge: cookieAge(connection.cookie_obtained_at),
      last_used_at: connection.last_used_at,
    }));
  }

  async #put(connections: Connections, shortName: string, members: Changes) {
    const connection = makeConnection({ ...members, short_name: shortName });
    connections.set(shortName, connection);
    await this.#write(connections);
    this.#mirrorLater("upsert", () => this.#mirror.upsertCredential(shortName, connection));
    return connection;
  }

  async #read(): Promise<Connections> {
    const text = await this.#readText();
    if (!text) return new Map();
    try {
      const state: StoredState<GroupConnection> = JSON.parse(text);
      if (typeof state !== "object" || state === null) throw new Error("The stored value is no object");
      const connections = groupsOf(state).filter(([, connection]) => connection);
      return new Map(
        connections.map(([shortName, connection]) => [
          cutName(shortName),
          checkNames({ ...connection, short_name: shortName }),
        ]),
      );
    } catch (error) {
      console.error("[GroupCredentialsStore] Коррапт, сбрасываем:", errorMessage(error));
      return new Map();
    }
  }

  async #write(connections: Connections) {
    const text = JSON.stringify({ groups: Object.fromEntries(connections) });
    await this.#secureStore.setItemAsync(KEY, text);
  }

  /** The copy in the database is not waited for: the stored connection is the one that counts. */
  #mirrorLater(what: "upsert" | "delete" | "clear", copy: () => Promise<void>) {
    copy().catch((error) => {
      console.warn(`[GroupCredentialsStore] mirror ${what} failed (non-fatal):`, errorMessage(error));
    });
  }
}

const collator = new Intl.Collator("ru", { sensitivity: "base" });

function nameOf(connection: GroupConnection) {
  return connection.display_name || connection.short_name;
}

/** What the windows show of the user, and go by. */
function userOf({ user_id_on_server, email, user_name, user_is_admin, user_role }: GroupConnection) {
  return { user_id_on_server, email, user_name, user_is_admin, user_role };
}

function groupsOf<Members>(state: StoredState<Members>) {
  return typeof state?.groups === "object" ? Object.entries(state.groups ?? {}) : [];
}

/** Stored files keep this order. An empty text stays where it can be meant: a group without a display name. */
function makeConnection(members: Changes): GroupConnection {
  if (!members.short_name) throw new Error("GroupConnection requires short_name");
  return checkNames({
    short_name: members.short_name,
    display_name: members.display_name ?? members.short_name,
    base_url: members.base_url || DEFAULT_BASE_URL,
    email: members.email || "",
    password: members.password || "",
    user_id_on_server: members.user_id_on_server ?? null,
    user_name: members.user_name ?? null,
    user_is_admin: members.user_is_admin ?? null,
    user_role: members.user_role ?? null,
    session_cookie: members.session_cookie || "",
    cookie_obtained_at: members.cookie_obtained_at ?? null,
    added_at: members.added_at || new Date().toISOString(),
    last_used_at: members.last_used_at ?? null,
  });
}

/** Earlier versions have stored whatever a server said. */
function checkNames(connection: GroupConnection): GroupConnection {
  const { short_name, display_name, user_name, user_role } = connection;
  const role = cutName(typeof user_role === "string" ? user_role : user_role?.name);
  return {
    ...connection,
    short_name: cutName(short_name),
    display_name: cutName(display_name as unknown) ?? cutName(short_name),
    user_name: cutName(user_name),
    user_role: role === null || typeof user_role === "string" ? role : { name: role },
  };
}
