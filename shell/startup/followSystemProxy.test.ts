/*
 * Drives followSystemProxy through two cases where the variables name a proxy for plain requests
 * only. The first runs local servers and records which requests reach the proxy; the second
 * empties the global slot of the dispatcher and checks that the runtime's proxying stays on.
 */
import { once } from "node:events";
import http, { createServer } from "node:http";
import { createServer as createSecureServer } from "node:https";
import type { AddressInfo, Server } from "node:net";
import { expect, onTestFinished, test, vi } from "vitest";
import { guardedFetch } from "../../src/platform/guardedFetch.ts";
import { createCertificates } from "../../testing/service/certificates.ts";
import { followSystemProxy } from "./followSystemProxy.ts";

/**
 * Port 0 lets the system choose a free one, so the address is read only after `listening`.
 */
async function listen(server: Server) {
  server.listen(0);
  await once(server, "listening");
  onTestFinished(() => void server.close());
  return (server.address() as AddressInfo).port;
}

test("a proxy for plain requests, such as a cache for packages, gets no secure ones", async () => {
  const refused: unknown[] = [];
  const proxy = createServer((request, response) => response.end(`cached ${request.url}`));
  // A secure request through a proxy arrives as CONNECT, so `refused` stays empty only while both
  // the fetch and the socket go around it.
  proxy.on("connect", ({ url }, client) => {
    refused.push(url);
    client.end("HTTP/1.1 403 Forbidden\r\n\r\n");
  });
  const { certPem, keyPem } = createCertificates();
  const port = await listen(createSecureServer({ cert: certPem, key: keyPem }));
  followSystemProxy({ http_proxy: `127.0.0.1:${await listen(proxy)}` });

  // This name of the computer is not known as one, and the certificate does not bear it.
  await expect(guardedFetch(`https://127.0.0.2:${port}`)).rejects.toThrow("certificate refused");
  const socket = new WebSocket(`wss://127.0.0.2:${port}`);
  await once(socket, "error");
  expect(refused).toEqual([]);
  const response = await guardedFetch("http://korvan.example/list");
  expect(await response.text()).toBe("cached http://korvan.example/list");
});

test("a runtime that keeps its sender elsewhere goes on following the proxy", () => {
  // With this slot empty, sendSecureDirectly returns after its warning and does not call
  // stopFollowing.
  Reflect.set(globalThis, Symbol.for("undici.globalDispatcher.2"), undefined);
  const stopFollowing = vi.fn();
  vi.spyOn(http, "setGlobalProxyFromEnv").mockReturnValueOnce(stopFollowing);
  const warn = vi.spyOn(console, "warn").mockReturnValueOnce();
  followSystemProxy({ http_proxy: "127.0.0.1:8080" });
  expect(stopFollowing).not.toHaveBeenCalled();
  expect(warn).toHaveBeenCalledOnce();
});
