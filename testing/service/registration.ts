/*
 * Answers the calls by which somebody finds a group, founds one or joins one. The first two work
 * on the map of all groups, keyed by short name, while joining works on a single group that the
 * route wrapper has already picked. Founding builds the group and its first user aside and puts
 * the group into the map afterwards.
 */
import { openSession } from "./accounts.ts";
import { emptyGroup } from "./Group.ts";
import { open, Refusal, Reply, type Routes, root, text } from "./Route.ts";
import { addUser } from "./users.ts";

/** Looking a group up and founding one: the only calls outside any group. */
export const rootRoutes: Routes = {
  "GET /api/groups/validate/:shortName": root(({ groups, params }) => {
    const group = groups.get(params.shortName ?? "");
    if (!group) throw new Refusal(404, "Group not found");
    return { short_name: group.short_name, display_name: group.display_name };
  }),

  "POST /auth/register-group": root(({ groups, body }) => {
    const shortName = text(body, "short_name");
    if (groups.has(shortName)) throw new Refusal(409, "Group with this short name already exists");
    const group = emptyGroup(shortName, text(body, "display_name"));
    const email = text(body, "user_email");
    // The name is optional here, unlike in the call below, and the email stands in for it.
    const name = typeof body.user_name === "string" ? body.user_name : email;
    const founder = addUser(group, { email, name, password: text(body, "user_password") });
    founder.is_admin = true;
    // Comes after the fields of the body have been read, so that a request refused for one of them
    // leaves no half-made group in the map. The id in the reply is the size of the map after this
    // step: with two groups there before, the new one gets 3.
    groups.set(shortName, group);
    const { display_name } = group;
    return new Reply(
      201,
      { id: groups.size, short_name: shortName, display_name, created_at: founder.created },
      openSession(group, founder),
    );
  }),
};

export const registrationRoutes: Routes = {
  "POST /auth/register": open(({ group, body }) => {
    if (group.registration === "closed") throw new Refusal(403, "Registration is disabled");
    // A group in neither of these two modes lets people in without looking at a code.
    if (group.registration === "invite" && body.invite_code !== group.inviteCode) {
      throw new Refusal(403, "A valid invite code is required");
    }
    const email = text(body, "email");
    if (group.users.some((user) => user.email === email)) throw new Refusal(409, "Email already registered");
    return new Reply(
      201,
      addUser(group, { email, name: text(body, "name"), password: text(body, "password") }),
    );
  }),
};
