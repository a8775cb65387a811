/*
 * Plays the browser with streams in memory: what a test writes to `output` the pipe reads as the
 * browser's messages, and `input` takes the commands. The answers are written by hand, so their
 * ids must match the order of the calls, which the pipe counts from 1.
 */
import { PassThrough } from "node:stream";
import { expect, test, vi } from "vitest";
import { DevToolsPipe } from "./DevToolsPipe.ts";

test("messages arrive whole however the pipe cuts them, and a closed pipe leaves nobody waiting", async () => {
  const input = new PassThrough();
  const output = new PassThrough();
  const pipe = new DevToolsPipe(input, output);
  const crashed = vi.fn();
  pipe.session("page").on("Inspector.targetCrashed", crashed);
  // This call gets id 1, the next one 2 and the last one 3, for which no answer is written.
  const title = pipe.session("page").call("Runtime.evaluate", { expression: "document.title" });
  const refused = pipe.browser.call("Target.closeTarget", { targetId: "none" });
  const unanswered = pipe.browser.call("Browser.getVersion");

  const answers = [
    { id: 1, sessionId: "page", result: { result: { value: "Документы" } } },
    { method: "Inspector.targetCrashed", sessionId: "page", params: {} },
    { method: "Inspector.targetCrashed", sessionId: "other", params: {} },
    { id: 2, error: { message: "No target" } },
  ];
  const bytes = Buffer.from(answers.map((answer) => `${JSON.stringify(answer)}\0`).join(""));
  // One byte at a time also cuts the Cyrillic letters, which have two bytes each in UTF-8;
  // decoding piece by piece would spoil them.
  for (const byte of bytes) output.write(Buffer.of(byte));
  output.destroy();

  expect(await title).toEqual({ result: { value: "Документы" } });
  await expect(refused).rejects.toThrow("Target.closeTarget: No target");
  await expect(unanswered).rejects.toThrow("The browser has ended");
  await expect(pipe.browser.call("Browser.getVersion")).rejects.toThrow("The browser has ended");
  // The event of session "other" has a listener key of its own and does not count here.
  expect(crashed).toHaveBeenCalledTimes(1);
});

test("a frame's session ends when its page tells so", async () => {
  const output = new PassThrough();
  const pipe = new DevToolsPipe(new PassThrough(), output);
  const opened = vi.fn();
  const frame = pipe.session("frame");
  frame.on("Page.windowOpen", opened);
  const enabled = frame.call("Page.enable");
  const events = [
    { method: "Target.detachedFromTarget", sessionId: "page", params: { sessionId: "frame" } },
    { method: "Page.windowOpen", sessionId: "frame", params: {} },
  ];
  // The first event comes in the session "page" and names the frame in its params; it removes the
  // frame's listeners, so the second finds none.
  for (const event of events) output.write(`${JSON.stringify(event)}\0`);

  await expect(enabled).rejects.toThrow("The page has gone");
  expect(opened).not.toHaveBeenCalled();
});

test("a message at which the browser would end fails by itself", async () => {
  const input = new PassThrough();
  const page = new DevToolsPipe(input, new PassThrough()).session("page");
  // The letters alone reach the limit of 100,000,000 bytes, and the JSON around them exceeds it.
  const copying = page.call("Runtime.evaluate", { expression: "a".repeat(100_000_000) });

  await expect(copying).rejects.toThrow("too long");
  expect(input.readableLength).toBe(0);
});
