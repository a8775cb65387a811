import { beforeEach, expect, test, vi } from "vitest";
import { openFakeWindow } from "../../../testing/fakeWindow.ts";
import type { OpenedDialog } from "../../domain/utils/chat.ts";

beforeEach(() => {
  const stored = new Map<string, string>();
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  });
});

test("a question that was lost on its way is the draft of its dialog, unless another has been begun there", async () => {
  const { desktop } = openFakeWindow();
  const { dialogDraftKey, readDraft, writeDraft } = await import("./chatDraft.ts");
  writeDraft(dialogDraftKey("sales", 2), "Другой вопрос");
  for (const dialogId of [1, 2]) {
    const payload = { dialogId, group: "sales", message: "Нет соединения", question: "Срок?" };
    desktop.emit("onChatEvent", { kind: "error", payload });
  }
  expect([1, 2].map((id) => readDraft(dialogDraftKey("sales", id)))).toEqual(["Срок?", "Другой вопрос"]);
});

const row = (content: string, uuid: string | null) =>
  ({ role: "user", content, uuid }) as OpenedDialog["messages"][number];

test.each([
  { sent: "never", messages: [row("Срок?", null), row("Из другого окна", "u2")], expected: ["Срок?", null] },
  { sent: "though nobody heard of it", messages: [row("Срок?", "u1")], expected: [null, null] },
  { sent: "now", resumable: true, messages: [row("Срок?", null)], expected: [null, "Срок?"] },
])(
  "a question whose window was closed, and which was sent $sent, comes back once at most",
  async (situation) => {
    const { messages, resumable = false, expected } = situation;
    openFakeWindow();
    const { askedDraftKey, takeUnsent, writeDraft } = await import("./chatDraft.ts");
    const key = askedDraftKey("sales", 1);
    writeDraft(key, "Срок?");
    const first = takeUnsent(key, { messages, resumable });
    expect([first, takeUnsent(key, { messages, resumable: false })]).toEqual(expected);
  },
);
