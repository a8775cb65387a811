import type { Database } from "../../db/Database.ts";
import { createQueue } from "../../utils/createQueue.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { isSameUser } from "../../utils/isSameUser.ts";
import { shareDatabase } from "../../utils/shareDatabase.ts";
import type { SavrionClient } from "../client/SavrionClient.ts";
import type { PreferencesService } from "../preferences/PreferencesService.ts";
import type { DisplayedConnection, GroupConnection, GroupCredentialsStore } from "./GroupCredentialsStore.ts";
import type { SavrionCredentials } from "./SavrionCredentials.ts";
import { endGroupWork } from "./WindowGroupContext.ts";

export type GroupListEntry = DisplayedConnection & { is_active: boolean };

type Needs = {
  groupCredentials: GroupCredentialsStore;
  savrionCredentials: SavrionCredentials;
  preferences: PreferencesService;
  databases: Database;
  client: Pick<SavrionClient, "loginForGroup" | "getGroupInfo">;
};

/** The connected groups and which of them is the active one. It keeps nothing itself; the stores do. */
export class GroupManager {
  readonly #groupCredentials: GroupCredentialsStore;
  readonly #savrionCredentials: SavrionCredentials;
  readonly #preferences: PreferencesService;
  readonly #databases: Database;
  readonly #client: Needs["client"];
  /** A group that is being removed must not become the active one on the way. */
  readonly #inTurn = createQueue();
  #migration: Promise<boolean> | null = null;

  constructor({ groupCredentials, savrionCredentials, preferences, databases, client }: Needs) {
    this.#groupCredentials = groupCredentials;
    this.#savrionCredentials = savrionCredentials;
    this.#preferences = preferences;
    this.#databases = databases;
    this.#client = client;
  }

  /** The active group first, then the others as they were last used; those never used come by name. */
  async listConnections(): Promise<GroupListEntry[]> {
    const [connections, activeId] = await Promise.all([
      this.#groupCredentials.listForDisplay(),
      this.getActiveId(),
    ]);
    const rank = (entry: GroupListEntry) => (entry.is_active ? "~" : (entry.last_used_at ?? ""));
    return connections
      .map((connection) => ({ ...connection, is_active: connection.short_name === activeId }))
      .sort((a, b) => (rank(a) === rank(b) ? 0 : rank(a) < rank(b) ? 1 : -1));
  }

  /** With password and session. Null when no group is active or its connection is gone. */
  async getActive() {
    return await this.#groupCredentials.get(await this.getActiveId());
  }

