import { readFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { beforeEach, expect, test, vi } from "vitest";
import { setDiagLogFolder } from "../../src/domain/services/diagFileLog.ts";
import { currentWindowGroup, withWindowGroup } from "../../src/domain/services/groups/WindowGroupContext.ts";
import { emitInto } from "../../src/domain/utils/bridgeEvents.ts";
import type { Caller } from "../../src/main-domain/dispatch.ts";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { FakeShell, type FakeWindow } from "../desktop/FakeShell.ts";
import { createWindow } from "../windows/createWindow.ts";
import { WindowRegistry } from "../windows/WindowRegistry.ts";
import { createChatEventSink } from "./chatEventSink.ts";
import { registerDomainCalls } from "./domainCalls.ts";

let shell: FakeShell;
let windows: WindowRegistry;
const open = (group?: string) =>
  createWindow(
    shell,
    windows,
    group ? { view: { name: "dialogs" }, title: "", group } : undefined,
  ) as FakeWindow;

beforeEach(() => {
  shell = new FakeShell({ folder: temporaryFolder() });
  windows = new WindowRegistry();
});

test("windows of two groups call at the same time and nothing crosses", async () => {
  const emit = emitInto(createChatEventSink(shell, windows));
  registerDomainCalls(shell, windows, async (_command, payload) => {
    await sleep(Math.random() * 5);
    emit("status", { dialogId: 5, label: String(currentWindowGroup()) });
    return payload;
  });
  const alpha = open("alpha");
  const beta = open("beta");
  const main = open();
  windows.windowActiveGroups.set(main.page.id, "beta");

  const calls = Array.from({ length: 20 }, (_, index) => (index % 2 ? alpha : beta));
  await Promise.all(calls.map(({ page }) => shell.invoke("domain:call", { command: "chat.send" }, page.id)));

  for (const [window, group] of [
    [alpha, "alpha"],
    [beta, "beta"],
    [main, "beta"],
  ] as const) {
    const event = {
      channel: "chat:event",
      payload: { kind: "status", payload: { dialogId: 5, label: group } },
    };
    expect(window.page.sent).toEqual(Array(10).fill(event));
  }
});

test("a command hears that its page has been loaded anew or closed", async () => {
  const callers: Caller[] = [];
  registerDomainCalls(shell, windows, async (_command, _payload, caller) => void callers.push(caller));
  const { page } = open();
  const areGone = async () => {
    await shell.invoke("domain:call", { command: "docs.uploadFiles" }, page.id);
    return callers.map(({ isGone }) => isGone?.());
  };
  expect(await areGone()).toEqual([false]);
  page.reload();
  expect(await areGone()).toEqual([true, false]);
  windows.forget(page.id);
  expect(callers.map(({ isGone }) => isGone?.())).toEqual([true, true]);
});

test("what concerns no single group reaches every window", () => {
  const opened = [open("alpha"), open("beta"), open()];
  createChatEventSink(shell, windows)({ kind: "groups-changed", payload: {} });
  for (const window of opened) expect(window.page.sent).toHaveLength(1);
});

test.each([
  { thrown: new RangeError("Нет места"), error: { message: "Нет места", name: "RangeError" } },
  { thrown: "plain text", error: {} },
])("a command that throws $thrown is a failed reply", async ({ thrown, error }) => {
  registerDomainCalls(shell, windows, async () => {
    throw thrown;
  });
  const reply = await shell.invoke("domain:call", { command: "docs.list" }, open().page.id);
  expect(reply).toEqual({ ok: false, error });
});

test("the log tells how an answer went, not what it said", () => {
  setDiagLogFolder(shell.folder("userData"));
  const emit = emitInto(createChatEventSink(shell, windows));
  vi.setSystemTime(0);
  withWindowGroup("alpha", () => {
    emit("streaming-start", { dialogId: 12 });
    emit("token", { dialogId: 12, text: "secret" });
    const answer = { trace_id: null, created_at: "", sources: null };
    emit("done", { dialogId: 12, message: { role: "assistant", content: "secret", ...answer } });
    emit("stopped", { dialogId: 12, partialText: "sec", userCancelled: true });
    emit("error", { dialogId: 12, message: "x".repeat(300) });
    emit("paused", { dialogId: 12, runId: null, chapters: null });
  });
  vi.useRealTimers();
  const lines = readFileSync(join(shell.folder("userData"), "korvan-main.log"), "utf8").split("\n");
  expect(lines.map((line) => line.replace("1970-01-01T00:00:00.000Z ", ""))).toEqual([
    '[chat] streaming-start {"dialogId":12}',
    '[chat] done {"dialogId":12,"msgRole":"assistant","msgLen":6}',
    '[chat] stopped {"dialogId":12,"partialLen":3}',
    `[chat] error {"dialogId":12,"message":"${"x".repeat(200)}"}`,
    '[chat] paused {"dialogId":12}',
    "",
  ]);
});
