/*
 * Binds the calls for the user's own account to one injected `request`, which does the sending.
 * Name, email and password are all changed through the same PATCH address, so the server can tell
 * the two kinds of change apart only by the members of the body. What the assistant remembers is
 * read page by page and deleted by `uuid`.
 */
import type { Request } from "./groupRequests.ts";
import { path, withQuery } from "./paths.ts";
import { requestUser, type UserResponse } from "./users.ts";

export type ApiKey = { id: number; name: string; is_active?: boolean; last_used_at?: string | null };

/** What the assistant remembers about the user. */
export type UserFact = { uuid: string; text_repr: string; kind: string; updated_at: string };

/** The signed-in user's own account. */
export function accountCalls(request: Request) {
  return {
    getProfile: () => requestUser(request, "/auth/profile"),

    updateProfile: ({ name, email }: { name?: string; email?: string }) =>
      request<UserResponse>("PATCH", "/auth/me", { body: { name, email } }),

    changePassword: ({ currentPassword, newPassword }: { currentPassword: string; newPassword: string }) =>
      request<UserResponse>("PATCH", "/auth/me", {
        body: { current_password: currentPassword, new_password: newPassword },
      }),

    /** The only answer that ever carries the key's value. */
    generateApiKey: ({ name = "API Key" }: { name?: string } = {}) =>
      request<{ api_key: string }>("POST", "/auth/api-keys", { body: { name } }),

    listApiKeys: () => request<ApiKey[]>("GET", "/auth/api-keys"),

    // Each default fills in on its own: `{ page: 3 }` asks for page 3 with a limit of 50.
    listMyFacts: ({ page = 1, limit = 50 }: { page?: number; limit?: number } = {}) =>
      request<{ items: UserFact[]; total: number; page: number; pages: number }>(
        "GET",
        withQuery("/api/profile/shared-facts", { page, limit }),
      ),

    deleteMyFact: (uuid: string) => request<null>("DELETE", path`/api/profile/shared-facts/${uuid}`),
  };
}
