/*
 * Keeps the push registrations and the watched documents in the shared `push` state and hands out
 * its messages by topic. Registering and removing both replace the list of registrations with a
 * filtered copy.
 */
import { Refusal, Reply, type Routes, root, text } from "./Route.ts";

/** The gateway of notifications, and what the push server answers to those who only ask. */
export const pushRoutes: Routes = {
  "POST /api/push/subscription": root(({ push, groups, body }) => {
    const registration = {
      group: text(body, "group"),
      user_login: text(body, "user_login"),
      endpoint: text(body, "endpoint"),
    };
    if (!groups.has(registration.group)) throw new Refusal(404, "Group not found");
    // An equal registration is taken out before the new one is appended, so sending the same one
    // twice leaves a single entry.
    const others = push.registrations.filter(
      ({ group, user_login, endpoint }) =>
        group !== registration.group ||
        user_login !== registration.user_login ||
        endpoint !== registration.endpoint,
    );
    push.registrations = [...others, registration];
    return { ok: true };
  }),

  "DELETE /api/push/subscription": root(({ push, query }) => {
    // Whoever names no topic means all of them.
    const topic = query.get("topic") ?? "";
    // An empty topic leaves the prefix "/", which every path has. A missing group or login is null
    // and equals no registration, so nothing is removed and the answer is 404.
    const left = push.registrations.filter(
      ({ group, user_login, endpoint }) =>
        group !== query.get("group") ||
        user_login !== query.get("user_login") ||
        !new URL(endpoint).pathname.startsWith(`/${topic}`),
    );
    if (left.length === push.registrations.length) throw new Refusal(404, "Subscription not found");
    push.registrations = left;
    return new Reply(204);
  }),

  "POST /api/push/watch": root(({ push, body }) => {
    const title = typeof body.document_title === "string" ? body.document_title : undefined;
    push.watched.push({ group: text(body, "group"), documentId: Number(body.document_id), title });
    return { ok: true };
  }),

  "GET /:topic/json": root(({ push, params, query }) => {
    // One JSON object per line; without `since` the value "all" is passed on.
    const messages = push.messagesSince(params.topic ?? "", query.get("since") ?? "all");
    return new Reply(200, messages.map((message) => `${JSON.stringify(message)}\n`).join(""));
  }),
};
