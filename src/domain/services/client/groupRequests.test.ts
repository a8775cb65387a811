/*
 * Drives the client's calls against a local HTTPS service and checks what comes out: the kind and
 * text of each failure, the parsed answer, or the session cookie that is kept. A test normally
 * gets service and client from `startClient`, puts an entry into `service.switches` to bend the
 * next answers, makes a call and compares the result. What was sent is read from the service's own
 * log. Switches stay in the list until a test replaces or removes them, so their order and
 * clearing matter. Two tests call the reading functions directly, because the limits on a body can
 * be shown there without a client.
 */
import { readFileSync } from "node:fs";
import { setDefaultCACertificates } from "node:tls";
import { gzipSync } from "node:zlib";
import { expect, onTestFinished, test, vi } from "vitest";
import type { Switch } from "../../../../testing/service/Switch.ts";
import { startService } from "../../../../testing/service/startService.ts";
import { startClient } from "../../../../testing/startClient.ts";
import { withWindowGroup } from "../groups/WindowGroupContext.ts";
import { bufferWithTimeout, readAnswer } from "./answers.ts";

/**
 * More than 5000 characters, so that the cut to 2000 in the message of an error can be seen.
 */
const PAGE = `<html><h1>502 Bad Gateway</h1>${"long ".repeat(1000)}</html>`;

/**
 * Each row is a fault and the fields that the error must have. The rows for `detail` differ on
 * purpose: a text is taken alone, a list is written anew without its spaces, and an object leaves
 * the whole body as it came, spaces included. Rows with status 200 and an unusable body expect a
 * 502, since the fault lies with whatever answered. 65 MB of blanks are 68157440 bytes, just over
 * the limit of 67108864.
 */
const failures: { what: string; fault: Switch; timeoutMs?: number; expected: object }[] = [
  {
    what: "a refused session, twice",
    fault: { status: 401 },
    expected: { name: "AuthError", status: undefined, message: "Auth failed after re-login attempt" },
  },
  {
    what: "403",
    fault: { status: 403, body: '{"detail":"Administrator rights required"}' },
    expected: {
      name: "ClientError",
      status: 403,
      message: "Client 403: Administrator rights required",
      body: "Administrator rights required",
    },
  },
  {
    what: "404 without a detail",
    fault: { status: 404, body: '{ "error": "gone" }' },
    expected: { name: "ClientError", status: 404, message: 'Client 404: {"error":"gone"}' },
  },
  {
    what: "409 with an object as detail",
    fault: { status: 409, body: '{ "detail": { "code": 7 } }' },
    expected: { name: "ClientError", status: 409, message: 'Client 409: { "detail": { "code": 7 } }' },
  },
  {
    what: "422 with a list",
    fault: { status: 422, body: '{ "detail": [{ "msg": "Field required" }] }' },
    expected: { name: "ClientError", status: 422, message: 'Client 422: [{"msg":"Field required"}]' },
  },
  {
    what: "429 with an empty body",
    fault: { status: 429 },
    expected: { name: "ClientError", status: 429, message: "Client 429: " },
  },
  {
    what: "500",
    fault: { status: 500, body: `{"detail":"${"x".repeat(5000)}"}` },
    expected: { name: "ServerError", status: 500, message: `Server 500: ${"x".repeat(2000)}` },
  },
  {
    what: "502 with a long page",
    fault: { status: 502, body: PAGE },
    expected: { name: "ServerError", status: 502, message: `Server 502: ${PAGE.slice(0, 2000)}` },
  },
  {
    what: "the page of a hotel's network in place of an answer",
    fault: { status: 200, body: " \n<!DOCTYPE html><title>Wi-Fi</title>" },
    expected: {
      name: "ServerError",
      status: 502,
      message: "Server 502:  \n<!DOCTYPE html><title>Wi-Fi</title>",
    },
  },
  {
    what: "a few kilobytes that unpack to more than 64 MB",
    fault: {
      status: 200,
      body: gzipSync(Buffer.alloc(65 * 1024 ** 2, " ")),
      headers: { "Content-Encoding": "gzip" },
    },
    expected: {
      name: "ServerError",
      status: 502,
      message: expect.stringContaining("more than 67108864 bytes"),
    },
  },
  {
    what: "an answer that is too long by its own account, of which nothing is waited for",
    fault: {
      status: 200,
      body: "[]",
      headers: { "Content-Length": String(64 * 1024 ** 2 + 1) },
      fault: "stall-in-body",
    },
    expected: { name: "ServerError", status: 502, message: expect.stringContaining("more than 67108864") },
  },
  {
    what: "a refusal that never ends",
    fault: { status: 400, body: "x".repeat(200_000), fault: "stall-in-body" },
    expected: { name: "ClientError", status: 400, message: `Client 400: ${"x".repeat(2000)}` },
  },
  {
    what: "a connection dropped in the header",
    fault: { fault: "drop-in-header" },
    expected: {
      name: "NetworkError",
      status: undefined,
      message: "Network error: fetch failed (UND_ERR_SOCKET)",
    },
  },
  {
    what: "a connection dropped in the body",
    fault: { fault: "drop-in-body" },
    expected: { name: "NetworkError", status: undefined, message: "Network error: terminated" },
  },
  {
    what: "silence",
    fault: { fault: "silence" },
    timeoutMs: 200,
    expected: {
      name: "NetworkError",
      status: undefined,
      message: expect.stringMatching(
        /^Request timed out after 200ms: https:\/\/127\.0\.0\.1:\d+\/g\/sales\/api\/tags$/,
      ),
    },
  },
];

