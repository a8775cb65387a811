import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import type { IncomingMessage, ServerResponse } from "node:http";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { accountRoutes, SESSION_COOKIE } from "./accounts.ts";
import { articleRoutes } from "./articles.ts";
import { createCertificates } from "./certificates.ts";
import { conferenceRoutes } from "./conferences.ts";
import { dialogRoutes } from "./dialogs.ts";
import { documentFileRoutes } from "./documentFiles.ts";
import { documentRoutes } from "./documents.ts";
import type { Group } from "./Group.ts";
import { graphRoutes } from "./graph.ts";
import { Refusal, Reply, type RootCall, type Route, type Routes } from "./Route.ts";
import { readForm } from "./readForm.ts";
import { registrationRoutes, rootRoutes } from "./registration.ts";
import { type Switch, takeSwitch } from "./Switch.ts";
import { sampleGroups } from "./sampleGroups.ts";
import { tagRoutes } from "./tags.ts";
import { userRoutes } from "./users.ts";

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
  ...dialogRoutes,
  ...graphRoutes,
};

const LOGGED_BODY_LIMIT = 1024 * 1024;

export type LoggedRequest = {
  method: string;
  /** With the query, as it was sent. */
  path: string;
  headers: IncomingMessage["headers"];
  /** The body as text, "" for one above a megabyte. */
  body: string;
  sizeBytes: number;
};

export type Service = Awaited<ReturnType<typeof startService>>;

/** The service on this machine, with two sample groups in memory. */
export async function startService({ groups = sampleGroups() }: { groups?: Group[] } = {}) {
  const { caPem, certPem, keyPem } = createCertificates();
  const folder = mkdtempSync(join(tmpdir(), "korvan-service-"));
  const caFile = join(folder, "authority.pem");
  writeFileSync(caFile, caPem);

  const groupsByName = new Map(groups.map((group) => [group.short_name, group]));
  const log: LoggedRequest[] = [];
  const switches: Switch[] = [];
  const stopped = new AbortController();

  const server = createServer({ cert: certPem, key: keyPem }, (request, response) => {
    handle(request, response).catch((error) => {
      // A client that has gone, or the end of the service, leaves nobody to answer.
      if (!response.destroyed && !stopped.signal.aborted) console.error("[stand-in service]", error);
      response.destroy();
    });
  });

  async function listen(port: number) {
    await new Promise<void>((resolve, reject) => {
      server.once("error", reject);
      server.listen(port, "127.0.0.1", resolve);
    });
    return (server.address() as AddressInfo).port;
  }

  async function close() {
    server.closeAllConnections();
    if (server.listening) await new Promise((resolve) => server.close(resolve));
  }

  const port = await listen(0);
  const origin = `https://127.0.0.1:${port}`;

  async function handle(request: IncomingMessage, response: ServerResponse) {
    const { method = "GET", url: path = "/", headers } = request;
    const chunks: Buffer[] = [];
    for await (const chunk of request) chunks.push(chunk);
    const content = Buffer.concat(chunks);
    const body = content.length > LOGGED_BODY_LIMIT ? "" : content.toString();
    log.push({ method, path, headers, body, sizeBytes: content.length });

    const active = takeSwitch(switches, `${method} ${path}`);
    if (active?.delayMs) await delay(active.delayMs, undefined, { signal: stopped.signal });
    if (active?.fault === "silence") return;
    const reply =
      active?.status === undefined
        ? await answer({ method, path, headers, content, groups: groupsByName, origin })
        : new Reply(active.status, active.body ?? "", active.headers);
    await send(response, reply, active?.fault);
  }

  return {
    origin,
    /** The authority that clients have to trust, for `NODE_EXTRA_CA_CERTS`. */
    caFile,
    log,
    switches,
    groups: groupsByName,
    /** Refuses every connection until `comeBack`, as a server that is down. */
    goAway: close,
    comeBack: () => listen(port),
    async stop() {
      stopped.abort();
      await close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

type Question = Pick<RootCall, "groups" | "origin"> & {
  method: string;
  path: string;
  headers: IncomingMessage["headers"];
  content: Buffer;
};

async function answer(question: Question): Promise<Reply> {
  try {
    const result = await ask(question);
    return result instanceof Reply ? result : new Reply(200, result);
  } catch (error) {
    if (error instanceof Refusal) return new Reply(error.status, error.body);
    throw error;
  }
}

function ask({ method, path, headers, content, groups, origin }: Question) {
  const url = new URL(path, origin);
  const [, shortName, inGroup] = url.pathname.match(/^\/g\/([^/]+)(\/.*)$/) ?? [];
  const { route, params } = findRoute(inGroup ? GROUP_ROUTES : rootRoutes, method, inGroup ?? url.pathname);
  const form = readForm(content, headers["content-type"] ?? "");
  const call: RootCall = { groups, origin, path, params, query: url.searchParams, ...form };
  if (route.access === "root") return route.answer(call);

  const group = groups.get(decodeURIComponent(shortName ?? ""));
  if (!group) throw new Refusal(404, "Group not found");
  if (route.access === "open") return route.answer({ ...call, group });

  const token = headers.cookie?.match(`${SESSION_COOKIE}=([^;]+)`)?.[1];
  const userId = group.sessions.get(token ?? "");
  const user = group.users.find(({ id }) => id === userId);
  if (!user) {
    // An ended session is taken back.
    const headers: Record<string, string> = token
      ? { "Set-Cookie": `${SESSION_COOKIE}=; Path=/g/${shortName}; Max-Age=0` }
      : {};
    return new Reply(401, { detail: "Not authenticated" }, headers);
  }
  if (route.access === "admin" && !user.is_admin) throw new Refusal(403, "Administrator rights required");
  return route.answer({ ...call, group, user });
}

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
      params[routeWord.slice(1)] = decodeURIComponent(word);
      return true;
    });
    if (fits) return { route, params };
  }
  throw new Refusal(404, "Not Found");
}

async function send(response: ServerResponse, { status, body, headers }: Reply, fault: Switch["fault"]) {
  if (fault === "drop-in-header") {
    response.socket?.end("HTTP/1.1 200 OK\r\nContent-Ty");
    return;
  }
  const isRaw = typeof body === "string" || Buffer.isBuffer(body);
  const content = status === 204 ? "" : isRaw ? body : JSON.stringify(body);
  response.writeHead(status, {
    ...(isRaw ? {} : { "Content-Type": "application/json" }),
    ...(status === 204 ? {} : { "Content-Length": Buffer.byteLength(content) }),
    ...headers,
  });
  if (fault) {
    response.write(content.slice(0, Math.ceil(content.length / 2)));
    if (fault === "drop-in-body") setTimeout(() => response.destroy(), 20);
    return;
  }
  response.end(content);
}
