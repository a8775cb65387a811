import { expect, test, vi } from "vitest";
import { openFakeWindow } from "../../../testing/fakeWindow.ts";

test("a question that was lost on its way is the draft of its dialog, unless another has been begun there", async () => {
  const stored = new Map<string, string>();
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  });
  const { desktop } = openFakeWindow();
  const { dialogDraftKey, readDraft, writeDraft } = await import("./chatDraft.ts");
  writeDraft(dialogDraftKey("sales", 2), "Другой вопрос");
  for (const dialogId of [1, 2]) {
    const payload = { dialogId, group: "sales", message: "Нет соединения", question: "Срок?" };
    desktop.emit("onChatEvent", { kind: "error", payload });
  }
  expect([1, 2].map((id) => readDraft(dialogDraftKey("sales", id)))).toEqual(["Срок?", "Другой вопрос"]);
});
