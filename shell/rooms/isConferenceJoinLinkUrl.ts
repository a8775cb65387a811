import { INVITE_PATH } from "../../src/domain/utils/parseConferenceLinkHash.ts";

/** Whether a web address invites to a conference; such links open inside the application. */
export function isConferenceJoinLinkUrl(url: unknown) {
  return typeof url === "string" && /^https?:/i.test(url) && INVITE_PATH.test(url.trim());
}
