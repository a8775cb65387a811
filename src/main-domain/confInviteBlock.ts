import type { ConferenceRow } from "../domain/repositories/ConferenceRepository.ts";
import { idsInJson } from "../domain/utils/listInJson.ts";
import type { LinkKind } from "../domain/utils/parseConferenceLinkHash.ts";
import { callConnection, callWebAddress } from "./callGroup.ts";

export type ConferenceInviteBlock = {
  /** Null until the link is known. */
  guestUrl: string | null;
  moderatorUrl: string | null;
  /** Whether the user may change links, members and recordings. */
  canManageLinks: boolean;
};

/** How people get into a conference of the call's group, and whether the user may change that. */
export async function confInviteBlock(conference: ConferenceRow): Promise<ConferenceInviteBlock> {
  const { guest_link_hash, moderator_link_hash, moderator_ids } = conference;
  const address = await callWebAddress();
  const inviteUrl = (kind: LinkKind, hash: string | null) => hash && `${address}/conferences/${kind}/${hash}`;
  const { user_is_admin, user_id_on_server: userId } = (await callConnection()) ?? {};
  const isModerator = userId != null && idsInJson(moderator_ids).includes(Number(userId));
  return {
    guestUrl: inviteUrl("guest", guest_link_hash),
    moderatorUrl: inviteUrl("moderator", moderator_link_hash),
    canManageLinks: Boolean(user_is_admin) || isModerator,
  };
}
