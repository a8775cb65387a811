import type { ConferenceRow } from "../../domain/repositories/ConferenceRepository.ts";
import { idsInJson, listInJson } from "../../domain/utils/listInJson.ts";
import { avatarColor, avatarInitials } from "../lib/avatar.ts";

/** Somebody by his id on the server. Name and e-mail are known once the conference itself was read there. */
export type ConferenceMember = { id: number; name?: string | null; email?: string | null };

type Members = Pick<ConferenceRow, "moderators_info" | "watchers_info" | "moderator_ids" | "watcher_ids">;

/** Moderators first, nobody twice. */
export function conferenceMembers(conference: Members) {
  const { moderators, watchers } = conferenceMembersOf(conference);
  const moderatorIds = moderators.map(({ id }) => id);
  return [...moderators, ...watchers.filter(({ id }) => !moderatorIds.includes(id))];
}

/** By their parts, also those of whom only the id is known. */
export function conferenceMembersOf(conference: Members) {
  return {
    moderators: known(conference.moderators_info, conference.moderator_ids),
    watchers: known(conference.watchers_info, conference.watcher_ids),
  };
}

/** The first few as faces, and how many there are besides. */
export function avatarStack(members: readonly ConferenceMember[], limit = 3) {
  const shown = members.slice(0, limit).map((member) => {
    const name = memberName(member);
    return {
      key: member.id,
      title: member.email ? `${member.name ?? ""} (${member.email})`.trim() : name,
      initials: avatarInitials(member),
      color: avatarColor(name),
    };
  });
  return { shown, more: members.length - shown.length, total: members.length };
}

export function memberName({ id, name, email }: ConferenceMember) {
  return name || email || `Пользователь №${id}`;
}

/** With the e-mail, where two people may have one name. */
export function conferenceMemberLabel(member: ConferenceMember) {
  return member.name && member.email ? `${member.name} (${member.email})` : memberName(member);
}

function known(info: string | null, ids: string | null): ConferenceMember[] {
  const members = membersIn(info);
  return members.length > 0 ? members : idsInJson(ids).map((id) => ({ id }));
}

function membersIn(info: string | null) {
  return listInJson(info).filter(isMember);
}

function isMember(entry: unknown): entry is ConferenceMember {
  return typeof entry === "object" && entry !== null && "id" in entry && Number.isInteger(entry.id);
}
