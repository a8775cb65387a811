import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { createTestStores } from "../../../../testing/createTestStores.ts";
import { startTrustedService } from "../../../../testing/startTrustedService.ts";
import { MAKER_ADDRESS } from "../../utils/settings.ts";
import { endGroupWork, keepGroupWork, withWindowGroup } from "../groups/WindowGroupContext.ts";
import { PushGateway } from "./PushGateway.ts";
import { PushSubscriptions } from "./PushSubscriptions.ts";

const SUBSCRIPTION = "/api/push/subscription";

beforeEach(() => {
  for (const level of ["log", "warn"] as const) vi.spyOn(console, level).mockImplementation(() => {});
});

/** A computer with both sample groups connected, whose gateway is the stand-in. */
async function startPush() {
  const service = await startTrustedService();
  const stores = await createTestStores();
  const { preferences, groupCredentials } = stores;
  await preferences.setUpdateHostOverride(`${service.origin}/`);
  for (const group of ["sales", "logistika"]) {
    const account = { email: "anna@example.org", password: "secret", session_cookie: `session=${group}` };
    await groupCredentials.upsert(group, account);
  }
  const transport = {
    startService: vi.fn(),
    stopService: vi.fn(),
    tell: vi.fn(),
    catchUp: vi.fn(async () => true),
  };
  const gateway = new PushGateway(preferences);
  /** What the same home folder does on a computer. */
  const startAt = (computer: string) =>
    new PushSubscriptions({
      preferences,
      groupCredentials,
      gateway,
      transport: () => transport,
      pushAddress: "https://push.example",
      place: `${computer} /home/anna`,
    });
  const push = startAt("annas");
  const registered = () => service.push.registrations.map(({ group }) => group);
  const noted = async () => (await push.getStatus()).syncedGroups;
  const refuse = (request: string, status: number) => {
    service.switches.unshift({ match: request, status });
    return () => void service.switches.shift();
  };
  return { ...stores, service, transport, gateway, push, startAt, registered, noted, refuse };
}

test("every group is registered with its sign-in, and the topic is made once and told to nobody", async () => {
  const { push, preferences, service, transport, registered, refuse } = await startPush();
  const status = await push.ensureStarted();
  const topic = await preferences.getPushOwnTopic();

  expect(registered()).toEqual(["logistika", "sales"]);
  expect(service.log[0]?.headers["x-savrion-session"]).toBe("logistika");
  expect(JSON.parse(service.log[0]?.body ?? "")).toEqual({
    group: "logistika",
    user_login: "anna@example.org",
    user_server_id: null,
    endpoint: `https://push.example/${topic}?up=1`,
    categories: { chat: true, documents: true, conferences: true, shared_access: true },
    platform: "desktop",
    group_login: { email: "anna@example.org", password: "secret" },
  });
  expect(topic).toMatch(/^up-[0-9a-f]+-[0-9a-f]{16}$/);
  expect(status).toMatchObject({ state: "ready", serverSynced: true });
  expect(JSON.stringify(status)).not.toContain(topic?.slice(0, 8));

  await preferences.setPushLastMsgId("m5");
  const stopRefusing = refuse(SUBSCRIPTION, 401);
  service.log.length = 0;
  expect(await push.syncSubscription()).toBe(false);
  stopRefusing();
  expect(service.log.map(({ headers }) => headers["x-savrion-session"])).toEqual([
    "logistika",
    undefined,
    "sales",
    undefined,
  ]);
  expect(transport.startService).toHaveBeenLastCalledWith(topic, `wss://push.example/${topic}/ws`, "m5");
});

test("sign-ins go to no host that the guard refuses, and follow no redirect", async () => {
  const { push, gateway, preferences, service } = await startPush();
  service.switches.push({ match: SUBSCRIPTION, status: 307, headers: { Location: "/elsewhere" } });
  expect(await push.syncSubscription()).toBe(false);
  expect(service.log.map(({ path }) => path)).toEqual([SUBSCRIPTION, SUBSCRIPTION]);

  await preferences.setUpdateHostOverride("http://somewhere.example");
  expect(await gateway.origin()).toBe(MAKER_ADDRESS);
});

