/*
 * Checks guardedFetch against local servers: which redirects it follows, what it takes along, and
 * how it words failures. The redirect cases use two HTTPS services, so that both a move within one
 * origin and a move to another can be seen in their request logs. Certificates and the proxy are
 * set for the whole process, so each test sets what it depends on, and the proxy is taken back at
 * the end.
 */
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { createServer, setGlobalProxyFromEnv } from "node:http";
import type { AddressInfo } from "node:net";
import { setDefaultCACertificates } from "node:tls";
import { expect, onTestFinished, test } from "vitest";
import { startService } from "../../testing/service/startService.ts";
import { startTrustedService } from "../../testing/startTrustedService.ts";
import { guardedFetch } from "./guardedFetch.ts";

const headers = { Cookie: "session=1", "Content-Type": "text/plain" };
const get = { method: "GET", headers };
const post = {
  method: "POST",
  headers,
  // A function rather than a finished stream: a 307 sends the body twice, and each call yields
  // "secret" from the start.
  async *body() {
    yield Buffer.from("secret");
  },
};
/**
 * Even after a 302 the POST stays a POST with its body, where plain fetch would turn it into a
 * GET.
 */
const sameAgain = { method: "POST", body: "secret", headers: { cookie: "session=1" } };

test.each([
  { sent: post, status: 302, to: "/next", arrives: sameAgain },
  { sent: post, status: 307, to: "/next", arrives: sameAgain },
  {
    sent: post,
    status: 303,
    to: "/next",
    arrives: { method: "GET", body: "", headers: { cookie: "session=1" } },
  },
  { sent: get, status: 302, to: "other", arrives: { method: "GET" } },
  { sent: post, status: 307, to: "other", refused: /^POST redirected to https:/ },
  { sent: post, status: 303, to: "other", refused: /^POST redirected to https:/ },
  { sent: { ...get, trusts: () => false }, status: 302, to: "other", refused: /^GET redirected to https:/ },
  { sent: get, status: 301, to: "http://127.0.0.1/", refused: "GET redirected to http://127.0.0.1" },
])("a $sent.method redirected by $status to $to", async ({ sent, status, to, arrives, refused }) => {
  const service = await startTrustedService();
  const other = await startService();
  onTestFinished(() => other.stop());
  // This replaces the default list, so both services must be in it; otherwise a redirect to the
  // other one would fail for its certificate.
  setDefaultCACertificates([service, other].map(({ caFile }) => readFileSync(caFile, "utf8")));
  const Location = to === "other" ? `${other.origin}/next` : to;
  service.switches.push({ match: "/first", status, headers: { Location } }, { status: 200 });
  other.switches.push({ status: 200 });

  const answer = guardedFetch(`${service.origin}/first`, sent);
  if (refused) await expect(answer).rejects.toThrow(refused);
  else expect((await answer).url).toMatch(/\/next$/);
  // The service's log comes first, so slice(1) drops the request to /first and leaves what was
  // sent after the redirect. For a refused redirect that must be nothing.
  const next = [...service.log, ...other.log].slice(1);
  expect(next).toMatchObject(arrives ? [arrives] : []);
  expect(other.log.some((request) => request.headers.cookie)).toBe(false);
});

test("redirects in a circle end", async () => {
  const service = await startTrustedService();
  service.switches.push({ status: 302, headers: { Location: "/again" } });
  await expect(guardedFetch(service.origin)).rejects.toThrow("more than 5 redirects");
  // Redirects are counted from 0 and refused at 5, so the sixth answer is the one that throws: one
  // first request and five followed redirects.
  expect(service.log).toHaveLength(6);
});

test("a certificate that nobody vouches for is named as the reason", async () => {
  const service = await startService();
  onTestFinished(() => service.stop());
  setDefaultCACertificates([]);
  const reason = "certificate refused (UNABLE_TO_VERIFY_LEAF_SIGNATURE)";
  await expect(guardedFetch(service.origin)).rejects.toThrow(new TypeError(reason));
});

test("a proxy that lets nothing through is named as the reason", async () => {
  const proxy = createServer().on("connect", (_request, client) =>
    client.end("HTTP/1.1 407 Proxy Authentication Required\r\nProxy-Authenticate: Basic\r\n\r\n"),
  );
  proxy.listen(0, "127.0.0.1");
  await once(proxy, "listening");
  const { port } = proxy.address() as AddressInfo;
  // An https address makes the client send CONNECT to the proxy, which answers 407 before the host
  // name matters. The returned function restores the settings for later tests.
  const forgetProxy = setGlobalProxyFromEnv({ HTTPS_PROXY: `http://127.0.0.1:${port}` });
  onTestFinished(() => {
    forgetProxy();
    proxy.close();
  });
  const reason = new TypeError("proxy answered with 407");
  await expect(guardedFetch("https://korvan.example")).rejects.toThrow(reason);
});
