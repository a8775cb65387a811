import { expect, test, vi } from "vitest";
import type { BridgeEvent, ChatEvents } from "../../src/domain/utils/bridgeEvents.ts";
import { joinTokens } from "./joinTokens.ts";

test("words that come at once travel together, in their order, and never into another answer", () => {
  vi.useFakeTimers();
  const heard: string[] = [];
  const send = joinTokens(({ kind, payload }, group) =>
    heard.push(`${group} ${kind === "token" ? payload.text : kind}`),
  );
  const word = (text: string, dialogId = 5): BridgeEvent<ChatEvents> => ({
    kind: "token",
    payload: { dialogId, text },
  });

  send(word("Договор "), "sales");
  expect(heard).toEqual(["sales Договор "]);
  for (const text of ["действует ", "до ", "марта"]) send(word(text), "sales");
  vi.advanceTimersByTime(20);
  send(word(" 2027"), "sales");
  send(word("Склад", 6), "logistics");
  send({ kind: "stopped", payload: { dialogId: 6, partialText: "Склад", userCancelled: true } }, "logistics");
  vi.advanceTimersByTime(100);
  expect(heard.slice(1)).toEqual([
    "sales действует до марта",
    "sales  2027",
    "logistics Склад",
    "logistics stopped",
  ]);
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});
