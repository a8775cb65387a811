/*
 * Runs PageLink against a fake DevTools session that evaluates its expressions in a small world of
 * `receivePart` and `receive`. `show` plays a document that becomes ready, `ask` a request from
 * it, and `received` collects the unpacked messages in the order of their arrival.
 */
import { expect, test, vi } from "vitest";
import type { DevToolsSession } from "./DevToolsPipe.ts";
import { type Answer, PageLink } from "./PageLink.ts";
import { makeWire } from "./page/makeWire.ts";
import { PAGE_BINDING } from "./pageScripts.ts";

const { pack, unpack } = makeWire();

/** A page whose documents take what they are sent as a browser does: only while they are there, and a little later. */
function openPage({ onPart = () => {} } = {}) {
  let report: (event: unknown) => void = () => {};
  const answers: Answer[] = [];
  const received: unknown[] = [];
  let shown = 0;
  let parts = "";
  const world = {
    // `onPart` runs after the part is stored, so a test can reload the page in the middle of a
    // text.
    receivePart(part: string) {
      parts += part;
      onPart();
    },
    receive(text: string) {
      received.push(unpack(parts + text));
      parts = "";
    },
  };
  const session = {
    async call(_name: string, { expression, contextId }: { expression: string; contextId: number }) {
      // The context is checked one step later, so a call already on its way fails when another
      // document is shown meanwhile.
      await Promise.resolve();
      if (contextId !== shown) throw new Error("Cannot find context with specified id");
      // The names in `world` become parameters, so the expression `receive("…")` calls the
      // function above.
      new Function(...Object.keys(world), expression)(...Object.values(world));
    },
    on: (_name: string, listener: typeof report) => {
      report = listener;
    },
  } as unknown as DevToolsSession;
  const link = new PageLink(session, {
    onMessage: (_message, answer) => answers.push(answer),
    onNotice: () => {},
  });
  const say = (payload: string) => report({ name: PAGE_BINDING, payload, executionContextId: shown });

  return {
    link,
    received,
    show(contextId: number) {
      shown = contextId;
      // A new document knows nothing of the parts that the old one had gathered.
      parts = "";
      say('{"kind":"ready"}');
    },
    /** Gives what answers the request. */
    ask(id: number) {
      say(pack({ kind: "invoke", id, channel: "domain:call" }));
      return (payload: unknown) => answers.at(-1)?.({ kind: "reply", id, payload });
    },
  };
}

/**
 * Three code units repeated a million times: 3,000,000 before packing, against parts of 1,000,000.
 */
const LONG = '"\u{1F600}'.repeat(1_000_000);

test("texts of any length arrive whole and in their order, answers and events alike", async () => {
  const page = openPage();
  page.show(1);
  const answer = page.ask(7);
  page.link.sendEvent("chat:event", "first");
  answer(LONG);
  page.link.sendEvent("chat:event", "second");
  page.link.sendEvent("chat:event", LONG);
  // The outbox holds objects, not texts, so two equal events are both kept and sent.
  page.link.sendEvent("chat:event", "second");

  await vi.waitFor(() => expect(page.received).toHaveLength(5));
  expect(page.received).toEqual([
    { kind: "event", channel: "chat:event", payload: "first" },
    { kind: "reply", id: 7, payload: LONG },
    { kind: "event", channel: "chat:event", payload: "second" },
    { kind: "event", channel: "chat:event", payload: LONG },
    { kind: "event", channel: "chat:event", payload: "second" },
  ]);
});

test("an event that a reload cuts off comes whole to the new document, and an answer does not", async () => {
  // Only the first part triggers the reload. The next part then finds another document and fails,
  // which leaves the event in the outbox for document 2.
  const page = openPage({ onPart: vi.fn().mockImplementationOnce(() => page.show(2)) });
  page.show(1);
  const answer = page.ask(1);
  page.link.sendEvent("chat:event", LONG);
  // Bound to document 1 and waiting behind the long event, so it is dropped once document 2 has
  // taken over.
  answer("for the old one");
  page.link.sendEvent("chat:event", "next");

  await vi.waitFor(() => expect(page.received).toHaveLength(2));
  expect(page.received).toMatchObject([{ payload: LONG }, { payload: "next" }]);
});

test("nothing that was due to a page that has died reaches the one after it", async () => {
  const page = openPage();
  page.show(1);
  const [answerLong, answerLate] = [page.ask(1), page.ask(2)];
  answerLong(LONG);
  page.link.sendEvent("chat:event", "for the dead one");
  page.link.forgetPage();
  // With no document there, this waits in the outbox, which `forgetPage` has just emptied.
  page.link.sendEvent("chat:event", "meanwhile");
  // After a crash the browser counts its documents anew.
  page.show(1);
  // The context number is 1 again, but PageLink compares document objects, so this answer still
  // belongs to the dead page.
  answerLate("late");
  page.link.sendEvent("chat:event", "next");

  // Waits for the event sent last instead of a count; the next line then allows exactly two
  // messages.
  await vi.waitFor(() => expect(page.received).toContainEqual(expect.objectContaining({ payload: "next" })));
  expect(page.received).toMatchObject([{ payload: "meanwhile" }, { payload: "next" }]);
});
