import { once } from "node:events";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import type { IncomingMessage, ServerResponse } from "node:http";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { answer } from "./answer.ts";
import { createCertificates } from "./certificates.ts";
import { PushServer } from "./PushServer.ts";
import { Reply } from "./Route.ts";
import { type Switch, takeSwitch } from "./Switch.ts";
import { sampleGroups } from "./sampleGroups.ts";

const LOGGED_BODY_LIMIT = 1024 * 1024;
/** For a run of tests with a slow line to the service. */
const LATE_MS = Number(process.env.KORVAN_TEST_SERVICE_LATE_MS ?? 0);

type LoggedRequest = {
  method: string;
  /** With the query, as it was sent. */
  path: string;
  headers: IncomingMessage["headers"];
  /** The body as text, "" for one above a megabyte. */
  body: string;
};

/** The service on this machine, with two sample groups in memory. */
export async function startService() {
  const { caPem, certPem, keyPem, browserSwitch } = createCertificates();
  const folder = mkdtempSync(join(tmpdir(), "korvan-service-"));
  const caFile = join(folder, "authority.pem");
  writeFileSync(caFile, caPem);

  const groups = new Map(sampleGroups().map((group) => [group.short_name, group]));
  const push = new PushServer();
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

  server.on("upgrade", (request, connection, head) => push.listen(request, connection, head));

  // A connection that was still being opened at the end is in nobody's list, and the end would wait for it.
  server.on("secureConnection", (socket) => {
    if (!server.listening) socket.destroy();
  });

  async function listen(port: number) {
    server.listen(port, "127.0.0.1");
    await once(server, "listening");
    return (server.address() as AddressInfo).port;
  }

  async function close() {
    if (!server.listening) return;
    const closed = new Promise((resolve) => server.close(resolve));
    server.closeAllConnections();
    push.disconnectAll();
    await closed;
  }

  const port = await listen(0);
  const origin = `https://127.0.0.1:${port}`;

  async function handle(request: IncomingMessage, response: ServerResponse) {
    const { method = "GET", url: path = "/", headers } = request;
    const active = takeSwitch(switches, `${method} ${path}`);
    const content = await readContent(request, { keepsAll: active?.status === undefined });
    const body = content.length > LOGGED_BODY_LIMIT ? "" : content.toString();
    log.push({ method, path, headers, body });

    const delayMs = active?.delayMs ?? LATE_MS;
    if (delayMs) await delay(delayMs, undefined, { signal: stopped.signal });
    if (active?.fault === "silence") return;
    const reply =
      active?.status === undefined
        ? await answer({ method, path, headers, content, groups, push, origin })
        : new Reply(active.status, active.body ?? "", active.headers);
    await send(response, reply, active?.fault);
  }

  return {
    origin,
    /** The authority that clients have to trust, for `NODE_EXTRA_CA_CERTS`. */
    caFile,
    /** The same for browsers, for `KORVAN_BROWSER_SWITCHES`. */
    browserSwitch,
    log,
    switches,
    groups,
    push,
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

async function readContent(request: IncomingMessage, { keepsAll }: { keepsAll: boolean }) {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request) {
    size += chunk.length;
    if (keepsAll || size <= LOGGED_BODY_LIMIT) chunks.push(chunk);
    else chunks.length = 0;
  }
  return Buffer.concat(chunks);
}

async function send(response: ServerResponse, { status, body, headers }: Reply, fault: Switch["fault"]) {
  if (fault === "drop-in-header") {
    response.socket?.end("HTTP/1.1 200 OK\r\nContent-Ty");
    return;
  }
  if (typeof body === "function") {
    body(response);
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
