/*
 * Builds the three parts of the push side around one shared set of needs and one notification
 * repository. Building them registers nothing at the gateway: PushSubscriptions waits for
 * ensureStarted or syncSubscription.
 */
import type { OpenDb } from "../../db/OpenDb.ts";
import type { ConferenceRepository } from "../../repositories/ConferenceRepository.ts";
import { NotificationRepository } from "../../repositories/NotificationRepository.ts";
import type { GroupCredentialsStore } from "../groups/GroupCredentialsStore.ts";
import type { PreferencesService } from "../preferences/PreferencesService.ts";
import { IncomingPushes } from "./IncomingPushes.ts";
import { PushGateway } from "./PushGateway.ts";
import { PushSubscriptions, type PushTransport } from "./PushSubscriptions.ts";

type Needs = {
  openSharedDb: OpenDb;
  preferences: PreferencesService;
  groupCredentials: GroupCredentialsStore;
  conferences: ConferenceRepository;
  pushAddress: string;
  place: string;
  /**
   * A function, because PushSubscriptions asks for the transport at each use and not while it is
   * being built, so the transport may come into being after these services.
   */
  transport: () => PushTransport;
  isRoomOpen: (serverId: string, group: string | null) => boolean;
};

/** What makes notifications come, and what is done with them. */
export function createPushServices(needs: Needs) {
  const notifications = new NotificationRepository(needs.openSharedDb);
  const push = new PushSubscriptions({ ...needs, gateway: new PushGateway(needs.preferences) });
  const incomingPushes = new IncomingPushes({ ...needs, notifications });
  return { notifications, push, incomingPushes };
}
