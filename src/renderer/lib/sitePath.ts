import { SITE_ADDRESS } from "../../domain/utils/settings.ts";

/** Where the site shows a section of a group, or one thing in it; empty without group or section. */
export function buildSitePath(
  group: string | null | undefined,
  section: string | null | undefined,
  id?: string | number | null,
) {
  if (!group || !section) return "";
  const hasId = id !== undefined && id !== null && id !== "";
  return `/g/${group}/${section}${hasId ? `/${id}` : ""}`;
}

export function buildSiteLink(path: string) {
  return path && SITE_ADDRESS + path;
}
