import { expect, test, vi } from "vitest";
import type { DevToolsSession } from "./DevToolsPipe.ts";
import { PageLink } from "./PageLink.ts";
import { PAGE_BINDING } from "./pageScripts.ts";

test("an event waits for the next page also when the last page's answer comes late", async () => {
  const calls: { text: string; answer: () => void }[] = [];
  let report: (event: unknown) => void = () => {};
  const session = {
    call: (_name: string, { expression }: { expression: string }) =>
      new Promise<void>((answer) => calls.push({ text: expression, answer })),
    on: (_name: string, listener: typeof report) => {
      report = listener;
    },
  } as unknown as DevToolsSession;
  const link = new PageLink(session, { onMessage: () => {}, onNotice: () => {} });
  const showPage = (executionContextId: number) =>
    report({ name: PAGE_BINDING, payload: '{"kind":"ready"}', executionContextId });

  showPage(1);
  link.sendEvent("chat:event", "first");
  link.forgetPage();
  link.sendEvent("chat:event", "second");
  calls[0]?.answer();
  await vi.waitFor(() => Promise.resolve());
  showPage(2);

  expect(calls.map(({ text }) => /first|second/.exec(text)?.[0])).toEqual(["first", "second"]);
});
