/*
 * Drives EventSource against a small HTTP server on this machine and checks which events come out
 * and in what order. `connect` files a plan of answers under a fresh path, starts a source there
 * and records its events in an array, which a test polls until the state it needs is reached. The
 * parsing test goes through `eventsOf` instead, which replaces `fetch` and hands over the bytes in
 * chosen pieces.
 */
import { once } from "node:events";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { EventSource } from "./EventSource.ts";

type Answer = (response: ServerResponse, lastEventId: string | undefined) => void;

/** What the server does with the requests of each path, one after another; the last one stays. */
const answers = new Map<string, Answer[]>();
const server = createServer((request, response) => {
  const planned = answers.get(request.url ?? "") ?? [];
  // With the plan [401, 200] the first request gets 401 and later ones get 200. An empty plan
  // leaves the request without a reply.
  const answer = planned.length > 1 ? planned.shift() : planned[0];
  answer?.(response, request.headers["last-event-id"]?.toString());
});

// Port 0 lets the system pick a free one, so `connect` can read the port only after this has
// resolved.
beforeAll(() => new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve)));
afterAll(() => {
  // `close` alone would leave answers that never end running.
  server.closeAllConnections();
  server.close();
});

let paths = 0;

function connect(plan: Answer[], options: ConstructorParameters<typeof EventSource>[1] = {}) {
  const path = `/${++paths}`;
  answers.set(path, plan);
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`;
  // Even a delay of 0 goes through a timer, so the listeners below are in place before the first
  // event. The interval of 0 means a single connection, unless a test or the server's `retry` sets
  // another.
  const source = new EventSource(url, { timeoutBeforeConnection: 0, pollingInterval: 0, ...options });
  const events: object[] = [];
  // Events of type "exception" and "timeout" are dispatched to the "error" listeners, so they are
  // recorded too.
  for (const type of ["open", "message", "note", "heartbeat", "error", "close"]) {
    source.addEventListener<string>(type, (event) => events.push(event));
  }
  return { source, events };
}

const send =
  (status: number, ...pieces: (string | Buffer)[]): Answer =>
  (response) => {
    response.writeHead(status);
    for (const piece of pieces) response.write(piece);
    response.end();
  };

/** The events of a stream whose bytes arrive in these pieces, each read on its own. */
async function eventsOf(pieces: Uint8Array[]) {
  // The long delay keeps the source from connecting by itself; `open` is called by hand below, so
  // that the end of the stream can be awaited.
  const source = new EventSource("http://unused.example", {
    timeoutBeforeConnection: 1e6,
    pollingInterval: 0,
  });
  const events: object[] = [];
  for (const type of ["message", "note", "heartbeat"]) {
    source.addEventListener<string>(type, (event) => events.push(event));
  }
  const body = new ReadableStream({
    start(controller) {
      for (const piece of pieces) controller.enqueue(piece);
      controller.close();
    },
  });
  vi.stubGlobal("fetch", async () => new Response(body));
  await source.open();
  source.close();
  return events;
}

test.each(["\n", "\r\n", "\r"])(
  "a stream with the line ending %j reads the same wherever it is cut",
  async (ending) => {
    const lines = [
      ": heartbeat",
      "",
      "event: note",
      "",
      'data:   {"text":"Привет 👋"}  ',
      "id: 7",
      "",
      "data: a",
      "data",
      "data: b",
      "",
      ": anything else",
      "id",
      "",
      "data",
      "",
      "data: never ended",
    ];
    const bytes = Buffer.from(lines.join(ending));
    const whole = await eventsOf([bytes]);

    // The type "note" outlives the blank line after it, because only a dispatched event resets it.
    // A bare "data" adds an empty line, hence "a\n\nb", and a bare "id" clears the id. The last
    // line has no blank line after it and is dropped.
    expect(whole).toMatchObject([
      { type: "heartbeat" },
      { type: "note", data: '{"text":"Привет 👋"}', lastEventId: "7" },
      { type: "message", data: "a\n\nb", lastEventId: "7" },
      { type: "message", data: "", lastEventId: null },
    ]);
    // The cuts also fall inside the bytes of a letter or the emoji, and between "\r" and "\n". A
    // first piece ending in "\r" must leave the line ending undecided until the next one comes.
    for (let cut = 1; cut < bytes.length; cut++) {
      expect(await eventsOf([bytes.subarray(0, cut), bytes.subarray(cut)])).toEqual(whole);
    }
  },
);

test("connects again as the server asks, with the last event's id, and not after close", async () => {
  const ids: (string | undefined)[] = [];
  const remember: Answer = (response, id) => {
    ids.push(id);
    // `retry: 5` replaces the interval of 0 that `connect` sets; without it there would be no
    // second request.
    send(200, "retry: 5\nid: 7\ndata: x\n\n")(response, id);
  };
  const requests = vi.spyOn(globalThis, "fetch");
  const { source, events } = connect([remember]);
  await expect.poll(() => ids.length).toBeGreaterThan(2);
  source.close();
  source.close();
  const count = requests.mock.calls.length;
  // Eight intervals of 5 ms, enough for a connection that was still planned to show up.
  await new Promise((resolve) => setTimeout(resolve, 40));

  expect(ids.slice(0, 2)).toEqual([undefined, "7"]);
  expect(requests).toHaveBeenCalledTimes(count);
  expect(events.filter((event) => "type" in event && event.type === "close")).toHaveLength(1);
});

test("a refusal carries the answer's text and is tried again", async () => {
  const { source, events } = connect([send(401, "x"), send(200, "data: y\n\n")], { pollingInterval: 5 });
  await expect.poll(() => events.length).toBeGreaterThan(2);
  source.close();

  // Only the first three count: the last answer repeats every 5 ms and may have added more by now.
  expect(events.slice(0, 3)).toMatchObject([
    { type: "error", message: "x", xhrStatus: 401, xhrState: 4 },
    { type: "open" },
    { type: "message", data: "y" },
  ]);
});

test("a broken connection is an exception and the end", async () => {
  const breaking: Answer = (response) => {
    response.write("data: x\n\n");
    // The pause lets the message arrive before the connection breaks. Reading the body then
    // throws, which skips the step that plans the next connection.
    setTimeout(() => response.destroy(), 10);
  };
  const { source, events } = connect([breaking], { pollingInterval: 5 });
  await expect.poll(() => source.status).toBe(EventSource.ERROR);
  await new Promise((resolve) => setTimeout(resolve, 40));

  expect(events).toMatchObject([{ type: "open" }, { type: "message" }, { type: "exception" }]);
});

test("an event that never ends is given up before it fills the memory", async () => {
  const endless: Answer = async (response) => {
    while (!response.destroyed) {
      // No line ending is ever sent, so the text only grows, and the source gives up once it holds
      // more than 64 pieces of this size. Waiting for "drain" keeps the unsent pieces from piling
      // up here.
      if (!response.write("x".repeat(2 ** 20))) await once(response, "drain").catch(() => {});
    }
  };
  const { source, events } = connect([endless]);
  await expect.poll(() => source.status, { timeout: 20_000 }).toBe(EventSource.ERROR);

  expect(events).toMatchObject([{ type: "open" }, { type: "exception", message: "An event never ends" }]);
});

test("a connection that lasts too long ends with an error", async () => {
  const endless: Answer = (response) => response.write(": heartbeat\n\n");
  // The limit counts only once the connection is open, which takes its time on a busy machine.
  const { source, events } = connect([endless], { timeout: 1000 });
  await expect.poll(() => source.status).toBe(EventSource.CLOSED);

  // The timeout is dispatched before the source closes, so "close" comes last.
  expect(events).toMatchObject([
    { type: "open" },
    { type: "heartbeat" },
    { type: "timeout", message: "timeout" },
    { type: "close" },
  ]);
});

test.each(["before", "while"])("a source stopped %s it is open is closed for good", async (moment) => {
  const requests = vi.spyOn(globalThis, "fetch");
  const user = new AbortController();
  // A signal aborted this early never fires its event for the source; `open` has to look at it
  // before it sends a request.
  if (moment === "before") user.abort();
  const endless: Answer = (response) => response.write("data: x\n\n");
  const { source, events } = connect([endless], { pollingInterval: 5, signal: user.signal });
  if (moment === "while") {
    await expect.poll(() => events.length).toBe(2);
    user.abort();
  }
  await expect.poll(() => source.status).toBe(EventSource.CLOSED);
  await new Promise((resolve) => setTimeout(resolve, 40));

  // Arrays must match in length too, so a reconnection during the wait would fail here.
  const before = moment === "while" ? [{ type: "open" }, { type: "message" }] : [];
  expect(events).toMatchObject([...before, { type: "close" }]);
  expect(requests).toHaveBeenCalledTimes(before.length ? 1 : 0);
});

test("without an address or for an unknown type there is an error at once", () => {
  expect(() => new EventSource("")).toThrow(new SyntaxError("[EventSource] Invalid URL argument."));
  const { source } = connect([]);
  // `connect` has registered "note", which makes that type known; "note2" has never had a
  // listener.
  expect(() => source.removeAllEventListeners("note2")).toThrow(
    "[EventSource] 'note2' type is not supported event type.",
  );
  // Clears the connection timer before it can fire, so no request goes out.
  source.close();
});