// The 401 row works because its switch stays: `inSession` signs in at an address that the switch
// does not match, tries again and is refused again.
test("every failure has its kind and its text", async () => {
  const { service, savrionClient } = await startClient();
  await savrionClient.login();
  for (const { what, fault, timeoutMs, expected } of failures) {
    // Puts the first switch in on the first round and replaces it on later ones, so no fault
    // outlives its row.
    service.switches.splice(0, 1, { match: "/api/tags", ...fault });
    // Undefined in every row but one; `request` then takes its own limit for GET.
    const call = savrionClient.request("GET", "/api/tags", { timeoutMs });
    await expect(call, what).rejects.toMatchObject(expected);
  }
  // The last row left a switch for silence, which would also swallow the call after `comeBack`.
  service.switches.length = 0;
  await service.goAway();
  await expect(savrionClient.getTags()).rejects.toMatchObject({
    name: "NetworkError",
    message: "Network error: fetch failed (ECONNREFUSED)",
  });
  // The same client has to work again after all these failures, without being made anew.
  await service.comeBack();
  expect((await savrionClient.getTags()).total).toBeGreaterThan(0);
});

// Three ways to say nothing all become null. Text that is no JSON comes back as it is, even when
// it is declared as HTML. The last row begins with a byte order mark, which `JSON.parse` alone
// would refuse.
test.each([
  { status: 204, body: "", expected: null },
  { status: 200, body: "", expected: null },
  { status: 200, body: "null", expected: null },
  { status: 200, body: "queued", headers: { "Content-Type": "text/html" }, expected: "queued" },
  { status: 200, body: "\uFEFF[1]", expected: [1] },
])("status $status with '$body' answers $expected", async ({ expected, ...answer }) => {
  const { service, savrionClient } = await startClient();
  service.switches.push(answer);
  expect(await savrionClient.request("GET", "/api/tags")).toEqual(expected);
});

test("a body that stands still ends with an error after the limit for one read", async () => {
  const { service } = await startClient();
  service.switches.push({ match: "validate", fault: "stall-in-body" });
  // A plain `fetch` resolves once the header is there, so only the limit in `bufferWithTimeout`
  // can end the stalled body.
  const response = await fetch(`${service.origin}/api/groups/validate/sales`);
  await expect(bufferWithTimeout(response, { timeoutMs: 50 })).rejects.toMatchObject({
    name: "NetworkError",
    message: `Request timed out after 50ms: ${service.origin}/api/groups/validate/sales`,
  });
});

test("an answer may come slowly, but not drip for ever", async () => {
  // This clock moves only when the stream is pulled, so half an hour passes without any waiting.
  let now = 0;
  vi.spyOn(performance, "now").mockImplementation(() => now);
  vi.spyOn(console, "warn").mockImplementation(() => {});
  /** Every two seconds some bytes, for half an hour. */
  const answerOf = (bytes: number) => {
    // 900 pulls of two seconds make 1800 seconds; the pull after them closes the stream.
    let left = 900;
    return new Response(
      new ReadableStream({
        pull(body) {
          now += 2000;
          if (left-- > 0) body.enqueue(new Uint8Array(bytes).fill(32));
          else body.close();
        },
      }),
    );
  };
  // 2000 bytes in two seconds are 1000 a second, and all 1800000 arrive. With one byte per pull
  // the same half hour ends in a timeout, so the amount received decides and not the time alone.
  expect(await readAnswer(answerOf(2000))).toHaveLength(900 * 2000);
  await expect(readAnswer(answerOf(1))).rejects.toThrow(/^Request timed out/);
});

