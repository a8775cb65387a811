/*
 * Passes user and role commands, looked up by name in one table, on to the server's client.
 * Listings are first brought to plain arrays, the two switches read the user before they turn
 * anything, and a new login link gets its address from the connection of the call. Failures of the
 * client are not caught here, so they reach whoever sent the command.
 */
import { groupAddress } from "../domain/services/client/CallConnections.ts";
import { readUser } from "../domain/services/client/users.ts";
import { DEFAULT_BASE_URL } from "../domain/utils/settings.ts";
import { callConnection } from "./callGroup.ts";
import { orEmpty } from "./orEmpty.ts";
import { savrionClient } from "./services.ts";

type UserId = number | string;

/**
 * The handlers wrapped in `orEmpty` are those whose parameters are all optional.
 */
export const USER_COMMANDS = {
  "users.list": orEmpty(usersList),
  "users.get": usersGet,
  "users.patch": usersPatch,
  "users.toggleActive": usersToggleActive,
  "users.toggleAdmin": usersToggleAdmin,
  "users.setRole": usersSetRole,
  "users.delete": usersDelete,
  "users.create": usersCreate,
  "users.createLoginLink": orEmpty(usersCreateLoginLink),
  "users.revokeLoginLink": orEmpty(usersRevokeLoginLink),
  "users.loginLinks": orEmpty(usersLoginLinks),
  "roles.list": rolesList,
};

export async function usersList({ page, pageSize }: { page?: number; pageSize?: number }) {
  // `map` also hands `readUser` an index and the whole array, so a second parameter added there
  // would be filled without notice.
  return itemsOf(await savrionClient.listUsers({ page, pageSize })).map(readUser);
}

export async function usersGet({ userId }: { userId: UserId }) {
  return savrionClient.getUser(userId);
}

type UserPatch = { userId: UserId; name?: string; email?: string; newPassword?: string };

export async function usersPatch({ userId, ...changed }: UserPatch) {
  // With `{ userId: 5 }` nothing is left to change and the user is just read. A key that is
  // present counts even when its value is undefined, and then a patch is sent.
  if (Object.keys(changed).length === 0) return savrionClient.getUser(userId);
  return savrionClient.patchUser(userId, changed);
}

// The server only turns a state round, and a list may be days old: what somebody else has changed since stays as it is.

/** `isActive` is what the user saw. */
export async function usersToggleActive({ userId, isActive }: { userId: UserId; isActive: boolean }) {
  const user = await savrionClient.getUser(userId);
  // Seen as active but inactive by now: false is not true, so the user comes back as read. Without
  // a user the comparison is undefined against a boolean, and null or undefined is returned.
  return user?.is_active === isActive ? savrionClient.toggleUserActive(userId) : user;
}

/** `isAdmin` is what the user saw. */
export async function usersToggleAdmin({ userId, isAdmin }: { userId: UserId; isAdmin: boolean }) {
  const user = await savrionClient.getUser(userId);
  return user?.is_admin === isAdmin ? savrionClient.toggleUserAdmin(userId) : user;
}

export async function usersSetRole({ userId, roleId }: { userId: UserId; roleId: UserId }) {
  return savrionClient.setUserRole(userId, roleId);
}

export async function usersDelete({ userId }: { userId: UserId }) {
  return savrionClient.deleteUser(userId);
}

export async function usersCreate({
  name,
  email,
  password,
}: {
  name: string;
  email: string;
  password: string;
}) {
  return savrionClient.createUser({ name, email, password });
}

type LoginLinkRequest = { userId?: UserId; kind?: "one_time" | "permanent" | "up_to"; expiresAt?: string };

/** The link opens the group that the call belongs to, also from a window pinned to another than the active one. */
export async function usersCreateLoginLink({ userId, kind, expiresAt }: LoginLinkRequest) {
  const link = await savrionClient.createUserLoginLink(userId, { kind, expiresAt });
  const connection = await callConnection();
  // The connection's name goes before the one in the server's answer; `||` lets an empty name fall
  // through as well.
  const shortName = connection?.short_name || link.group;
  const address = groupAddress(connection?.base_url || DEFAULT_BASE_URL, shortName);
  // Without a token or a group name there is no address to open, so `url` is null while the rest
  // of the link is still returned.
  const url = link.token && shortName ? `${address}/login/${link.token}` : null;
  return { ...link, url };
}

export async function usersRevokeLoginLink({ token }: { token?: string }) {
  return savrionClient.revokeLoginLink(token);
}

export async function usersLoginLinks(query: { page?: number; limit?: number; status?: string }) {
  return savrionClient.listUserLoginLinks(query);
}

export async function rolesList() {
  return itemsOf(await savrionClient.listRoles());
}

/** Some servers answer a list, some a page of it. */
function itemsOf<Item>(answer: Item[] | { items?: Item[] } | null): Item[] {
  // A page `{ items: [a, b] }` gives `[a, b]`; null or a page without items gives an empty list,
  // so callers can map without a check.
  return Array.isArray(answer) ? answer : (answer?.items ?? []);
}
