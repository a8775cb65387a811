import type { PreferencesService } from "../preferences/PreferencesService.ts";
import type { PushPrefsSnapshot } from "../preferences/pushPreferences.ts";
import { isAccepted, type PushGateway, type PushIdentity } from "./PushGateway.ts";

type Wanted = {
  endpoint: string;
  switches: PushPrefsSnapshot;
  signal: AbortSignal;
  /** Leaves the other registrations as they are; without it all are renewed. */
  only: string[] | null;
};

export type Registered = {
  hasRegistered: boolean;
  /** Those for which the gateway, or the group's server behind it, wasn't there. */
  missing: string[];
};

/**
 * What the gateway has been asked to send to this computer. A registration stays noted as long as the gateway may have
 * it, so that none outlives its group.
 */
export class PushRegistrations {
  readonly #preferences: PreferencesService;
  readonly #gateway: PushGateway;

  constructor(needs: { preferences: PreferencesService; gateway: PushGateway }) {
    this.#preferences = needs.preferences;
    this.#gateway = needs.gateway;
  }

  /** Registers these and takes all others back. */
  async replaceBy(identities: PushIdentity[], wanted: Wanted): Promise<Registered> {
    const { endpoint, switches, signal, only } = wanted;
    const before = await this.removeAllBut(identities.map(keyOf));
    const asked = identities.filter((identity) => !only || only.includes(keyOf(identity)));
    // Noted first: of one whose answer gets lost, nobody knows whether the gateway has it.
    const noted = new Set([...before, ...asked.map(keyOf)]);
    await this.#preferences.setPushSyncedGroups([...noted]);

    let hasRegistered = false;
    const missing: string[] = [];
    for (const identity of asked) {
      if (signal.aborted) return { hasRegistered: false, missing: [] };
      const status = await this.#gateway.register(identity, endpoint, switches);
      if (isAccepted(status)) hasRegistered = true;
      // Refused now, but one that was taken before is still there.
      else if (status !== 0 && !before.includes(keyOf(identity))) noted.delete(keyOf(identity));
      if (status === 0 || status === 404 || status >= 500) missing.push(keyOf(identity));
    }
    await this.#preferences.setPushSyncedGroups([...noted]);
    if (hasRegistered) await this.#preferences.setPushLastSyncedEndpoint(endpoint);
    return { hasRegistered, missing };
  }

  /** Answers what the gateway may still have. A removal that fails is tried again the next time. */
  async removeAllBut(wanted: string[]) {
    const { pushSyncedGroups, pushLastSyncedGroup, pushLastSyncedLogin, pushOwnTopic } =
      await this.#preferences.load();
    const noted = new Set(pushSyncedGroups);
    // Earlier versions had a single registration.
    const hasSingle = Boolean(pushLastSyncedGroup && pushLastSyncedLogin);
    if (hasSingle) noted.add(`${pushLastSyncedGroup}|${pushLastSyncedLogin}`);

    const held: string[] = [];
    for (const key of noted) {
      if (wanted.includes(key) || !(await this.#remove(key, pushOwnTopic))) held.push(key);
    }
    if (hasSingle || held.length < noted.size) {
      const single = { pushLastSyncedGroup: null, pushLastSyncedLogin: null };
      await this.#preferences.save({ pushSyncedGroups: held, ...single });
    }
    return held;
  }

  /** Tells whether the gateway does not have it any more. */
  async #remove(key: string, topic: string | null) {
    const [group = "", ...login] = key.split("|");
    const userLogin = login.join("|");
    // Nobody can have registered that.
    if (!group || !userLogin) return true;
    const status = await this.#gateway.remove({ group, userLogin, topic });
    return isAccepted(status) || status === 404;
  }
}

const keyOf = ({ group, userLogin }: PushIdentity) => `${group}|${userLogin}`;