test("each call goes to its own group, and to none when that is not connected", async () => {
  const { savrionClient } = await startClient();
  // Names no group: which one is asked follows from the context in which it is called.
  const firstTag = async () => (await savrionClient.getTags()).items[0]?.name;
  expect(await withWindowGroup("logistika", firstTag)).toBe("Маршруты");
  expect(await firstTag()).toBe("Договоры");

  // Nothing is sent here. `addressOf` throws before the request, so the error has no HTTP status.
  await expect(withWindowGroup("removed", firstTag)).rejects.toMatchObject({
    name: "AuthError",
    status: undefined,
    message: "Missing baseUrl/group",
  });
  // The method is handed over without its object, so it must not rely on `this`.
  expect(await withWindowGroup("removed", savrionClient.hasGroupContext)).toBe(false);
});

test("a session renewed with each answer is used at once and stored once a second", async () => {
  const { service, savrionClient, groupCredentials } = await startClient();
  const stored = async () => (await groupCredentials.get("sales"))?.session_cookie;
  const writes = vi.spyOn(groupCredentials, "setSessionCookie");
  // Only these two are replaced, and they stand still until the test moves them. The delayed write
  // therefore cannot happen between the three answers.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  for (const cookie of ["s=1", "s=2", "s=3"]) {
    // A 404 renews the session too, because `send` takes the cookie before `request` looks at the
    // status.
    service.switches.splice(0, 1, { status: 404, headers: { "Set-Cookie": `${cookie}; Path=/` } });
    await expect(savrionClient.getTags()).rejects.toMatchObject({ status: 404 });
    expect(await savrionClient.activeSessionCookie()).toBe(cookie);
  }
  // Each call carries the cookie of the answer before it, although none has been stored yet.
  expect(service.log.map(({ headers }) => headers.cookie)).toEqual([undefined, "s=1", "s=2"]);
  vi.advanceTimersByTime(1000);
  // The timer only starts the write, which ends some time later, hence the polling.
  await expect.poll(stored, { timeout: 20_000 }).toBe("s=3");
  expect(writes).toHaveBeenCalledTimes(1);

  // A sign-in that is stored meanwhile counts more than an answer to the session before it.
  service.switches.splice(0, 1, { status: 200, headers: { "Set-Cookie": "s=4" } });
  // Leaves `s=4` waiting to be stored, as the timers are not moved again.
  await savrionClient.request("GET", "/api/tags");
  await groupCredentials.upsert("sales", { session_cookie: "other=1" });
  expect(await savrionClient.activeSessionCookie()).toBe("other=1");
  // Writes out what is waiting. `s=4` belongs to the replaced session and must be left out.
  await savrionClient.storeRenewedCookies();
  expect(await stored()).toBe("other=1");
});

test("a redirect to another server takes no session along and brings none back", async () => {
  const { service, savrionClient } = await startClient();
  const other = await startService();
  onTestFinished(() => other.stop());
  // This call replaces the default list for the whole process, so both certificates have to be
  // given together.
  setDefaultCACertificates([service, other].map(({ caFile }) => readFileSync(caFile, "utf8")));
  await savrionClient.login();
  const session = await savrionClient.activeSessionCookie();
  service.switches.push({ match: "/api/tags", status: 302, headers: { Location: `${other.origin}/file` } });
  // The cookie set here is the bait: `send` must drop it, because the origin of the final response
  // is not that of the connection.
  other.switches.push({ status: 200, body: "[]", headers: { "Set-Cookie": "other=1" } });
  expect(await savrionClient.request("GET", "/api/tags")).toEqual([]);
  expect(other.log).toMatchObject([{ path: "/file" }]);
  expect(other.log[0]?.headers).not.toHaveProperty("cookie");
  expect(await savrionClient.activeSessionCookie()).toBe(session);
});

test("the log shows no password, no session, no invite link and no search", async () => {
  const { savrionClient, groupCredentials, logged } = await startClient();
  await expect(savrionClient.getGuestLinkInfo("f00dfeed")).rejects.toThrow(
    "Client 404: Conference not found",
  );
  await savrionClient.getTags({ search: "dismissal" });
  const cookie = (await groupCredentials.get("sales"))?.session_cookie ?? "";
  // The check below needs a real session to look for, so a missing one has to fail here.
  expect(cookie).toMatch(/=.+/);
  // Proves that the call was logged at all; an empty log would pass the checks below.
  expect(logged()).toMatch(/fetch GET https:.*\/api\/conferences\/guest\/… → HTTP 404 in \d+ms/);
  for (const secret of ["f00dfeed", "korvan-demo", "dismissal", cookie])
    expect(logged()).not.toContain(secret);
});
