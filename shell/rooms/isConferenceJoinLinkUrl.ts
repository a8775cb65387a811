/** Whether a web address invites to a conference; such links open inside the application. */
export function isConferenceJoinLinkUrl(url: unknown) {
  return (
    typeof url === "string" &&
    /^https?:/i.test(url) &&
    /\/(guest|moderator)\/[a-z0-9][a-z0-9_-]{5,}\b/i.test(url.trim())
  );
}
