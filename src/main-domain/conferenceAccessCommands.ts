import type { MemberRole } from "../domain/services/client/conferences.ts";
import { requireWindowGroup } from "../domain/services/groups/WindowGroupContext.ts";
import { createQueues } from "../domain/utils/createQueue.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { idsInJson } from "../domain/utils/listInJson.ts";
import type { LinkKind } from "../domain/utils/parseConferenceLinkHash.ts";
import { confInviteBlock } from "./confInviteBlock.ts";
import { requireServerConference } from "./requireServerConference.ts";
import { conferences, savrionClient } from "./services.ts";
import { emitChatEvent } from "./sinks.ts";

/** Who may enter a conference: its invite links and its members. */
export const CONFERENCE_ACCESS_COMMANDS = {
  "conf.regenLink": confRegenLink,
  "conf.memberAdd": confMemberAdd,
  "conf.memberRemove": confMemberRemove,
};

type Conference = { id: number };
type Member = Conference & { userId: number; role?: "moderator" | "watcher" };

/** By group and conference. */
const inTurn = createQueues();

/** The link that was sent to people until now lets nobody in any more. */
export async function confRegenLink({ id, kind }: Conference & { kind: LinkKind }) {
  const conference = await requireServerConference(id);
  const { canManageLinks } = await confInviteBlock(conference);
  if (!canManageLinks) throw new Error("Ссылки может менять только админ или модератор видеоконференции");

  try {
    if (kind === "moderator") {
      const answer = await savrionClient.createConferenceModeratorLink(conference.server_id);
      await conferences.setLinkHash(id, { moderatorLinkHash: hashOf(answer?.moderator_url) });
    } else {
      const answer = await savrionClient.createConferenceGuestLink(conference.server_id);
      await conferences.setLinkHash(id, { guestLinkHash: hashOf(answer?.guest_url) });
    }
  } catch (error) {
    // Perhaps only the answer was lost, and the link that stands here lets nobody in any more.
    await refreshFacts(id, conference.server_id);
    emitChatEvent("conferences-updated", {});
    throw error;
  }
  const renewed = (await conferences.getById(id)) ?? conference;
  return { conference: renewed, ...(await confInviteBlock(renewed)) };
}

function hashOf(path: string | undefined) {
  const hash = path?.split("/").at(-1);
  if (!hash) throw new Error("Сервер не вернул новую ссылку");
  return hash;
}

export function confMemberAdd(member: Member) {
  return changeMembers(member, true);
}

export function confMemberRemove(member: Member) {
  return changeMembers(member, false);
}

const listOf = (role: Member["role"]): MemberRole => (role === "watcher" ? "watchers" : "moderators");

/** One after another: of two lists that are read at once the older could be the one that stays. */
function changeMembers({ id, userId, role }: Member, isIn: boolean) {
  return inTurn(`${requireWindowGroup()}|${id}`, async () => {
    const { server_id } = await requireServerConference(id);
    const change = isIn ? savrionClient.addConferenceMember : savrionClient.removeConferenceMember;
    try {
      await change(server_id, userId, listOf(role));
    } catch (error) {
      // The answer to a first try can be lost on its way, and the server refuses the second.
      const { conference } = await refreshFacts(id, server_id);
      const ids = idsInJson(role === "watcher" ? conference.watcher_ids : conference.moderator_ids);
      if (ids.includes(userId) !== isIn) throw error;
      return { conference };
    }
    return refreshFacts(id, server_id);
  });
}

async function refreshFacts(id: number, serverId: number) {
  try {
    await conferences.updateServerControlledFields(id, await savrionClient.getConference(serverId));
  } catch (error) {
    console.warn("[conferenceAccess] refresh failed:", errorMessage(error));
  }
  return { conference: await requireServerConference(id) };
}
