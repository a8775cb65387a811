import type { MemberRole } from "../domain/services/client/conferences.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import type { LinkKind } from "../domain/utils/parseConferenceLinkHash.ts";
import { confInviteBlock } from "./confInviteBlock.ts";
import { requireServerConference } from "./requireServerConference.ts";
import { conferences, savrionClient } from "./services.ts";

/** Who may enter a conference: its invite links and its members. */
export const CONFERENCE_ACCESS_COMMANDS = {
  "conf.regenLink": confRegenLink,
  "conf.memberAdd": confMemberAdd,
  "conf.memberRemove": confMemberRemove,
};

type Conference = { id: number };
type Member = Conference & { userId: number; role?: "moderator" | "watcher" };

/** The link that was sent to people until now lets nobody in any more. */
export async function confRegenLink({ id, kind }: Conference & { kind: LinkKind }) {
  const conference = await requireServerConference(id);
  const { canManageLinks } = await confInviteBlock(conference);
  if (!canManageLinks) throw new Error("Ссылки может менять только админ или модератор видеоконференции");

  if (kind === "moderator") {
    const answer = await savrionClient.createConferenceModeratorLink(conference.server_id);
    await conferences.setLinkHash(id, { moderatorLinkHash: hashOf(answer?.moderator_url) });
  } else {
    const answer = await savrionClient.createConferenceGuestLink(conference.server_id);
    await conferences.setLinkHash(id, { guestLinkHash: hashOf(answer?.guest_url) });
  }
  const renewed = (await conferences.getById(id)) ?? conference;
  return { conference: renewed, ...(await confInviteBlock(renewed)) };
}

function hashOf(path: string | undefined) {
  const hash = path?.split("/").at(-1);
  if (!hash) throw new Error("Сервер не вернул новую ссылку");
  return hash;
}

export async function confMemberAdd({ id, userId, role }: Member) {
  const { server_id } = await requireServerConference(id);
  await savrionClient.addConferenceMember(server_id, userId, listOf(role));
  return confRefreshMembers(id, server_id);
}

export async function confMemberRemove({ id, userId, role }: Member) {
  const { server_id } = await requireServerConference(id);
  await savrionClient.removeConferenceMember(server_id, userId, listOf(role));
  return confRefreshMembers(id, server_id);
}

const listOf = (role: Member["role"]): MemberRole => (role === "watcher" ? "watchers" : "moderators");

async function confRefreshMembers(id: number, serverId: number) {
  try {
    await conferences.updateServerControlledFields(id, await savrionClient.getConference(serverId));
  } catch (error) {
    console.warn("[confMember] refresh failed:", errorMessage(error));
  }
  return { conference: await requireServerConference(id) };
}
