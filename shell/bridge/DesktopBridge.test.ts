import { beforeEach, expect, test, vi } from "vitest";
import type { PageTransport, PlainTransport } from "../desktop/page/messages.ts";
import { CHANNELS } from "./channels.ts";
import { type DesktopBridge, makeDesktopBridge } from "./DesktopBridge.ts";

let bridge: DesktopBridge;
let invoke: ReturnType<typeof vi.fn<PlainTransport["invoke"]>>;
let send: ReturnType<typeof vi.fn<PlainTransport["send"]>>;
let arrive: (channel: string, event: unknown) => void;

beforeEach(() => {
  const listeners = new Map<string, (event: unknown) => void>();
  invoke = vi.fn(async () => undefined);
  send = vi.fn();
  arrive = (channel, event) => listeners.get(channel)?.(event);
  const on = (channel: string, listener: (event: unknown) => void) => listeners.set(channel, listener);
  const transport = { invoke, send, on } as PlainTransport as PageTransport;
  bridge = makeDesktopBridge(transport, { platform: "linux", versions: {}, line: null }, CHANNELS);
});

test("events wait for the first subscriber and go to all later on", () => {
  const first: string[] = [];
  const second: string[] = [];
  const failing = () => {
    throw new Error("broken screen");
  };
  arrive("deep-link", "korvan://1");
  arrive("deep-link", "korvan://2");

  const leave = bridge.onDeepLink((link) => {
    first.push(link);
    failing();
  });
  expect(first).toEqual(["korvan://1", "korvan://2"]);

  const leaveSecond = bridge.onDeepLink((link) => second.push(link));
  arrive("deep-link", "korvan://3");
  expect(first).toEqual(["korvan://1", "korvan://2", "korvan://3"]);
  expect(second).toEqual(["korvan://3"]);

  leave();
  leaveSecond();
  arrive("deep-link", "korvan://4");
  bridge.onDeepLink((link) => second.push(link));
  expect(second).toEqual(["korvan://3", "korvan://4"]);
});

test("one callback subscribed twice gets each event once and leaves at once", () => {
  const callback = vi.fn();
  bridge.onChatEvent(callback);
  const leave = bridge.onChatEvent(callback);
  arrive("chat:event", { kind: "done" });
  expect(callback).toHaveBeenCalledTimes(1);
  leave();
  arrive("chat:event", { kind: "done" });
  expect(callback).toHaveBeenCalledTimes(1);
});

test.each([
  { reply: { ok: true, data: [1] }, data: [1] },
  { reply: { ok: true }, data: undefined },
  {
    reply: { ok: false, error: { message: "Нет связи", name: "NetworkError" } },
    fails: "NetworkError: Нет связи",
  },
  { reply: { ok: false, error: { message: "", name: "" } }, fails: "Error: Ошибка" },
  { reply: { ok: false }, fails: "Error: Ошибка" },
])("domain turns $reply into data or an error", async ({ reply, data, fails }) => {
  invoke.mockResolvedValue(reply);
  const answer = bridge.domain("docs.list", { page: 1 });
  if (fails) await expect(answer.catch((error) => Promise.reject(String(error)))).rejects.toBe(fails);
  else expect(await answer).toEqual(data);
  expect(invoke).toHaveBeenCalledWith("domain:call", { command: "docs.list", payload: { page: 1 } });
});

test("zero and empty text count as missing only where they name nothing", () => {
  bridge.popOutTab({ name: "hub" }, "", "");
  bridge.focusConferenceRoom(0);
  bridge.openConferenceRoom(undefined as never, 0, undefined, "");
  bridge.reportOpenEntity("", 0, "");
  bridge.reportTabsState("nothing" as never);

  expect(invoke.mock.calls).toEqual([
    ["tabs:pop-out", { view: { name: "hub" }, title: "", group: null }],
    ["conf-room:focus", { localId: 0, serverId: null, meetingId: null }],
    ["conf-room:open", { url: "", localId: 0, serverId: null, title: null }],
  ]);
  expect(send.mock.calls).toEqual([
    ["window:report-open-entity", { kind: null, id: 0, title: null }],
    ["tabs:report-state", { items: [] }],
  ]);
});
