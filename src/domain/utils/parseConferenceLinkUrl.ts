import { INVITE_PATH } from "./parseConferenceLinkHash.ts";

export type ConferenceLink = {
  kind: "guest" | "moderator";
  hash: string;
  /** Only some links name the group whose conference it is. */
  group?: string;
};

const INVITE_PATH_OF_GROUP = new RegExp(`/g/([a-zA-Z0-9]{3,50})/conferences${INVITE_PATH.source}`);

/** The invitation in a text, wherever it stands; null without one. */
export function parseConferenceLinkUrl(text: string): ConferenceLink | null {
  const [, group, kindInGroup, hashInGroup] = text.match(INVITE_PATH_OF_GROUP) ?? [];
  const [, kind = kindInGroup, hash = hashInGroup] = group ? [] : (text.match(INVITE_PATH) ?? []);
  if (!hash) return null;
  return { kind: kind === "moderator" ? kind : "guest", hash, ...(group && { group }) };
}
