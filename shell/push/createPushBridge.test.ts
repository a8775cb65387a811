/*
 * Checks what the push bridge passes on: to the domain layer when a window closes, and to the main
 * window's page when a message comes in. `send` is a stub in both tests, and the second feeds a
 * frame through a fake `WebSocket`.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { FakeShell } from "../desktop/FakeShell.ts";
import { createWindow } from "../windows/createWindow.ts";
import { WindowRegistry } from "../windows/WindowRegistry.ts";
import { createPushBridge } from "./createPushBridge.ts";

test("what a closed window showed no longer counts as looked at", () => {
  const shell = new FakeShell({ folder: "unused" });
  const windows = new WindowRegistry();
  const send = vi.fn(async () => ({ ok: true }));
  createPushBridge(shell, windows, send as never, () => false);
  const window = createWindow(shell, windows, { view: { name: "dialogs" }, title: "", group: null });
  // Opening alone reports nothing, so the call below comes from the closing.
  expect(send).not.toHaveBeenCalled();
  window.close();
  expect(send).toHaveBeenCalledWith("push.setUiContext", { focused: false }, { pageId: window.page.id });
});

test("a message says whether a conference is open, where everybody would hear it read aloud", async () => {
  // `close` is needed because `stopService` closes the connection.
  const socket = Object.assign(new EventTarget(), { close: () => {} });
  // An arrow function cannot be called with `new`. The object returned here becomes the result of
  // `new WebSocket`.
  vi.stubGlobal("WebSocket", function connect() {
    return socket;
  });
  const shell = new FakeShell({ folder: "unused" });
  const windows = new WindowRegistry();
  const window = shell.createWindow({ width: 800, height: 600, title: "" });
  windows.setMainWindow(window);
  // The empty decision is neither lost, shown nor recorded, so the page gets the message event
  // alone.
  const bridge = createPushBridge(shell, windows, (async () => ({})) as never, () => true);
  bridge.startService("up-1", "wss://push.example/up-1/ws", null);
  onTestFinished(() => bridge.stopService());
  const data = JSON.stringify({ event: "message", id: "m1", message: "Готово" });
  socket.dispatchEvent(new MessageEvent("message", { data }));
  // The bridge awaits the decision before it tells the page, hence the polling.
  await expect.poll(() => window.page.sent).toMatchObject([{ payload: { isInConference: true } }]);
});
