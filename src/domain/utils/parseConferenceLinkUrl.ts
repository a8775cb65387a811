import { INVITE_PATH, type LinkKind } from "./parseConferenceLinkHash.ts";

export type ConferenceLink = {
  kind: LinkKind;
  hash: string;
  /** Only some links name the group whose conference it is. */
  group?: string;
};

const INVITE_PATH_OF_GROUP = new RegExp(`/g/(?<group>[a-zA-Z0-9]{3,50})/conferences${INVITE_PATH.source}`);

/** The invitation in a text, wherever it stands; null without one. */
export function parseConferenceLinkUrl(text: string): ConferenceLink | null {
  const found = text.match(INVITE_PATH_OF_GROUP) ?? text.match(INVITE_PATH);
  const { kind, hash, group } = found?.groups ?? {};
  return hash ? { kind: kind === "moderator" ? kind : "guest", hash, ...(group && { group }) } : null;
}
