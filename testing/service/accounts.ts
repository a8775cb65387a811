/*
 * Answers the calls by which people sign in and look after their own account: profile, password,
 * API keys and remembered facts. Signing in files a random token under the user's id in the
 * group's `sessions` and sends it out as a cookie; `ask` in answer.ts turns that cookie back into
 * the `user` that the member routes receive. Keys and facts of all users share one list per group,
 * so these routes go by that user's id.
 */
import { randomUUID } from "node:crypto";
import type { Group } from "./Group.ts";
import { member, nextId, open, pageOf, Refusal, Reply, type Routes, text } from "./Route.ts";
import { checkEmailIsFree, type User } from "./users.ts";

export type ApiKey = {
  id: number;
  user_id: number;
  name: string;
  is_active: boolean;
  last_used_at: string | null;
};

/** What the assistant remembers about a user. */
export type Fact = { uuid: string; user_id: number; text_repr: string; kind: string; updated_at: string };

export const SESSION_COOKIE = "korvan_session";

/** Opens a session and gives the answer's headers for it. */
export function openSession(group: Group, user: User) {
  const token = randomUUID();
  group.sessions.set(token, user.id);
  // The path limits the cookie to one group, so a browser can be signed in to several groups under
  // the same cookie name.
  return { "Set-Cookie": `${SESSION_COOKIE}=${token}; Path=/g/${group.short_name}; HttpOnly; Secure` };
}

export const accountRoutes: Routes = {
  "POST /auth/login": open(({ group, body }) => {
    const user = group.users.find(({ email }) => email === body.email);
    const isRight = user?.is_active && group.passwords.get(user.id) === body.password;
    // An unknown email, an inactive user and a wrong password get the same answer.
    if (!user || !isRight) throw new Refusal(401, "Invalid email or password");
    return new Reply(200, user, openSession(group, user));
  }),

  "GET /auth/profile": member(({ user }) => user),

  "PATCH /auth/me": member(({ group, user, body }) => {
    if (body.new_password !== undefined) {
      if (group.passwords.get(user.id) !== body.current_password) {
        throw new Refusal(400, "Current password is incorrect");
      }
      group.passwords.set(user.id, text(body, "new_password"));
    }
    // Comes before both assignments, so a refused email leaves name and email as they were.
    if (body.email !== undefined) checkEmailIsFree(group, text(body, "email"), user);
    if (body.name !== undefined) user.name = String(body.name);
    if (body.email !== undefined) user.email = text(body, "email");
    user.updated_at = new Date().toISOString();
    return user;
  }),

  "GET /auth/api-keys": member(({ group, user }) => group.apiKeys.filter((key) => key.user_id === user.id)),

  "POST /auth/api-keys": member(({ group, user, body }) => {
    const name = text(body, "name");
    group.apiKeys.push({
      id: nextId(group.apiKeys),
      user_id: user.id,
      name,
      is_active: true,
      last_used_at: null,
    });
    // The key is handed out only here, as `kv_` and 32 hex digits: the stored row doesn't contain
    // it.
    return { api_key: `kv_${randomUUID().replaceAll("-", "")}` };
  }),

  "GET /api/profile/shared-facts": member(({ group, user, query }) =>
    pageOf(
      group.facts.filter((fact) => fact.user_id === user.id),
      query,
    ),
  ),

  "DELETE /api/profile/shared-facts/:uuid": member(({ group, user, params }) => {
    // Somebody else's fact is answered with 404, just like one that doesn't exist.
    const index = group.facts.findIndex((fact) => fact.uuid === params.uuid && fact.user_id === user.id);
    if (index < 0) throw new Refusal(404, "Fact not found");
    group.facts.splice(index, 1);
    return new Reply(204);
  }),
};
