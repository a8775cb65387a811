/*
 * Turns a raw request into a `Reply`. `answer` wraps `ask`, which finds the route by method and
 * path, reads the body and then lets the call through in stages: root routes need nothing more,
 * open ones a group, member ones a session as well, and admin ones a user with `is_admin`. On the
 * way the call gains the `group` and `user` that the endpoint's type asks for. An endpoint may
 * return a plain value, a `Reply` or a promise of either, or throw a `Refusal`.
 */
import type { IncomingMessage } from "node:http";
import { accountRoutes, SESSION_COOKIE } from "./accounts.ts";
import { articleRoutes } from "./articles.ts";
import { conferenceRoutes } from "./conferences.ts";
import { dialogRoutes } from "./dialogs.ts";
import { documentFileRoutes } from "./documentFiles.ts";
import { documentRoutes } from "./documents.ts";
import { graphRoutes } from "./graph.ts";
import { pushRoutes } from "./push.ts";
import { Refusal, Reply, type RootCall, type Route, type Routes } from "./Route.ts";
import { readForm } from "./readForm.ts";
import { registrationRoutes, rootRoutes } from "./registration.ts";
import { roomRoutes } from "./rooms.ts";
import { tagRoutes } from "./tags.ts";
import { userRoutes } from "./users.ts";
import { voicePackageRoutes } from "./voicePackages.ts";

/** Everything the service can do for a group, subject by subject. */
const GROUP_ROUTES: Routes = {
  ...accountRoutes,
  ...registrationRoutes,
  ...userRoutes,
  ...tagRoutes,
  ...articleRoutes,
  // Before the documents: "export" is no document's id.
  ...documentFileRoutes,
  ...documentRoutes,
  ...conferenceRoutes,
  ...roomRoutes,
  ...dialogRoutes,
  ...graphRoutes,
};

type Question = Pick<RootCall, "groups" | "push" | "origin"> & {
  method: string;
  path: string;
  headers: IncomingMessage["headers"];
  content: Buffer;
};

const ROOT_ROUTES: Routes = { ...rootRoutes, ...pushRoutes, ...voicePackageRoutes };

/** What the service says to a request, failures included. */
export async function answer(question: Question): Promise<Reply> {
  try {
    // The `await` has to stand inside the `try`: only so is a `Refusal` from an asynchronous
    // endpoint caught here, too. Other errors go on to the caller.
    const result = await ask(question);
    return result instanceof Reply ? result : new Reply(200, result);
  } catch (error) {
    if (error instanceof Refusal) return new Reply(error.status, error.body);
    throw error;
  }
}

function ask({ method, path, headers, content, groups, push, origin }: Question) {
  const url = new URL(path, origin);
  // "/g/sales/api/articles" gives "sales" and "/api/articles". A path that doesn't fit, such as
  // "/g/sales" with nothing after it, is looked up among the root routes.
  const [, shortName, inGroup] = url.pathname.match(/^\/g\/([^/]+)(\/.*)$/) ?? [];
  const { route, params } = findRoute(inGroup ? GROUP_ROUTES : ROOT_ROUTES, method, inGroup ?? url.pathname);
  const form = readForm(content, headers["content-type"] ?? "");
  const call: RootCall = { groups, push, origin, params, query: url.searchParams, headers, ...form };
  if (route.access === "root") return route.answer(call);

  const group = groups.get(decodeURIComponent(shortName ?? ""));
  if (!group) throw new Refusal(404, "Group not found");
  if (route.access === "open") return route.answer({ ...call, group });

  const token = headers.cookie?.match(`${SESSION_COOKIE}=([^;]+)`)?.[1];
  const userId = group.sessions.get(token ?? "");
  // A token whose session or user is gone finds nobody here and counts as ended.
  const user = group.users.find(({ id }) => id === userId);
  if (!user) {
    // Only a call that brings a token can have had a session; without one it gets the plain 401.
    if (token && route.answerEnded) return route.answerEnded({ ...call, group });
    // An ended session is taken back.
    const headers: Record<string, string> = token
      ? { "Set-Cookie": `${SESSION_COOKIE}=; Path=/g/${shortName}; Max-Age=0` }
      : {};
    return new Reply(401, { detail: "Not authenticated" }, headers);
  }
  if (route.access === "admin" && !user.is_admin) throw new Refusal(403, "Administrator rights required");
  return route.answer({ ...call, group, user });
}

/**
 * Takes the first pattern, in the order of the object's keys, that has the same method, the same
 * number of words and equal fixed words.
 */
function findRoute(
  routes: Routes,
  method: string,
  path: string,
): { route: Route; params: Record<string, string> } {
  const words = path.split("/");
  for (const [pattern, route] of Object.entries(routes)) {
    const [routeMethod, routePath = ""] = pattern.split(" ");
    const routeWords = routePath.split("/");
    if (routeMethod !== method || routeWords.length !== words.length) continue;
    const params: Record<string, string> = {};
    const fits = routeWords.every((routeWord, i) => {
      const word = words[i] ?? "";
      if (!routeWord.startsWith(":")) return routeWord === word;
      // Decoded only after the path was split, so an encoded slash stays within its parameter.
      params[routeWord.slice(1)] = decodeURIComponent(word);
      return true;
    });
    if (fits) return { route, params };
  }
  throw new Refusal(404, "Not Found");
}