test("a registration stays noted as long as the gateway may have it", async () => {
  const { push, preferences, groupCredentials, registered, noted, refuse } = await startPush();
  let refuseNoMore = refuse(`POST ${SUBSCRIPTION}`, 503);
  expect(await push.syncSubscription()).toBe(false);
  expect(await noted()).toEqual([]);
  refuseNoMore();
  await push.syncSubscription();
  refuseNoMore = refuse(SUBSCRIPTION, 503);
  await groupCredentials.delete("sales");
  await push.syncSubscription();
  expect(await noted()).toEqual(["logistika|anna@example.org", "sales|anna@example.org"]);

  await preferences.setPushNotificationsEnabled(false);
  await push.shutdown();
  expect(registered()).toEqual(["logistika", "sales"]);
  refuseNoMore();
  expect(await push.ensureStarted()).toMatchObject({ syncedGroups: [], state: "need-sync" });
  expect(registered()).toEqual([]);
});

test("the last group takes its registration with it, but connections that can't be read change nothing", async () => {
  const { push, groupCredentials, secureStore, transport, registered } = await startPush();
  await push.syncSubscription();
  const readItem = secureStore.getItemAsync.bind(secureStore);
  const read = vi.spyOn(secureStore, "getItemAsync").mockImplementation(async (key) => {
    if (key === "qel_group_credentials_v1") throw new Error("encrypted on another computer");
    return readItem(key);
  });
  await push.syncSubscription();
  read.mockRestore();
  expect(registered()).toHaveLength(2);
  expect(transport.stopService).not.toHaveBeenCalled();

  for (const group of ["sales", "logistika"]) await groupCredentials.delete(group);
  await push.syncSubscription();
  expect(registered()).toEqual([]);
  expect(transport.stopService).toHaveBeenCalled();
});

test("a copy of the home folder has a topic of its own, and the first one is as it was left", async () => {
  const { push, startAt, preferences, groupCredentials, service, transport } = await startPush();
  const registered = (topic: string | null) =>
    service.push.registrations
      .filter(({ endpoint }) => endpoint === `https://push.example/${topic}?up=1`)
      .map(({ group }) => group);
  await push.syncSubscription();
  const first = await preferences.getPushOwnTopic();
  await preferences.setPushLastMsgId("m5");

  const copy = startAt("borises");
  await copy.syncSubscription();
  const second = await preferences.getPushOwnTopic();
  expect(transport.startService).toHaveBeenLastCalledWith(second, `wss://push.example/${second}/ws`, null);
  await groupCredentials.delete("sales");
  await copy.syncSubscription();
  expect([registered(first), registered(second)]).toEqual([["logistika", "sales"], ["logistika"]]);
  await copy.shutdown();
  expect([registered(first), registered(second)]).toEqual([["logistika", "sales"], []]);

  await startAt("annas").syncSubscription();
  expect(transport.startService).toHaveBeenLastCalledWith(first, `wss://push.example/${first}/ws`, "m5");
  expect(registered(first)).toEqual(["logistika"]);
});

test("a topic from a version that knew no places is left once it has given what it has", async () => {
  const { push, preferences, transport, registered } = await startPush();
  await preferences.save({ pushOwnTopic: "up-1", pushLastMsgId: "m5" });
  transport.catchUp.mockResolvedValueOnce(false);
  await push.syncSubscription();
  expect(await preferences.getPushOwnTopic()).toBe("up-1");

  // The gateway knows the new one of no group yet.
  await push.syncSubscription({ only: ["sales|anna@example.org"] });
  expect(transport.startService.mock.calls.map(([topic, , sinceId]) => [topic, sinceId])).toEqual([
    ["up-1", "m5"],
    ["up-1", "m5"],
    ["up-1", "m5"],
    [await preferences.getPushOwnTopic(), null],
  ]);
  expect(registered()).toEqual(["logistika", "sales", "logistika", "sales"]);
});

test("a sync asked for during another one follows it, but after the end nothing is registered any more", async () => {
  const { push, service, registered } = await startPush();
  service.switches.push({ match: `POST ${SUBSCRIPTION}`, times: 1, delayMs: 200 });
  const first = push.syncSubscription();
  expect(await push.syncSubscription()).toBe(false);
  expect(await first).toBe(true);
  await expect.poll(() => service.log.length).toBe(4);

  service.switches.push({ match: `POST ${SUBSCRIPTION}`, times: 1, delayMs: 200 });
  void push.syncSubscription();
  void push.syncSubscription();
  await expect.poll(() => service.log.length).toBe(5);
  await push.shutdown();
  expect(service.log.slice(5).map(({ method }) => method)).toEqual(["DELETE", "DELETE"]);
  expect(registered()).toEqual([]);
});

