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
    listUsers: ({ page = 1, pageSize = 100 }: { page?: number; pageSize?: number } = {}) =>
      request<UserResponse[] | { items?: UserResponse[] }>(
        "GET",
        withQuery("/api/users", { page, page_size: pageSize }),
      ),

    getUser: (id: Id) => request<UserResponse>("GET", path`/api/users/${id}`),

    patchUser: (
      id: Id,
      { name, email, newPassword }: { name?: string; email?: string; newPassword?: string },
    ) =>
      request<UserResponse>("PATCH", path`/api/users/${id}`, {
        body: { name, email, new_password: newPassword || undefined },
      }),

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
      requireArgument(id, "userId");
      return await request<LoginLink>("POST", path`/api/users/${id}/login-link`, {
        body: { kind, expires_at: expiresAt || undefined },
      });
    },

    async revokeLoginLink(token: string | undefined) {
      requireArgument(token, "token");
      return await request<{ ok: true }>("DELETE", "/api/users/login-links", { body: { token } });
    },

    listUserLoginLinks: (query: { page?: number; limit?: number; status?: string } = {}) => {
      const { page, limit, status } = query;
      return request<{ items: ListedLoginLink[]; total: number; page: number; limit: number }>(
        "GET",
        withQuery("/api/users/login-links", { page, limit, status }),
      );
    },
  };
}
