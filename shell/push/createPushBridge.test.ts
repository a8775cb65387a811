import { expect, test, vi } from "vitest";
import { FakeShell } from "../desktop/FakeShell.ts";
import { createWindow } from "../windows/createWindow.ts";
import { WindowRegistry } from "../windows/WindowRegistry.ts";
import { createPushBridge } from "./createPushBridge.ts";

test("what a closed window showed no longer counts as looked at", () => {
  const shell = new FakeShell({ folder: "unused" });
  const windows = new WindowRegistry();
  const send = vi.fn(async () => ({ ok: true }));
  createPushBridge(shell, windows, send as never);
  const window = createWindow(shell, windows, { view: { name: "dialogs" }, title: "", group: null });
  expect(send).not.toHaveBeenCalled();
  window.close();
  expect(send).toHaveBeenCalledWith("push.setUiContext", { focused: false }, { pageId: window.page.id });
});