const MINUTE_MS = 60_000;
const THREE_TRIES = [0.5 * MINUTE_MS, 2 * MINUTE_MS, 10 * MINUTE_MS];
const HOURLY = [60 * MINUTE_MS, 60 * MINUTE_MS];
test.each([
  { gateway: "is away", status: 503, waits: [...THREE_TRIES, ...HOURLY] },
  { gateway: "refuses all", status: 403, waits: THREE_TRIES },
])("while the gateway $gateway, it is asked again after $waits ms", async ({ status, waits }) => {
  const { push, service, refuse } = await startPush();
  refuse(SUBSCRIPTION, status);
  const { waited, pass } = watchTimers();
  await push.syncSubscription();
  for (const [index, waitMs] of waits.entries()) {
    await expect.poll(waited).toEqual(waits.slice(0, index + 1));
    expect(service.log).toHaveLength(2 * (index + 1));
    pass(waitMs);
    await expect.poll(() => service.log.length).toBe(2 * (index + 2));
  }
  await push.shutdown();
  expect(waited().slice(0, waits.length)).toEqual(waits);
});

test("a group that the gateway doesn't reach is asked for again, and only that one", async () => {
  const { push, gateway, preferences, service, registered } = await startPush();
  const register = gateway.register.bind(gateway);
  const answers = vi.spyOn(gateway, "register").mockImplementation(async (identity, ...others) => {
    return identity.group === "sales" ? 503 : register(identity, ...others);
  });
  const { waited, pass } = watchTimers();
  expect(await push.syncSubscription()).toBe(true);
  expect([registered(), waited()]).toEqual([["logistika"], THREE_TRIES.slice(0, 1)]);
  answers.mockRestore();
  service.log.length = 0;
  // A try that fails here is as good as none.
  vi.spyOn(preferences, "getPushSnapshot").mockRejectedValueOnce(new Error("The store is locked"));
  pass(THREE_TRIES[0]);
  await expect.poll(waited).toEqual(THREE_TRIES.slice(0, 2));
  pass(THREE_TRIES[1]);
  await expect.poll(registered).toEqual(["logistika", "sales"]);
  expect(service.log).toHaveLength(1);
  await push.shutdown();
});

test("after the end nothing is tried again, also when an answer was still to come", async () => {
  const { push, gateway } = await startPush();
  const { waited } = watchTimers();
  const last = Promise.withResolvers<number>();
  const register = vi.spyOn(gateway, "register").mockResolvedValueOnce(503).mockReturnValueOnce(last.promise);
  const sync = push.syncSubscription();
  await expect.poll(() => register.mock.calls).toHaveLength(2);
  const end = push.shutdown();
  last.resolve(503);
  await Promise.all([sync, end]);
  expect(waited()).toEqual([]);
});

/** The times for which it waits until the next try, and a way to let one pass. */
function watchTimers() {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const setTimer = vi.spyOn(globalThis, "setTimeout");
  const waits = [...THREE_TRIES, ...HOURLY];
  return {
    waited: () => setTimer.mock.calls.map(([, ms]) => ms).filter((ms) => waits.includes(ms ?? 0)),
    pass: (waitMs = 0) => void vi.advanceTimersByTime(waitMs),
  };
}

test("a document is watched for the call's own group or not at all", async () => {
  const { push, preferences, service } = await startPush();
  const watch = (group: string | null) => withWindowGroup(group, () => push.watchDocument(5, "Договор"));
  expect([await watch("sales"), await watch("gone"), await watch(null)]).toEqual([true, false, false]);
  // What the user before has sent concerns nobody here.
  const inWorkBefore = withWindowGroup("sales", keepGroupWork);
  endGroupWork("sales");
  expect(await inWorkBefore(() => push.watchDocument(6, "Зарплаты"))).toBe(false);
  await preferences.setPushCategory("Documents", false);
  expect(await watch("sales")).toBe(false);
  expect(service.log.map(({ body }) => JSON.parse(body))).toMatchObject([
    { group: "sales", document_id: 5, document_title: "Договор" },
  ]);
});
