const GROUP_LINK = /^(https?:\/\/)?([^/\s]+)\/g\/([a-z0-9_-]+)/i;
const SHORT_NAME = /^[a-z0-9_-]+$/i;

/** Reads what a user typed to name a group: its link, or its short name alone. Both null when it is neither. */
export function parseGroupInput(text: string | null | undefined): {
  baseUrl: string | null;
  shortName: string | null;
} {
  const input = (text ?? "").trim();
  const [, scheme = "https://", server, linkedName] = GROUP_LINK.exec(input) ?? [];
  if (server && linkedName) return { baseUrl: scheme + server, shortName: linkedName };
  return { baseUrl: null, shortName: SHORT_NAME.test(input) ? input : null };
}
