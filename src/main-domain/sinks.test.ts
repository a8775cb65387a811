/*
 * Checks that the chat events of two answers which overlap in time each carry the group of their
 * own answer.
 */
import { expect, onTestFinished, test } from "vitest";
import { withWindowGroup } from "../domain/services/groups/WindowGroupContext.ts";
import { emitStreamEvent, setChatEventSink } from "./sinks.ts";

test("answers that run at the same time keep their own groups", async () => {
  const events: unknown[] = [];
  setChatEventSink(({ kind, payload }) => events.push([kind, payload]));
  // The sink outlives the test in its module; null puts the silent default back.
  onTestFinished(() => setChatEventSink(null));
  const answer = async () => {
    emitStreamEvent("streaming-start", { dialogId: 1 });
    // Lets the other answer start before this one goes on, hence the interleaved order expected
    // below.
    await Promise.resolve();
    emitStreamEvent("dialogs-updated", {});
  };
  await Promise.all([withWindowGroup("sales", answer), withWindowGroup("logistika", answer)]);

  expect(events).toEqual([
    ["streaming-start", { dialogId: 1, groupId: "sales" }],
    ["streaming-start", { dialogId: 1, groupId: "logistika" }],
    ["dialogs-updated", { groupId: "sales" }],
    ["dialogs-updated", { groupId: "logistika" }],
  ]);
});
