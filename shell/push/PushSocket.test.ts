/*
 * Runs `PushSocket` against a fake `WebSocket`, fake timers and, where the server is asked over
 * HTTP, a stubbed `fetch`. Each test starts a socket after message `m0`, plays the server through
 * the newest fake connection and moves the clock by hand. What is checked is when connections are
 * made, which messages reach the listener, and from which id the server is asked to go on.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { type PushServerMessage, PushSocket } from "./PushSocket.ts";

/**
 * Long enough to be shortened in the log, so the first test can tell whether the whole topic gets
 * there.
 */
const TOPIC = "up-19b75c-secret";
const ADDRESS = `wss://push.example/${TOPIC}/ws`;

/** What the push server does with a connection is up to the test. */
class FakeWebSocket extends EventTarget {
  /**
   * The watchdog compares `readyState` with `WebSocket.OPEN`, which is this constant once the
   * global is replaced.
   */
  static readonly OPEN = 1;
  static all: FakeWebSocket[] = [];
  readonly url: string;
  readyState = 0;

  constructor(url: string) {
    super();
    this.url = url;
    FakeWebSocket.all.push(this);
  }

  open() {
    this.readyState = 1;
    this.dispatchEvent(new Event("open"));
  }

  /**
   * A string goes out as it is, so that a test can send broken JSON.
   */
  tell(frame: object | string) {
    const data = typeof frame === "string" ? frame : JSON.stringify(frame);
    this.dispatchEvent(new MessageEvent("message", { data }));
  }

  /**
   * The event comes at once, within the call. When `PushSocket` closes a connection itself, it has
   * already let go of it and ignores the event.
   */
  close() {
    this.readyState = 3;
    this.dispatchEvent(Object.assign(new Event("close"), { code: 1006 }));
  }
}

beforeEach(() => {
  FakeWebSocket.all = [];
  vi.stubGlobal("WebSocket", FakeWebSocket);
  // The clock is faked too, and the watchdog measures silence with `Date.now()`.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
});

function startSocket() {
  const log = vi.spyOn(console, "log").mockImplementation(() => {});
  const onPayload = vi.fn(async (_message: PushServerMessage) => true);
  const onMsgId = vi.fn();
  const push = new PushSocket({ onPayload, onMsgId });
  push.start(TOPIC, ADDRESS, "m0");
  return { push, onPayload, onMsgId, logged: () => log.mock.calls.join("\n") };
}

const newest = () => FakeWebSocket.all.at(-1) as FakeWebSocket;
const message = (id: string | undefined, text = "Готово") => ({ event: "message", id, message: text });

test("a server that is down is asked after 5, 10, 30, 60 and 60 seconds, and from the start after a success", () => {
  const { push, logged } = startSocket();
  // The first connection stands already, so five failures make six. The fifth delay lies past the
  // end of the table and repeats its last value.
  for (const delayMs of [5000, 10_000, 30_000, 60_000, 60_000]) {
    const { length } = FakeWebSocket.all;
    newest().close();
    vi.advanceTimersByTime(delayMs - 1);
    expect(FakeWebSocket.all).toHaveLength(length);
    vi.advanceTimersByTime(1);
    expect(FakeWebSocket.all).toHaveLength(length + 1);
  }
  // Opening resets the delays, so the seventh connection comes after 5 seconds and not after 60.
  newest().open();
  newest().close();
  vi.advanceTimersByTime(5000);
  expect(FakeWebSocket.all).toHaveLength(7);
  push.start(TOPIC, ADDRESS, "m0");
  expect(FakeWebSocket.all).toHaveLength(7);

  push.pause();
  // A new topic is noted during the pause, but connects only on `resume`.
  push.start("another", "wss://push.example/another/ws", null);
  vi.advanceTimersByTime(600_000);
  expect(FakeWebSocket.all).toHaveLength(7);
  push.resume();
  expect(FakeWebSocket.all).toHaveLength(8);
  expect(logged()).toContain("connect wss://push.example/up-19b…/ws");
  expect(logged()).not.toContain("secret");
});

