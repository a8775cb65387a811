/*
 * Checks what openConferenceRoomWindow answers and when it turns to the browser: a refusal gives
 * false and opens nothing, while a rejected call, which a null answer stands for here, opens the
 * page once.
 */
import { expect, test, vi } from "vitest";

const open = { ok: true, alreadyOpen: false };

test.each([
  { answer: { ok: true }, opened: open, inBrowser: 0 },
  { answer: { ok: true, alreadyOpen: true }, opened: { ...open, alreadyOpen: true }, inBrowser: 0 },
  { answer: { ok: false, error: "bad-url" }, opened: false, inBrowser: 0 },
  { answer: null, opened: false, inBrowser: 1 },
])("a room that is answered with $answer", async ({ answer, opened, inBrowser }) => {
  const openConferenceRoom = () =>
    answer ? Promise.resolve(answer) : Promise.reject(new Error("No answer"));
  const openPage = vi.fn();
  vi.stubGlobal("window", { desktop: { openConferenceRoom }, open: openPage });
  // Empties the module cache, so that the import below loads the module anew with this case's
  // window in place.
  vi.resetModules();
  const { openConferenceRoomWindow } = await import("./ConferenceRoomWindows.ts");
  expect(await openConferenceRoomWindow("https://127.0.0.1/room", { localId: 1 }, "Итоги")).toEqual(opened);
  expect(openPage).toHaveBeenCalledTimes(inBrowser);
});
