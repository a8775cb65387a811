import { INVITE_PATH, type LinkKind } from "./parseConferenceLinkHash.ts";

export type ConferenceLink = {
  kind: LinkKind;
  hash: string;
  /** Only some links name the group whose conference it is. */
  group: string | undefined;
  /** The server of that group; links are also written without the beginning of their address. */
  server: string | undefined;
};

// Older groups have names as "my-team".
const INVITE_PATH_OF_GROUP = new RegExp(
  `(?<server>(?i:https?)://[^/\\s]+)?/g/(?<group>[^/\\s]+)/conferences${INVITE_PATH.source}`,
);

/** The invitation in a text, wherever it stands; null without one. */
export function parseConferenceLinkUrl(text: string): ConferenceLink | null {
  const found = text.match(INVITE_PATH_OF_GROUP) ?? text.match(INVITE_PATH);
  const { kind, hash, group, server } = found?.groups ?? {};
  return hash ? { kind: kind === "moderator" ? kind : "guest", hash, group, server } : null;
}
