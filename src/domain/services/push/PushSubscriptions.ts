import { randomBytes } from "node:crypto";
import { briefTopic } from "../../utils/briefTopic.ts";
import { createQueue } from "../../utils/createQueue.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { maskedEmail } from "../../utils/maskedEmail.ts";
import type { GroupConnection, GroupCredentialsStore } from "../groups/GroupCredentialsStore.ts";
import { requireWindowGroup, withWindowGroup } from "../groups/WindowGroupContext.ts";
import type { PreferencesService } from "../preferences/PreferencesService.ts";
import { isAccepted, type PushGateway, type PushIdentity } from "./PushGateway.ts";
import { PushRegistrations, type Registered } from "./PushRegistrations.ts";

/** What brings the notifications to this computer. */
export type PushTransport = {
  /** `sinceId` is the last message that was received. */
  startService(topic: string, wsUrl: string, sinceId: string | null): void;
  /** Brings what the topic still has; tells whether that was all. */
  catchUp(): Promise<boolean>;
  stopService(): void;
  /** Shows and records news of this computer as if they had come from the service. */
  tell(news: { title: string; message: string; group: string | null }): void;
};

export type PushStatus = {
  /** Topic and address are told only in part. */
  savedEndpoint: string | null;
  topic: string | null;
  /** The gateway knows the address. */
  serverSynced: boolean;
  /** "group|login" of each registration. */
  syncedGroups: string[];
  state: "off" | "need-sync" | "ready";
};

type Needs = {
  preferences: PreferencesService;
  groupCredentials: GroupCredentialsStore;
  gateway: PushGateway;
  transport: () => PushTransport;
  /** The push server. */
  pushAddress: string;
  /** Names this computer and the home folder on it. */
  place: string;
};

const RETRY_DELAYS_MS = [30_000, 120_000, 600_000];
/** For groups that the gateway doesn't reach: nobody would notice that their notifications stay away. */
const LATER_DELAY_MS = 60 * 60_000;
const NOTHING_ASKED: Registered = { hasRegistered: false, missing: [] };

/**
 * Keeps this computer registered for the notifications of every connected group. They all come on one topic of the push
 * server, which is this computer's own.
 */
export class PushSubscriptions {
  readonly #needs: Needs;
  readonly #registrations: PushRegistrations;
  /** A registration must not reach the gateway after its own removal. */
  readonly #inTurn = createQueue();
  #isStarted = false;
  #isSyncing = false;
  #isWantedAgain = false;
  #untilShutdown = new AbortController();
  #retryTimer: NodeJS.Timeout | undefined;
  #retryStep = 0;
  /** What the next retry asks for: everything, unless only some groups were missing. */
  #missing: string[] | null = null;

  constructor(needs: Needs) {
    this.#needs = needs;
    this.#registrations = new PushRegistrations(needs);
  }

