export const DEEPLINK_START = "korvan://";
export const DEEPLINK_SCREENS = ["chat", "documents", "conference", "notifications"] as const;

type Id = string | number | null;

/** What a link of the application's own scheme leads to. Without a group it means the one that is shown. */
export type DeepLinkRoute = {
  screen: (typeof DEEPLINK_SCREENS)[number];
  /** Ids are those of the service. */
  dialogId?: Id;
  id?: Id;
  group?: string | null;
};

export function buildDeeplink({ screen, dialogId = null, id = null, group }: DeepLinkRoute) {
  const parameters = Object.entries({ dialogId, id, group: group || null })
    .filter(([, value]) => value !== null)
    .map(([name, value]) => `${name}=${encodeURIComponent(String(value))}`);
  return [`${DEEPLINK_START}${screen}`, parameters.join("&")].filter(Boolean).join("?");
}
