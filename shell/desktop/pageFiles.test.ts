/*
 * Requests go through PageFiles.answer to a session that only collects what is posted. Each case
 * builds its own folder, asks, deletes the pages and asks again, so both the lookup and what is
 * remembered of it are checked.
 */
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import type { DevToolsSession, EventParams } from "./DevToolsPipe.ts";
import { PageFiles } from "./pageFiles.ts";

test.each([
  { path: "/", body: "page" },
  { path: "/index.html?theme=dark", body: "page" },
  { path: "/assets/%D0%B7%D0%BD%D0%B0%D0%BA.svg", body: "<svg/>" },
  { path: "/..%2fsecret.txt", body: null },
  { path: "/assets/..%2f..%2fsecret.txt", body: null },
  { path: "/%E0%A4%A", body: null },
  { path: "/assets", body: null },
])("$path gives $body", async ({ path, body }) => {
  const folder = temporaryFolder();
  mkdirSync(join(folder, "pages/assets"), { recursive: true });
  // Lies beside the pages, not among them. The address /..%2fsecret.txt keeps its %2f through URL
  // parsing, decodes to /../secret.txt and is normalized to /secret.txt within pages, where no
  // file is.
  writeFileSync(join(folder, "secret.txt"), "secret");
  writeFileSync(join(folder, "pages/index.html"), "page");
  writeFileSync(join(folder, "pages/assets/знак.svg"), "<svg/>");

  const files = new PageFiles(join(folder, "pages"), "default-src 'self'");
  const answers: { responseCode: number; body: string }[] = [];
  const session = { post: (_name: string, answer: never) => answers.push(answer) };
  const request = { requestId: "1", request: { url: `https://app.korvan.invalid${path}` } };
  const ask = () =>
    files.answer(session as unknown as DevToolsSession, request as EventParams<"Fetch.requestPaused">);
  await ask();
  // An installer puts the pages of another build there.
  rmSync(join(folder, "pages"), { recursive: true });
  // A file found before now comes from memory; a miss was not remembered and fails again.
  await ask();
  const answer = { responseCode: body ? 200 : 404, body: Buffer.from(body ?? "").toString("base64") };
  expect(answers).toMatchObject([answer, answer]);
});
