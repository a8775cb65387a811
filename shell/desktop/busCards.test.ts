/*
 * Runs `createBusCards` against a session bus started by the test and found through
 * DBUS_SESSION_BUS_ADDRESS, which has to be set before a card or number is sent. A `show` promise
 * stays open until a click, a dismissal or `clear` ends it, so the tests keep the promise, act on
 * the bus and only then await the result.
 */
import { afterEach, expect, test, vi } from "vitest";
import { startSessionBus } from "../../testing/startSessionBus.ts";
import { createBusCards } from "./busCards.ts";

afterEach(() => void vi.unstubAllEnvs());

const application = { name: "Korvan", iconFile: "/opt/korvan/icon.svg", entry: "korvan-links.desktop" };
const card = { title: "Отчёт", body: "Ответ готов", isUrgent: false, isSilent: false };

test("a card tells how it ended, and its text is shown as it is", async () => {
  const bus = await startSessionBus();
  vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", bus.address);
  const cards = createBusCards(application);
  const clicked = cards.show({
    ...card,
    title: "<i>A\0B</i>",
    body: "Цена < 5 & <b>точка</b>",
    isUrgent: true,
  });
  // Only the zero byte is gone from the title: `plain` removes it, and `escapeMarkup` is for the
  // body alone.
  await bus.click("<i>AB</i>");
  expect(await clicked).toBe(true);

  const [first, second] = [cards.show({ ...card, isSilent: true }), cards.show(card)];
  // `show` asks for the abilities before it sends a card, so neither is there at once.
  await expect.poll(() => bus.cards.length).toBe(2);
  expect(bus.cards).toMatchObject([
    { title: "Отчёт", body: "Ответ готов", hints: { urgency: 1, "suppress-sound": true } },
    { hints: { "sound-name": "message-new-instant", "desktop-entry": "korvan-links" } },
  ]);
  bus.dismiss(bus.cards[0]?.id ?? 0);
  expect(await first).toBe(false);
  // `clear` answers false itself without waiting for the bus, hence the poll for an empty list
  // afterwards.
  cards.clear();
  expect(await second).toBe(false);
  await expect.poll(() => bus.cards).toEqual([]);
});

test("the launcher gets the number, and a bus that is lost or missing harms nobody", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  // Without `body-markup` the body is sent unescaped, so `a < b` has to arrive unchanged below.
  const bus = await startSessionBus({ abilities: ["body"] });
  vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", bus.address);
  const cards = createBusCards(application);
  expect(await cards.setCount(7)).toBe(true);
  await expect.poll(() => bus.counts).toHaveLength(1);
  expect(JSON.stringify(bus.counts)).toContain("application://korvan-links.desktop");

  bus.stop();
  await expect.poll(() => warn.mock.calls.length).toBe(1);
  await expect(cards.show(card)).rejects.toThrow();
  const next = await startSessionBus({ abilities: ["body"] });
  // The same `cards` object has to reach the new bus after losing the first.
  vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", next.address);
  const clicked = cards.show({ ...card, body: "a < b" });
  await expect.poll(() => next.cards).toMatchObject([{ body: "a < b" }]);
  await next.click("Отчёт");
  expect(await clicked).toBe(true);
  vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", undefined);
  await expect(createBusCards(application).show(card)).rejects.toThrow("There is no session bus");
});
