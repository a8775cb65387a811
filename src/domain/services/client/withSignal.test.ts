/*
 * Checks that a call made through withSignal ends with the caller's own reason, at whatever stage
 * it is stopped. The table pairs a fault that holds the service up at one stage with a call that
 * runs into it, and one test body serves every row. The last test covers the sign-in, which calls
 * share, so that one caller's stop must not take it from another.
 */
import { expect, test } from "vitest";
import type { Switch } from "../../../../testing/service/Switch.ts";
import { startClient } from "../../../../testing/startClient.ts";
import type { SavrionClient } from "./SavrionClient.ts";

type Calls = ReturnType<SavrionClient["withSignal"]>;

const WAIT = { timeout: 20_000 };
const file = { name: "a.txt", buffer: Buffer.from("a") };

const stopped: { what: string; fault: Switch; call: (calls: Calls, origin: string) => Promise<unknown> }[] = [
  { what: "without an answer", fault: { fault: "silence" }, call: (calls) => calls.getTags() },
  {
    what: "within an answer",
    fault: { status: 200, body: "[]", fault: "stall-in-body" },
    call: (calls) => calls.getTags(),
  },
  {
    what: "within a refusal",
    fault: { status: 404, body: '{"detail":"x"}', fault: "stall-in-body" },
    call: (calls) => calls.getTags(),
  },
  { what: "signing in", fault: { match: "/auth/login", fault: "silence" }, call: (calls) => calls.getTags() },
  { what: "uploading", fault: { fault: "silence" }, call: (calls) => calls.createDocument({ file }) },
  {
    what: "downloading",
    fault: { status: 200, body: "file", fault: "stall-in-body" },
    call: (calls) => calls.downloadDocumentBuffer(1),
  },
  {
    what: "downloading to disk",
    fault: { status: 200, body: "file", fault: "stall-in-body" },
    call: (calls) => calls.downloadDocument(1),
  },
  {
    what: "following a link",
    fault: { fault: "silence" },
    call: (calls, origin) => calls.linkInfoAnonymous(origin, "sales", "guest", "f00d"),
  },
  {
    what: "looking up a group",
    fault: { fault: "silence" },
    call: (calls, origin) => calls.getGroupInfo(origin, "sales"),
  },
];

test.each(stopped)(
  "a call stopped while $what ends at once, and nothing follows",
  async ({ fault, call }) => {
    const { service, savrionClient, files, logged } = await startClient();
    service.switches.push(fault);
    const user = new AbortController();
    const answer = call(savrionClient.withSignal(user.signal), service.origin);
    // Keeps the rejection from counting as unhandled before the assertion below looks at it; the
    // promise itself still rejects.
    answer.catch(() => {});
    // A fault without a match gives "", which every path contains, so any request will do. For the
    // sign-in the wait lasts until its own request is there.
    const hasArrived = () => service.log.some(({ path }) => path.includes(fault.match ?? ""));
    await expect.poll(hasArrived, WAIT).toBe(true);
    // The first half of an answer arrives.
    await new Promise((resolve) => setTimeout(resolve, 50));
    // Counted before the stop, so that a retry or a follow-up request would show.
    const requests = service.log.length;
    user.abort();

    // The very same object, not an error wrapped around it.
    await expect(answer).rejects.toBe(user.signal.reason);
    expect(service.log).toHaveLength(requests);
    const failures = logged()
      .split("\n")
      .filter((line) => /ERROR|TIMEOUT/.test(line));
    // A stop by the caller is no failure of the service and must not be logged as one.
    expect(failures.filter((line) => line.includes(service.origin))).toEqual([]);
    // A download to disk must not leave its first half behind.
    expect(await files.readDirectoryAsync(files.cacheDirectory)).toEqual([]);

    // A signal that has already ended stops the call before anything is sent.
    await expect(call(savrionClient.withSignal(user.signal), service.origin)).rejects.toBe(
      user.signal.reason,
    );
    expect(service.log).toHaveLength(requests);
  },
);

test("a stopped call leaves the sign-in to those who wait for it as well", async () => {
  const { service, savrionClient } = await startClient();
  // The delay keeps the sign-in open long enough for the second call to join it.
  service.switches.push({ match: "/auth/login", delayMs: 100 });
  const user = new AbortController();
  const first = savrionClient.withSignal(user.signal).getTags();
  first.catch(() => {});
  // The call itself and the sign-in that it set off.
  await expect.poll(() => service.log.length, WAIT).toBe(2);
  const second = savrionClient.getTags();
  // The third is the second call's own request; no further sign-in may follow, as the last line
  // checks.
  await expect.poll(() => service.log.length, WAIT).toBe(3);
  user.abort();

  await expect(first).rejects.toBe(user.signal.reason);
  expect((await second).total).toBeGreaterThan(0);
  expect(service.log.filter(({ path }) => path.endsWith("/auth/login"))).toHaveLength(1);
});
