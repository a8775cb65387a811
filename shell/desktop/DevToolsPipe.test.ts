import { PassThrough } from "node:stream";
import { expect, test, vi } from "vitest";
import { DevToolsPipe } from "./DevToolsPipe.ts";

test("messages arrive whole however the pipe cuts them, and a closed pipe leaves nobody waiting", async () => {
  const input = new PassThrough();
  const output = new PassThrough();
  const pipe = new DevToolsPipe(input, output);
  const crashed = vi.fn();
  pipe.session("page").on("Inspector.targetCrashed", crashed);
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
  for (const byte of bytes) output.write(Buffer.of(byte));
  output.destroy();

  expect(await title).toEqual({ result: { value: "Документы" } });
  await expect(refused).rejects.toThrow("Target.closeTarget: No target");
  await expect(unanswered).rejects.toThrow("The browser has ended");
  await expect(pipe.browser.call("Browser.getVersion")).rejects.toThrow("The browser has ended");
  expect(crashed).toHaveBeenCalledTimes(1);
});