  /** The first call starts the notifications, if they are wanted. */
  async ensureStarted() {
    if (!this.#isStarted) await this.syncSubscription();
    return this.getStatus();
  }

  /**
   * Brings the gateway up to date with groups and settings; tells whether it took a registration. A call during another
   * one answers false at once, and one more run follows.
   */
  async syncSubscription({ only = null }: { only?: string[] | null } = {}): Promise<boolean> {
    if (this.#isSyncing) {
      this.#isWantedAgain = true;
      return false;
    }
    this.#isSyncing = true;
    const { signal } = this.#untilShutdown;
    // It belongs to no group, whichever group's command has asked for it.
    const hasRegistered = await withWindowGroup(null, () => this.#inTurn(() => this.#syncOnce(signal, only)));
    this.#isSyncing = false;
    if (this.#isWantedAgain) {
      this.#isWantedAgain = false;
      void this.syncSubscription();
    }
    return hasRegistered;
  }

  async getStatus(): Promise<PushStatus> {
    const {
      pushOwnTopic: topic,
      pushLastSyncedEndpoint,
      pushSyncedGroups,
    } = await this.#needs.preferences.load();
    const serverSynced = topic !== null && this.#buildEndpointFromTopic(topic) === pushLastSyncedEndpoint;
    return {
      savedEndpoint: topic && this.#buildEndpointFromTopic(briefTopic(topic)),
      topic: topic && briefTopic(topic),
      serverSynced,
      syncedGroups: pushSyncedGroups,
      state: topic === null ? "off" : serverSynced ? "ready" : "need-sync",
    };
  }

  /** Ends the notifications and takes all registrations back. */
  async shutdown() {
    this.#untilShutdown.abort();
    this.#untilShutdown = new AbortController();
    this.#isWantedAgain = false;
    this.#cancelRetry();
    this.#needs.transport().stopService();
    await this.#inTurn(() => this.#withdraw());
  }

  /** Wants to hear when a document of the call's group has been processed; tells whether that will be. Never fails. */
  async watchDocument(documentId: number | string | null | undefined, title: string | null = null) {
    if (!documentId) return false;
    const { preferences, groupCredentials, gateway } = this.#needs;
    try {
      const { pushNotificationsEnabled, pushCategoryDocuments } = await preferences.getPushSnapshot();
      if (!pushNotificationsEnabled || !pushCategoryDocuments) {
        console.log("[PushSubscriptions] watchDocument skip: push master/documents off");
        return false;
      }
      const identity = identityOf(await groupCredentials.get(requireWindowGroup()));
      if (!identity) {
        console.log("[PushSubscriptions] watchDocument skip: no identities");
        return false;
      }
      const who = `${maskedEmail(identity.userLogin)} (${identity.userIdOnServer})`;
      console.log(`[PushSubscriptions] watchDocument ${documentId} at ${await gateway.origin()} for ${who}`);
      const status = await gateway.watch(identity, { id: documentId, title });
      if (!isAccepted(status)) console.warn(`[PushSubscriptions] watchDocument HTTP ${status}`);
      return isAccepted(status);
    } catch (error) {
      console.warn("[PushSubscriptions] watchDocument failed:", errorMessage(error));
      return false;
    }
  }

  async #syncOnce(signal: AbortSignal, only: string[] | null) {
    try {
      const { hasRegistered, missing } = await this.#register(signal, only);
      if (signal.aborted) return false;
      if (missing.length > 0) this.#retryLater(missing);
      // A sign-in that is refused once others were taken would be sent in vain each time.
      else if (hasRegistered || only) this.#cancelRetry();
      else if (this.#isStarted) this.#retryLater();
      return hasRegistered;
    } catch (error) {
      console.warn("[PushSubscriptions] sync failed:", errorMessage(error));
      if (!signal.aborted) this.#retryLater(only);
      return false;
    }
  }

  async #register(signal: AbortSignal, only: string[] | null) {
    const { preferences, groupCredentials, transport } = this.#needs;
    const switches = await preferences.getPushSnapshot();
    // Connections that can't be read are an error: taken for none, they would end the notifications of all groups.
    const connections = switches.pushNotificationsEnabled ? await groupCredentials.listOrFail() : [];
    const identities = connections.map(identityOf).filter((identity) => identity !== null);
    if (signal.aborted) return NOTHING_ASKED;
    if (identities.length === 0) {
      transport().stopService();
      await this.#withdraw();
      return NOTHING_ASKED;
    }
    const hasMoved = await this.#enterPlace();
    if (signal.aborted) return NOTHING_ASKED;
    const { pushOwnTopic, pushLastMsgId } = await preferences.change((stored) =>
      stored.pushOwnTopic ? null : { pushOwnTopic: generateOwnTopic() },
    );
    if (signal.aborted || !pushOwnTopic) return NOTHING_ASKED;
    this.#isStarted = true;
    this.#listen(pushOwnTopic, pushLastMsgId);
    const endpoint = this.#buildEndpointFromTopic(pushOwnTopic);
    const wanted = { endpoint, switches, signal, only: hasMoved ? null : only };
    return this.#registrations.replaceBy(identities, wanted);
  }

  /**
   * Tells whether there is another topic now, of which the gateway knows nothing yet. Earlier versions gave a copied home
   * folder the topic of the first one, so nobody knows whose it is: it is left once it has given what it has.
   */
  async #enterPlace() {
    const { preferences, transport, place } = this.#needs;
    const { pushPlace, pushOwnTopic, pushLastMsgId } = await preferences.load();
    if (pushPlace === place) return false;
    if (!pushPlace && pushOwnTopic) {
      this.#listen(pushOwnTopic, pushLastMsgId);
      if (!(await transport().catchUp())) return false;
    }
    await preferences.enterPushPlace(place);
    return true;
  }

  #listen(topic: string, lastMsgId: string | null) {
    this.#needs.transport().startService(topic, this.#buildWebSocketUrl(topic), lastMsgId);
  }

  async #withdraw() {
    this.#isStarted = false;
    const { preferences, place } = this.#needs;
    // What another computer has registered is not taken back from here.
    if ((await preferences.load()).pushPlace) await preferences.enterPushPlace(place);
    if (await preferences.getPushLastSyncedEndpoint()) await preferences.setPushLastSyncedEndpoint(null);
    await this.#registrations.removeAllBut([]);
  }

  #retryLater(missing: string[] | null = null) {
    this.#missing = missing;
    const delayMs = RETRY_DELAYS_MS[this.#retryStep] ?? (missing ? LATER_DELAY_MS : undefined);
    if (this.#retryTimer || delayMs === undefined) return;
    this.#retryStep += 1;
    this.#retryTimer = setTimeout(() => {
      this.#retryTimer = undefined;
      void this.syncSubscription({ only: this.#missing });
    }, delayMs);
    this.#retryTimer.unref();
  }

  #cancelRetry() {
    clearTimeout(this.#retryTimer);
    this.#retryTimer = undefined;
    this.#retryStep = 0;
  }

  /** Where the gateway sends the notifications. */
  #buildEndpointFromTopic(topic: string) {
    return `${this.#needs.pushAddress}/${topic}?up=1`;
  }

  /** Where this computer listens for them. */
  #buildWebSocketUrl(topic: string) {
    return `${this.#needs.pushAddress.replace(/^http/, "ws")}/${topic}/ws`;
  }
}

function generateOwnTopic() {
  return `up-${Date.now().toString(16)}-${randomBytes(8).toString("hex")}`;
}

/** Null for a group that nobody has signed in to. */
function identityOf(connection: GroupConnection | null): PushIdentity | null {
  if (!connection?.short_name || !connection.email) return null;
  return {
    group: connection.short_name,
    userLogin: connection.email,
    userIdOnServer: connection.user_id_on_server,
    sessionValue: connection.session_cookie.replace(/^session=/, "") || null,
    password: connection.password || null,
  };
}
