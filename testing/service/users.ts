/*
 * Keeps the users of a group and answers the calls that search, list, create, change and delete
 * them, along with their roles and login links. A user's row is sent to clients as it is, so the
 * password lies apart in a map by user id, and sessions lie in another map from token to user id.
 * Changes are made on the row itself, which is then stamped with a new time. Deleting or
 * deactivating somebody also ends that user's sessions.
 */
import { randomUUID } from "node:crypto";
import type { RoleResponse as Role, UserResponse as User } from "../../src/domain/services/client/users.ts";
import type { Group } from "./Group.ts";
import { admin, find, member, nextId, Refusal, Reply, type Routes, text } from "./Route.ts";

export type { Role, User };

/** A link by which a user signs in without a password. */
export type LoginLink = {
  id: number;
  token: string;
  target_user_id: number;
  /**
   * Copied when the link is made, so it keeps the old address if the user's email changes later.
   */
  target_email: string;
  kind: string;
  status: "active" | "used" | "revoked";
  /**
   * Null when the request for the link named no end.
   */
  expires_at: string | null;
  created: string;
};

/**
 * Doesn't check whether the email is taken; callers do so first, except when founding a group,
 * which has no users yet. The new user is active, without a role and without administrator rights,
 * and a caller that wants it otherwise changes the returned row, which is the stored one.
 */
export function addUser(
  group: Group,
  { email, name, password }: { email: string; name: string; password: string },
) {
  const now = new Date().toISOString();
  const id = nextId(group.users);
  const user: User = {
    id,
    email,
    name,
    is_admin: false,
    is_active: true,
    role: null,
    created: now,
    updated_at: now,
  };
  group.users.push(user);
  group.passwords.set(id, password);
  return user;
}

/**
 * With self given, that user's own row doesn't count as a conflict, so an unchanged address can be
 * sent again.
 */
export function checkEmailIsFree(group: Group, email: string, self?: User) {
  const isTaken = group.users.some((user) => user.email === email && user !== self);
  if (isTaken) throw new Refusal(409, "User with this email already exists");
}

/**
 * Makes a copy without the description, so a later change to the role doesn't by itself reach the
 * users who hold it.
 */
export function roleOf(role: Role) {
  return { id: role.id, name: role.name, color: role.color };
}

export const userRoutes: Routes = {
  "GET /api/users/search": member(({ group, query }) => {
    const part = (query.get("q") ?? "").toLowerCase();
    // The limit applies after the filter, and the result carries three fields only, since any
    // member may search while the full rows are for administrators.
    return group.users
      .filter(({ name, email }) => name.toLowerCase().includes(part) || email.toLowerCase().includes(part))
      .slice(0, Number(query.get("limit") ?? 20))
      .map(({ id, name, email }) => ({ id, name, email }));
  }),

  "GET /api/users/login-links": admin(({ group, query }) => {
    const status = query.get("status");
    // A missing or empty status keeps all links.
    const links = group.loginLinks.filter((link) => !status || link.status === status);
    const page = Number(query.get("page") ?? 1);
    const limit = Number(query.get("limit") ?? 50);
    // Page 2 with a limit of 50 gives the links at 50 to 99. The total counts those that passed
    // the filter, not those on the page.
    return { items: links.slice((page - 1) * limit, page * limit), total: links.length, page, limit };
  }),

  "DELETE /api/users/login-links": admin(({ group, body }) => {
    const link = group.loginLinks.find(({ token }) => token === body.token);
    if (!link) throw new Refusal(404, "Login link not found");
    // The link stays in the list with its new status, so administrators still see it.
    link.status = "revoked";
    return { ok: true };
  }),

  "GET /api/users": admin(({ group, query }) => {
    const size = Number(query.get("page_size") ?? 100);
    // Pages count from 1: page 3 of size 100 starts at index 200. A start beyond the end gives an
    // empty list.
    const start = (Number(query.get("page") ?? 1) - 1) * size;
    return group.users.slice(start, start + size);
  }),

  "POST /api/users/create": admin(({ group, body }) => {
    const email = text(body, "email");
    checkEmailIsFree(group, email);
    return new Reply(
      201,
      addUser(group, { email, name: String(body.name ?? ""), password: text(body, "password") }),
    );
  }),

  "GET /api/users/:id": admin(({ group, params }) => find(group.users, params.id, "User")),

  "PATCH /api/users/:id": admin(({ group, params, body }) => {
    const user = find(group.users, params.id, "User");
    // Comes before the first assignment, so a taken address leaves the whole user unchanged.
    if (body.email !== undefined) checkEmailIsFree(group, text(body, "email"), user);
    if (body.email !== undefined) user.email = text(body, "email");
    if (body.name !== undefined) user.name = String(body.name);
    if (body.new_password !== undefined) group.passwords.set(user.id, text(body, "new_password"));
    return touched(user);
  }),

  "DELETE /api/users/:id": admin(({ group, user: self, params }) => {
    const user = find(group.users, params.id, "User");
    // Compares the rows themselves, so the user of the call and the one found must both come from
    // group.users.
    if (user === self) throw new Refusal(400, "You cannot delete yourself");
    group.users.splice(group.users.indexOf(user), 1);
    closeSessions(group, user);
    return new Reply(204);
  }),

  "POST /api/users/:id/toggle-active": admin(({ group, user: self, params }) => {
    const user = find(group.users, params.id, "User");
    if (user === self) throw new Refusal(400, "You cannot deactivate yourself");
    user.is_active = !user.is_active;
    // Switching a user back on opens no session; the user has to sign in again.
    if (!user.is_active) closeSessions(group, user);
    return touched(user);
  }),

  "POST /api/users/:id/toggle-admin": admin(({ group, user: self, params }) => {
    const user = find(group.users, params.id, "User");
    // Whoever calls this is an administrator and stays one, so the call can't leave the group
    // without any.
    if (user === self) throw new Refusal(400, "You cannot change your own administrator rights");
    user.is_admin = !user.is_admin;
    return touched(user);
  }),

  "PATCH /api/users/:id/role": admin(({ group, params, body }) => {
    const user = find(group.users, params.id, "User");
    // The id arrives in the body, possibly as a number, and is turned into text like the ids in
    // the paths. The flag is_admin stays as it is, whatever the role.
    user.role = roleOf(find(group.roles, String(body.role_id), "Role"));
    return touched(user);
  }),

  "POST /api/users/:id/login-link": admin(({ group, params, body }) => {
    const user = find(group.users, params.id, "User");
    const link: LoginLink = {
      id: nextId(group.loginLinks),
      token: randomUUID(),
      target_user_id: user.id,
      target_email: user.email,
      kind: text(body, "kind"),
      status: "active",
      expires_at: body.expires_at === undefined ? null : text(body, "expires_at"),
      created: new Date().toISOString(),
    };
    group.loginLinks.push(link);
    // The token is returned here so that the administrator can pass the link on; the id and the
    // status are seen in the list of links.
    return { token: link.token, group: group.short_name, kind: link.kind, expires_at: link.expires_at };
  }),

  "GET /api/roles": member(({ group }) => group.roles),
};

/**
 * Changes the row in place and returns it, so that a route can answer with the new time in one
 * step.
 */
function touched(user: User) {
  user.updated_at = new Date().toISOString();
  return user;
}

function closeSessions(group: Group, user: User) {
  // A user may have several sessions, so the loop goes through them all. Deleting the current
  // entry while iterating over a Map skips none of the others.
  for (const [token, userId] of group.sessions) {
    if (userId === user.id) group.sessions.delete(token);
  }
}
