import { INVITE_PATH, type LinkKind } from "./parseConferenceLinkHash.ts";
import { DEFAULT_BASE_URL, MAKER_ADDRESS, WEB_HOSTS } from "./settings.ts";

export type ConferenceInvite = { hash: string; kind: LinkKind };

/** Its page opens the invitation that it is given. */
const REDIRECT = `${MAKER_ADDRESS}/korvan-conf`;

/** An invitation to a conference in the application's own scheme; null for every other link. */
export function parseConferenceAppLink(link: string): ConferenceInvite | null {
  if (!/^korvan:\/\/conference\b/i.test(link)) return null;
  const query = URL.parse(link)?.searchParams;
  const hash = query?.get("h")?.trim() ?? "";
  const kind = query?.get("k");
  const isInvite = /^[a-z0-9][\w-]{5,}$/i.test(hash) && (kind === "guest" || kind === "moderator");
  return isInvite ? { hash, kind } : null;
}

/** The same invitation as a page of the service. */
export function buildConferenceWebInviteUrl({ kind, hash }: ConferenceInvite) {
  return `${DEFAULT_BASE_URL}/${kind}/${hash}`;
}

/** The way back, from the page of an invitation; null for every other page. */
export function buildConferenceAppLink(webLink: string) {
  const { kind, hash } = webLink.match(INVITE_PATH)?.groups ?? {};
  return hash ? `korvan://conference?h=${hash}&k=${kind}` : null;
}

/**
 * The same as an ordinary web address, which messengers make a link of: its page opens the application. Null for an
 * invitation that lies on a server of somebody else.
 */
export function buildConferenceRedirectUrl(webLink: string) {
  const address = webLink.toLowerCase();
  const isOurs = WEB_HOSTS.some((host) => address.startsWith(`https://${host}/`));
  if (!isOurs || !INVITE_PATH.test(webLink)) return null;
  return `${REDIRECT}?u=${encodeURIComponent(webLink)}`;
}

/** For an invitation in one of the forms that open the application: its web link. Any other text stays as it is. */
export function unwrapInvite(text: string) {
  const invite = parseConferenceAppLink(text.trim());
  if (invite) return buildConferenceWebInviteUrl(invite);
  const address = URL.parse(text);
  const isRedirect = address && address.origin + address.pathname === REDIRECT;
  return (isRedirect && address.searchParams.get("u")) || text;
}

/** Whether a search is for the conference of an invitation. */
export function looksLikeConferenceLink(text: string) {
  return INVITE_PATH.test(unwrapInvite(text)) || /^\s*korvan:\/\/conference\?/i.test(text);
}

/** The invitation that was searched for, as a web link in whichever form it came; null for any other search. */
export function inviteLinkIn(search: string) {
  const link = unwrapInvite(search);
  return INVITE_PATH.test(link) ? link : null;
}
