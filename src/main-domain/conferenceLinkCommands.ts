import {
  type ConferenceGuestInfo,
  type JoinAnswer,
  roomUrlOf,
} from "../domain/services/client/conferences.ts";
import { type GroupListEntry, isSameGroupName } from "../domain/services/groups/GroupManager.ts";
import { currentWindowGroup } from "../domain/services/groups/WindowGroupContext.ts";
import { unwrapInvite } from "../domain/utils/conferenceAppLink.ts";
import type { LinkKind } from "../domain/utils/parseConferenceLinkHash.ts";
import { type ConferenceLink, parseConferenceLinkUrl } from "../domain/utils/parseConferenceLinkUrl.ts";
import { isSameServer, isValidSavrionBaseUrl, withoutWww } from "../domain/utils/serverAddress.ts";
import { isNotFound, statusOf } from "../domain/utils/serviceErrors.ts";
import { DEFAULT_BASE_URL } from "../domain/utils/settings.ts";
import { pullConferencesQuietly } from "./conferenceCommands.ts";
import { orEmpty } from "./orEmpty.ts";
import { groupManager, savrionClient } from "./services.ts";

/** Invite links, also those of groups that are not connected here. None of these changes the active group. */
export const CONFERENCE_LINK_COMMANDS = {
  "conf.linkInfo": orEmpty(confLinkInfo),
  "conf.linkJoin": orEmpty(confLinkJoin),
  "conf.linkClaim": orEmpty(confLinkClaim),
};

const INVALID_LINK = "Ссылка недействительна или устарела";

/** What a refusal means when it concerns a link. */
const MEANINGS: Partial<Record<number, string>> = {
  403: "Неверный пароль для входа",
  404: INVALID_LINK,
  410: "Эта видеоконференция уже завершилась",
};

export type ConferenceLinkInfo = {
  kind: LinkKind;
  hash: string;
  /** As the link names it. */
  group: string | null;
  info: ConferenceGuestInfo | null;
  /** Where the conference can be entered in a browser. */
  browserUrl: string | null;
  /** Another connected group that knows the link; the user enters as its member. */
  viaGroup?: string;
  viaGroupName?: string;
  /** Where the user enters as a guest, because no connected group knows the link. */
  anon?: { origin: string; group: string };
};

/**
 * A server knows a link only under the address of its group, and many links don't name it: then each group is asked. A
 * link that does name it is shown to nobody else, who could answer all the same and be given name and password.
 */
export async function confLinkInfo({ url }: { url: string }): Promise<ConferenceLinkInfo> {
  const invitation = linkIn(url);
  const { kind, hash, group = null, server } = invitation;
  const text = unwrapInvite(url).trim();
  // An address around the invitation can lead anywhere.
  const link = { kind, hash, group, browserUrl: server && text.startsWith(`${server}/g/`) ? text : null };

  if (await savrionClient.hasGroupContext()) {
    const groups = await findGroupsOf(invitation);
    try {
      const { getModeratorLinkInfo, getGuestLinkInfo } = savrionClient;
      const getInfo = kind === "moderator" ? getModeratorLinkInfo : getGuestLinkInfo;
      if (groups.some(isOwnGroup)) return { ...link, info: await getInfo(hash) };
    } catch (error) {
      if (!isNotFound(error)) throw linkJoinError(error);
    }
    const found = await linkInfoViaOtherGroups(kind, hash, groups);
    if (found) return { ...link, ...found };
  }

  if (!group) {
    throw new Error(
      "Не удалось найти эту видеоконференцию в ваших группах. Попросите у организатора полную ссылку приглашения или подключитесь к группе.",
    );
  }
  const origin = originOf(text);
  const info = await savrionClient.linkInfoAnonymous(origin, group, kind, hash).catch(throwLinkJoinError);
  return { ...link, info, anon: { origin, group } };
}

/** The connected groups that can have issued the link: the one that it names, else all. */
async function findGroupsOf({ group, server }: ConferenceLink) {
  const groups = await groupManager.listConnections();
  if (!group) return groups;
  return groups.filter(
    ({ short_name, base_url }) =>
      isSameGroupName(encodeURIComponent(short_name), group) && (!server || isSameServer(base_url, server)),
  );
}

async function linkInfoViaOtherGroups(kind: LinkKind, hash: string, groups: GroupListEntry[]) {
  for (const group of groups) {
    if (isOwnGroup(group)) continue;
    const { short_name, display_name } = group;
    try {
      const info = await savrionClient.linkInfoViaGroup(short_name, kind, hash);
      return { info, viaGroup: short_name, viaGroupName: display_name || short_name };
    } catch {
      // Whatever keeps this group from answering, the next one may know the link.
    }
  }
  return null;
}

const isOwnGroup = ({ short_name }: GroupListEntry) => short_name === currentWindowGroup();

type LinkJoin = {
  url: string;
  fullName: string;
  password?: string;
  /** These two as `conf.linkInfo` has answered them. */
  viaGroup?: string | null;
  anon?: ConferenceLinkInfo["anon"] | null;
};

/** Answers the address of the room. */
export async function confLinkJoin({ url, fullName, password, viaGroup, anon }: LinkJoin) {
  const { kind, hash } = linkIn(url);
  const full_name = fullName?.trim();
  if (!full_name) throw new Error("Введите, как вас представить");
  const guest = { full_name, password };

  function join(): Promise<JoinAnswer> {
    if (anon) return savrionClient.linkJoinAnonymous(originOf(url), anon.group, kind, hash, guest);
    if (viaGroup) return savrionClient.linkJoinViaGroup(viaGroup, kind, hash, guest);
    return kind === "moderator"
      ? savrionClient.moderatorLinkJoin(hash, guest)
      : savrionClient.guestLinkJoin(hash, guest);
  }

  const roomUrl = roomUrlOf(await join().catch(throwLinkJoinError));
  if (!roomUrl) throw new Error("Сервер не вернул ссылку на комнату");
  return { url: roomUrl };
}

/** Puts the conference of a guest link onto the user's own list. */
export async function confLinkClaim({ url }: { url: string }) {
  const { kind, hash } = linkIn(url);
  if (kind === "moderator") throw new Error("Добавить в свои можно только по гостевой ссылке");
  await savrionClient.claimGuestLink(hash).catch(throwLinkJoinError);
  await pullConferencesQuietly();
  return { ok: true as const };
}

function linkIn(text: string) {
  const link = parseConferenceLinkUrl(unwrapInvite(text ?? ""));
  if (!link) throw new Error("Это не ссылка на видеоконференцию — нужна гостевая или модераторская");
  return link;
}

/** Whoever sends somebody a link must not choose which servers this computer talks to. */
function originOf(url: string) {
  const origin = withoutWww(linkIn(url).server ?? DEFAULT_BASE_URL);
  if (!isValidSavrionBaseUrl(origin)) throw new Error(INVALID_LINK);
  return origin;
}

function linkJoinError(error: unknown) {
  const meaning = MEANINGS[statusOf(error) ?? 0];
  return meaning ? new Error(meaning, { cause: error }) : error;
}

function throwLinkJoinError(error: unknown): never {
  throw linkJoinError(error);
}
