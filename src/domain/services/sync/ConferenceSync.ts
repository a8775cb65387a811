import type { ConferenceRepository, ConferenceRow } from "../../repositories/ConferenceRepository.ts";
import type { Changes } from "../../repositories/changedFields.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { idsInJson } from "../../utils/listInJson.ts";
import type { ConferenceFields, ServiceConference } from "../client/conferences.ts";
import type { SavrionClient } from "../client/SavrionClient.ts";
import { entitySync, type SyncNeeds } from "./entitySync.ts";

type Needs = SyncNeeds & { conferences: ConferenceRepository; client: SavrionClient };

export type ConferenceSync = ReturnType<typeof createConferenceSync>;

/**
 * An update replaces the whole conference on the server, so it always carries all that the user can write. What was not
 * changed here goes back as it stands there.
 */
export function createConferenceSync({ conferences, client, ...needs }: Needs) {
  return entitySync(needs, {
    type: "conference",
    logName: "ConferenceSync",
    rows: { ...conferences, upsertFromServer },
    nameOf: ({ title }) => title,
    getPage: client.getConferences,
    deleteOnServer: client.deleteConference,
    updateOnServer,
    createOnServer,
    takeServerFields,
    tagLinks: { links: conferences, addTags, removeTag: client.removeConferenceTag },
  });

  async function upsertFromServer(conference: ServiceConference, staying?: Changes) {
    const id = await conferences.upsertFromServer(conference, staying);
    await storeRecordings(id, conference);
    return id;
  }

  async function takeServerFields(id: number, conference: ServiceConference) {
    await conferences.updateServerControlledFields(id, conference);
    await storeRecordings(id, conference);
  }

  async function storeRecordings(id: number, { recordings }: ServiceConference) {
    if (recordings) await conferences.replaceRecordings(id, recordings);
  }

  async function updateOnServer(
    serverId: number,
    changes: Partial<ConferenceRow>,
    conference: ConferenceRow,
  ) {
    const current = await client.getConference(serverId);
    // The server need not tell it.
    const notify_on_start = (current.notify_on_start ?? conference.notify_on_start) ? 1 : 0;
    const fields = fieldsOf({ ...conference, ...current, notify_on_start, ...changes });
    const logout_url = await computeLogoutUrl(conference);
    return client.updateConference(serverId, { ...fields, logout_url });
  }

  async function createOnServer(conference: ConferenceRow) {
    const created = await client.createConference({
      ...fieldsOf(conference),
      moderator_ids: idsInJson(conference.moderator_ids),
      watcher_ids: idsInJson(conference.watcher_ids),
    });
    try {
      // Only now are there links to lead people back to.
      const logout_url = await computeLogoutUrl(created);
      if (!logout_url) return created;
      const { notify_on_start } = conference;
      const fields = fieldsOf({ ...conference, ...created, notify_on_start });
      // The answer has the newer date. With the older one, a change of the user could lose against this update.
      return { ...created, ...(await client.updateConference(created.id, { ...fields, logout_url })) };
    } catch (error) {
      console.warn("[ConferenceSync] logout_url PUT failed:", errorMessage(error));
      return created;
    }
  }

  /** Where people get who leave the meeting: to the page that lets them in again. */
  async function computeLogoutUrl({ guest_link_hash, moderator_link_hash }: Links) {
    if (guest_link_hash) return `${await client.serverAddress()}/guest/${guest_link_hash}`;
    if (moderator_link_hash) return `${await client.serverAddress()}/moderator/${moderator_link_hash}`;
  }

  /** The server takes one with a request. */
  async function addTags(serverId: number, tagIds: number[]) {
    for (const tagId of tagIds) await client.addConferenceTag(serverId, tagId);
  }
}

type Links = Pick<ServiceConference, "guest_link_hash" | "moderator_link_hash">;

type WrittenFields = Pick<
  ConferenceRow,
  Exclude<keyof ConferenceFields, "moderator_ids" | "watcher_ids" | "logout_url">
>;

function fieldsOf(conference: WrittenFields): ConferenceFields {
  return {
    title: conference.title,
    description: conference.description,
    conference_type: conference.conference_type,
    bbb_server_id: conference.bbb_server_id,
    recording_mode: conference.recording_mode,
    access_level: conference.access_level,
    scheduled_at: conference.scheduled_at,
    duration_minutes: conference.duration_minutes,
    recurrence_rule: conference.recurrence_rule,
    max_participants: conference.max_participants,
    welcome_message: conference.welcome_message,
    guest_password: conference.guest_password,
    notify_on_start: conference.notify_on_start === 1,
  };
}
