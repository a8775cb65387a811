import { currentWindowGroup, withWindowGroup } from "../domain/services/WindowGroupContext.ts";
import { AuthError } from "../domain/utils/serviceErrors.ts";
import { groupCredentials, groupManager } from "./services.ts";

/**
 * Runs a command about a group's data in the one group that it belongs to: the group that its window is pinned
 * to, else the group active at this moment. Switching groups meanwhile does not move the command's later steps.
 */
export async function inGroupOfCall<Answer>(run: () => Promise<Answer>) {
  const pinned = currentWindowGroup();
  if (pinned && !(await groupCredentials.has(pinned))) throw new AuthError("Missing baseUrl/group");
  return withWindowGroup(pinned ?? (await groupManager.getActiveId()), run);
}

/** The stored connection of the group that the running command belongs to. */
export async function callConnection() {
  const group = currentWindowGroup();
  return group ? groupCredentials.get(group) : null;
}
