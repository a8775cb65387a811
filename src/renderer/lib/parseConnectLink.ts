const CONNECT_LINK = /^korvan:\/\/(?:g\/|connect\/?\?(?:[^#]*&)?g=)([^/?#&]+)/;

/** The group that a link of the application's own scheme asks to connect; null for every other link. */
export function parseConnectLink(link: string) {
  const name = CONNECT_LINK.exec(link)?.[1];
  if (!name) return null;
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}
