import { groupAddress } from "../domain/services/client/CallConnections.ts";
import { currentWindowGroup, withWindowGroup } from "../domain/services/groups/WindowGroupContext.ts";
import { AuthError } from "../domain/utils/serviceErrors.ts";
import { DEFAULT_BASE_URL } from "../domain/utils/settings.ts";
import { groupCredentials, groupManager } from "./services.ts";

/**
 * Runs a command about a group's data in the one group that it belongs to: the group that its window is pinned
 * to, else the one that the window shows, else the active one. While a switch runs the window still shows the old
 * group, and the numbers that it sends are those of old rows. A switch does not move a command's later steps either.
 */
export async function inGroupOfCall<Answer>(run: () => Promise<Answer>, shownGroup?: string) {
  const group = currentWindowGroup() ?? shownGroup;
  if (group && !(await groupCredentials.has(group))) throw new AuthError("Missing baseUrl/group");
  return withWindowGroup(group ?? (await groupManager.getActiveId()), run);
}

/** The stored connection of the group that the running command belongs to. */
export async function callConnection() {
  const group = currentWindowGroup();
  return group ? groupCredentials.get(group) : null;
}

/** Where people find that group in a browser, without a slash at its end. */
export async function callWebAddress() {
  const { base_url, short_name } = (await callConnection()) ?? {};
  const server = base_url || DEFAULT_BASE_URL;
  return short_name ? groupAddress(server, short_name) : server;
}
