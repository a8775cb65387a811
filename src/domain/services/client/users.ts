/*
 * Builds the calls for users, their roles and their login links on top of a request function,
 * without any state of its own. Answers are passed on as they come, except in getUser, which goes
 * through requestUser and readUser and so gets its members checked. Calls whose id or token may be
 * undefined refuse that before a request is made.
 */
import { cutName } from "../../utils/cutName.ts";
import { membersOf } from "./answers.ts";
import type { Request } from "./groupRequests.ts";
import { path, withQuery } from "./paths.ts";
import { requireArgument } from "./requireArgument.ts";

type Id = number | string;

export type UserResponse = {
  id: number;
  email: string;
  name: string;
  is_admin: boolean;
  is_active: boolean;
  role: { id: number; name: string; color: string } | null;
  created: string;
  updated_at: string;
};

/** What a server says of a user. A value of another kind counts as missing; a role can be its name alone. */
export function readUser(answer: unknown) {
  const user = membersOf<UserResponse>(answer);
  const { id, name, email } = user;
  // Brings both forms of a role to one shape: "editor" becomes { name: "editor" }, without an id
  // or a color.
  const role = typeof user.role === "string" ? { name: user.role } : membersOf<RoleResponse>(user.role);
  const roleName = cutName(role.name);
  // The spread has to come first, so that the checked members replace the raw ones. After this,
  // id, name and email can be null in spite of the type, and a role without a usable name is
  // dropped whole.
  return {
    ...user,
    id: typeof id === "number" || typeof id === "string" ? id : null,
    name: cutName(name),
    email: cutName(email),
    role: roleName === null ? null : { ...role, name: roleName },
  } as UserResponse;
}

export type RoleResponse = {
  id: number;
  name: string;
  description: string;
  color: string;
  is_system: boolean;
};

/** "up_to" ends at a given time. */
export type LoginLinkKind = "one_time" | "permanent" | "up_to";

export type LoginLink = { token: string; group: string; kind: LoginLinkKind; expires_at: string | null };

export type ListedLoginLink = {
  id: number;
  token: string;
  target_user_id: number;
  target_email: string;
  kind: LoginLinkKind;
  status: string;
  expires_at: string | null;
};

/** The users of the group; most of it is for its administrators, which the server sees to. */
export function userCalls(request: Request) {
  return {
    // The list may come bare or under "items", and the caller has to deal with both.
    listUsers: ({ page = 1, pageSize = 100 }: { page?: number; pageSize?: number } = {}) =>
      request<UserResponse[] | { items?: UserResponse[] }>(
        "GET",
        withQuery("/api/users", { page, page_size: pageSize }),
      ),

    getUser: (id: Id) => requestUser(request, path`/api/users/${id}`),

    // An empty newPassword becomes undefined and drops out of the JSON, whereas an empty name or
    // email is sent as it is.
    patchUser: (
      id: Id,
      { name, email, newPassword }: { name?: string; email?: string; newPassword?: string },
    ) =>
      request<UserResponse>("PATCH", path`/api/users/${id}`, {
        body: { name, email, new_password: newPassword || undefined },
      }),

    // Sends no wanted state, so a repeated call is a second switch and not a harmless retry. The
    // same goes for toggleUserAdmin.
    toggleUserActive: (id: Id) => request<UserResponse>("POST", path`/api/users/${id}/toggle-active`),

    toggleUserAdmin: (id: Id) => request<UserResponse>("POST", path`/api/users/${id}/toggle-admin`),

    setUserRole: (id: Id, roleId: Id) =>
      request<UserResponse>("PATCH", path`/api/users/${id}/role`, { body: { role_id: roleId } }),

    listRoles: () => request<RoleResponse[] | { items?: RoleResponse[] }>("GET", "/api/roles"),

    createUser: ({ name, email, password }: { name: string; email: string; password: string }) =>
      request<UserResponse>("POST", "/api/users/create", { body: { name, email, password } }),

    deleteUser: (id: Id) => request<unknown>("DELETE", path`/api/users/${id}`),

    async createUserLoginLink(
      id: Id | undefined,
      { kind = "one_time", expiresAt }: { kind?: LoginLinkKind; expiresAt?: string } = {},
    ) {
      // Without this, a missing id would become part of the address.
      requireArgument(id, "userId");
      return await request<LoginLink>("POST", path`/api/users/${id}/login-link`, {
        body: { kind, expires_at: expiresAt || undefined },
      });
    },

    // The token travels in the body, because rawFetch writes addresses to the log.
    async revokeLoginLink(token: string | undefined) {
      requireArgument(token, "token");
      return await request<{ ok: true }>("DELETE", "/api/users/login-links", { body: { token } });
    },

    // Has no defaults, unlike listUsers, and calls the page size "limit" instead of "page_size".
    listUserLoginLinks: (query: { page?: number; limit?: number; status?: string } = {}) => {
      const { page, limit, status } = query;
      return request<{ items: ListedLoginLink[]; total: number; page: number; limit: number }>(
        "GET",
        withQuery("/api/users/login-links", { page, limit, status }),
      );
    },
  };
}

/** For what is shown; the answers to changes are not read. */
export async function requestUser(request: Request, address: string) {
  const user = await request<UserResponse>("GET", address);
  // An empty answer is returned as it is; readUser would make an object with null members of it,
  // which looks like a user.
  return user && readUser(user);
}
