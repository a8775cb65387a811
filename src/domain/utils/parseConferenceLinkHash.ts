export type LinkKind = "guest" | "moderator";

/** An invitation to a conference, wherever in a web address it stands. */
export const INVITE_PATH = /\/(?<kind>guest|moderator)\/(?<hash>[a-zA-Z0-9][\w-]{5,})\b/;

const APP_INVITE = /^korvan:\/\/conference\?\S*?\bh=([a-z0-9][\w-]{5,})/i;

/** The hash of the invite link in a text, in its web form or that of the application; null without one. */
export function parseConferenceLinkHash(query: string | null | undefined) {
  const text = query?.trim() ?? "";
  return text.match(INVITE_PATH)?.groups?.hash ?? text.match(APP_INVITE)?.[1] ?? null;
}
