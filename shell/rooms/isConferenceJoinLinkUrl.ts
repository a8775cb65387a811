/** Whether a web address invites to a conference; such links open inside the application. */
export function isConferenceJoinLinkUrl(url: unknown) {
  return (
    typeof url === "string" &&
    /^https?:/i.test(url) &&
    /\/(guest|moderator)\/[a-zA-Z0-9][\w-]{5,}\b/.test(url.trim())
  );
}