test("after a sleep of the computer a new connection takes the place of the old one, unless nobody wants any", () => {
  const { push } = startSocket();
  newest().open();
  push.renew();
  expect(FakeWebSocket.all.map(({ readyState }) => readyState)).toEqual([3, 0]);
  push.stop();
  // `stop` has cleared the topic, so `renew` finds nothing to connect to.
  push.renew();
  expect(FakeWebSocket.all).toHaveLength(2);
});

test("the server begins after the last message that is safe with all before it", async () => {
  const { onPayload, onMsgId } = startSocket();
  newest().open();
  expect(newest().url).toBe(`${ADDRESS}?since=m0`);
  // `m2` gets lost, the broken frame is dropped, the second `m3` is a duplicate, and the empty
  // `m4` counts as safe without reaching the listener. The last safe id stays `m1`, because `m2`
  // blocks those after it.
  onPayload.mockImplementation(async ({ id }) => id !== "m2");
  for (const frame of [
    message("m1"),
    message("m2"),
    "{broken",
    message("m3"),
    message("m3"),
    message("m4", ""),
  ]) {
    newest().tell(frame);
  }
  // Without an id nothing can be recognised as a duplicate, so both are delivered.
  newest().tell(message(undefined));
  newest().tell(message(undefined));
  await vi.advanceTimersByTimeAsync(0);
  expect(onPayload.mock.calls.map(([{ id }]) => id)).toEqual(["m1", "m2", "m3", null, null]);
  expect(onMsgId.mock.calls).toEqual([["m1"]]);

  onPayload.mockResolvedValue(true);
  newest().close();
  vi.advanceTimersByTime(5000);
  expect(newest().url).toBe(`${ADDRESS}?since=m1`);
  // Only `m2` is taken again, which makes six calls. Once it is safe, `m3` and `m4` follow, and
  // the id jumps from `m1` to `m4`.
  for (const id of ["m2", "m3", "m4"]) newest().tell(message(id));
  await vi.advanceTimersByTimeAsync(0);
  expect(onPayload).toHaveBeenCalledTimes(6);
  expect(onMsgId.mock.calls).toEqual([["m1"], ["m4"]]);
});

test.each([
  {
    answer: "has a message",
    // A function, since the body of a `Response` can be read only once.
    reply: () => new Response(JSON.stringify(message("m7"))),
    messages: 1,
    connects: 1,
  },
  { answer: "refuses", reply: () => new Response("", { status: 429 }), messages: 0, connects: 1 },
  { answer: "is gone", reply: () => Promise.reject(new Error("offline")), messages: 0, connects: 2 },
])("after a long silence the server is asked; it $answer", async ({ reply, messages, connects }) => {
  const ask = vi.fn(async (_address: string) => reply());
  vi.stubGlobal("fetch", ask);
  const { onPayload } = startSocket();
  newest().open();
  // The watchdog looks every 60 seconds and wants more than 150 of silence: 120 are too few, the
  // look at 180 asks.
  await vi.advanceTimersByTimeAsync(120_000);
  expect(ask).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(ask.mock.calls.map(([address]) => address)).toEqual([
    `https://push.example/${TOPIC}/json?poll=1&since=m0`,
  ]);
  // Even a refusal shows that the server is reachable, so the open socket stays. Only a failed
  // request leads to a second connection.
  expect(FakeWebSocket.all).toHaveLength(connects);
  expect(onPayload).toHaveBeenCalledTimes(messages);
});

test.each([
  { answer: "everything, and it is safe", status: 200, isSafe: true, isAll: true },
  { answer: "something that gets lost", status: 200, isSafe: false, isAll: false },
  { answer: "a refusal", status: 429, isSafe: true, isAll: false },
])(
  "a topic has given all it has: $isAll, when the server sends $answer",
  async ({ status, isSafe, isAll }) => {
    const reply = async () => new Response(JSON.stringify(message("m1")), { status });
    vi.stubGlobal("fetch", reply);
    const { push, onPayload } = startSocket();
    onPayload.mockResolvedValue(isSafe);
    // The refusal carries a message that is handled safely, yet the answer is false: it takes
    // status 200 and nothing lost.
    expect(await push.catchUp()).toBe(isAll);
  },
);
