import { DEFAULT_SERVICE_ADDRESS } from "../../domain/utils/settings.ts";

export type ConferenceInvite = { hash: string; kind: "guest" | "moderator" };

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
  return `${DEFAULT_SERVICE_ADDRESS}/${kind}/${hash}`;
}