  async getActiveId() {
    return (await this.#preferences.load()).activeGroupId || null;
  }

  async hasActive() {
    return (await this.getActiveId()) !== null;
  }

  /** The connection of this name, in whatever letters; else one of another name that has the same data here. */
  async findNamesake(shortName: string) {
    const connections = await this.#groupCredentials.list();
    return (
      connections.find((connection) => connection.short_name === shortName) ??
      connections.find((connection) => isSameGroupName(connection.short_name, shortName)) ??
      connections.find((connection) => shareDatabase(connection.short_name, shortName)) ??
      null
    );
  }

  /** Whether somebody else uses the group on this computer than this connection is for. */
  async isOfAnother(connection: Partial<GroupConnection> & { short_name: string }) {
    const { short_name: shortName, user_id_on_server: userId } = connection;
    const stored = await this.#groupCredentials.get(shortName);
    if (stored) return !isSameUser(stored, { ...stored, ...connection });
    // Data outlive their connection where a backup came without it, or the sign-ins were lost.
    const owner = await this.#readOwner(shortName).catch(() => 0);
    return Boolean(owner && userId && owner !== markOfUser(userId));
  }

  /**
   * Stores a new group, or new facts about a known one. Another user gets it without the data of the one before. It
   * becomes the active group, unless that is unwanted and there is one.
   */
  async addConnection(
    connection: Partial<GroupConnection> & { short_name: string },
    { activates = true }: { activates?: boolean } = {},
  ) {
    const shortName = connection?.short_name;
    if (!shortName) throw new Error("short_name required");
    return await this.#inTurn(async () => {
      const stored = (await this.isOfAnother(connection))
        ? await this.#replaceUser(connection)
        : await this.#groupCredentials.upsert(shortName, connection);
      if (activates || !(await this.hasActive())) await this.#activate(shortName);
      await this.#openDatabase(stored, "will retry on next access");
      return stored;
    });
  }

  /** Takes the group and its data off this computer. Of the others the first by name becomes active. */
  async removeConnection(shortName: string) {
    if (!shortName) throw new Error("short_name required");
    await this.#inTurn(() => this.#remove(shortName));
  }

  /** Notes in the data of all groups whose they are: earlier versions have not, and may have changed the user since. */
  async markData() {
    await this.#inTurn(async () => {
      for (const connection of await this.#groupCredentials.list()) {
        await this.#openDatabase(connection, "its data are marked later");
      }
    });
  }

  /** Waits for a sign-in when the user's id on the server is not known yet. */
  async switchActive(shortName: string) {
    if (!shortName) throw new Error("short_name required");
    const connection = await this.#inTurn(async () => {
      const found = await this.#groupCredentials.get(shortName);
      if (!found) throw new Error(`Group "${shortName}" is not connected`);
      await this.#activate(shortName);
      await this.#openDatabase(found, "will lazy-open on first access");
      return found;
    });
    if (connection.user_id_on_server == null && connection.password) {
      try {
        await this.#client.loginForGroup(shortName);
      } catch (error) {
        console.warn(`[GroupManager] user_id backfill (${shortName}) failed:`, errorMessage(error));
      }
    }
  }

  /** Asks the servers once for the names of groups that were connected without one; answers how many changed. */
  async refreshDisplayNames() {
    if ((await this.#preferences.load()).displayNamesRefreshed) return 0;
    const counts = { updated: 0, attempted: 0, succeeded: 0 };
    for (const { short_name, display_name, base_url } of await this.#groupCredentials.listForDisplay()) {
      if (display_name && display_name !== short_name) continue;
      counts.attempted += 1;
      try {
        const group = await this.#client.getGroupInfo(base_url, short_name);
        if (!group) continue;
        if (group.display_name && group.display_name !== short_name) {
          await this.#groupCredentials.update(short_name, { display_name: group.display_name });
          counts.updated += 1;
        }
        counts.succeeded += 1;
      } catch (error) {
        console.warn(`[GroupManager] refreshDisplayNames: ${short_name} failed — ${errorMessage(error)}`);
      }
    }
    const { updated, attempted, succeeded } = counts;
    console.log(
      `[GroupManager] refreshDisplayNames done: updated=${updated}, attempted=${attempted}, succeeded=${succeeded}`,
    );
    if (succeeded === attempted) await this.#preferences.save({ displayNamesRefreshed: true });
    return updated;
  }

  /**
   * Turns the single connection of the first version into a connected group, once. Every command asks for it, so
   * those that come while it runs wait for the same run.
   */
  migrateFromV1() {
    this.#migration ??= this.#migrateFromV1().finally(() => {
      this.#migration = null;
    });
    return this.#migration;
  }

  /** Data that can't be removed stay with whom they belong to. */
  async #replaceUser({
    short_name: shortName,
    ...connection
  }: Partial<GroupConnection> & { short_name: string }) {
    await this.#deleteDatabase(shortName);
    // As of a new group: older backups are another user's.
    const stored = await this.#groupCredentials.upsert(shortName, { ...connection, added_at: null });
    // Until now the sign-in was the old one, and windows may have asked for its data once more.
    await this.#deleteDatabase(shortName).catch(() => {});
    return stored;
  }

  async #remove(shortName: string) {
    if (!(await this.#groupCredentials.has(shortName))) return;
    const wasActive = (await this.getActiveId()) === shortName;
    try {
      await this.#deleteDatabase(shortName);
    } catch (error) {
      console.warn(
        `[GroupManager] deleteGroupDb(${shortName}) failed, continuing with credentials wipe:`,
        errorMessage(error),
      );
    }
    await this.#groupCredentials.delete(shortName);
    // Until now the group was known, and work that still ran may have made its database anew.
    await this.#deleteDatabase(shortName).catch(() => {});
    await this.#forgetFirstVersion(shortName);
    const [next] = await this.#groupCredentials.list();
    // With a backup in mind, the next start would take this for a loss and offer the sign-in that was meant to go.
    if (!next) await this.#preferences.save({ activeGroupId: null, lastBackupMeta: null });
    else if (wasActive) await this.#activate(next.short_name);
  }

  async #migrateFromV1() {
    const { multiGroupV2Migrated, activeGroupId } = await this.#preferences.load();
    if (multiGroupV2Migrated) return false;
    const first = await this.#savrionCredentials.load();
    if (first.email && first.password && first.group) {
      // A group connected since then knows better.
      if (!(await this.#groupCredentials.has(first.group))) {
        await this.#groupCredentials.upsert(first.group, {
          display_name: first.group,
          base_url: first.baseUrl,
          email: first.email,
          password: first.password,
          session_cookie: first.sessionCookie,
          cookie_obtained_at: first.cookieObtainedAt,
        });
      }
      if (!activeGroupId) await this.#preferences.save({ activeGroupId: first.group });
    }
    await this.#preferences.save({ multiGroupV2Migrated: true });
    return true;
  }

  async #activate(shortName: string) {
    await this.#preferences.save({ activeGroupId: shortName });
    await this.#groupCredentials.touch(shortName);
  }

  async #openDatabase(
    { short_name: shortName, user_id_on_server: userId }: GroupConnection,
    otherwise: string,
  ) {
    try {
      const db = await this.#databases.openGroup(shortName);
      const isMarked = !userId || (await this.#readOwner(shortName)) === markOfUser(userId);
      // Written without need, it would make the next backup copy everything anew.
      if (!isMarked) await db.execAsync(`PRAGMA application_id = ${markOfUser(userId)}`);
    } catch (error) {
      console.warn(`[GroupManager] openGroup(${shortName}) failed, ${otherwise}:`, errorMessage(error));
    }
  }

  /** Whose data they are, also in a copy: a database has room for one number of its application. 0 when nobody has said. */
  async #readOwner(shortName: string) {
    const db = await this.#databases.openGroup(shortName);
    const row = await db.getFirstAsync<{ application_id: number }>("PRAGMA application_id");
    return row?.application_id ?? 0;
  }

  async #deleteDatabase(shortName: string) {
    endGroupWork(shortName);
    const others = (await this.#groupCredentials.list()).filter((other) => other.short_name !== shortName);
    if (others.some((other) => shareDatabase(other.short_name, shortName))) return;
    await this.#databases.deleteGroupData(shortName);
  }

  /** The password of a removed group must not stay behind in the record of the first version. */
  async #forgetFirstVersion(shortName: string) {
    const { group } = await this.#savrionCredentials.load();
    if (group !== shortName) return;
    await this.#savrionCredentials.save({
      email: "",
      password: "",
      sessionCookie: "",
      cookieObtainedAt: null,
    });
  }
}

/** That number has 32 bits. */
export const markOfUser = (userId: number) => Number(userId) | 0;

export const isSameGroupName = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();
