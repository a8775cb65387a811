import { expect, onTestFinished, test } from "vitest";
import { addDialog, addMessage } from "../service/dialogs.ts";
import { startService } from "../service/startService.ts";
import { signIn } from "../startSignedIn.ts";

test("the wheel passes over no message on its way through a long dialog, up or down", async () => {
  const service = await startService();
  onTestFinished(() => service.stop());
  const group = service.groups.get("sales");
  const anna = group?.users.find(({ email }) => email === "anna@example.org");
  if (!group || !anna) throw new Error("The sample groups have changed");
  const dialog = addDialog(group, { user_id: anna.id, title: "Дневник" });
  for (let day = 1; day <= 200; day += 1) {
    addMessage(group, dialog, { role: "user", content: `Что нового за день ${day}?` });
  }
  // Only in a real window does the browser glide to where the wheel leads.
  const { app, page } = await signIn(service, { display: "virtual" });
  onTestFinished(() => app.stop());
  await page.getByRole("button", { name: "AI-помощник", exact: true }).first().click();
  await page.getByRole("button", { name: /^Дневник/ }).click();
  await page.getByText("Что нового за день 200?").waitFor();

  const list = page.locator(".messages-scroller");
  const middle = await list.evaluate((element) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    const zoom = outerWidth / document.documentElement.getBoundingClientRect().width;
    return [screenX + (left + width / 2) * zoom, screenY + (top + height / 2) * zoom].map(Math.round);
  });
  app.display?.hand("mousemove", ...middle.map(String));
  const firstInSight = () =>
    list.evaluate((element) => {
      const { top } = element.getBoundingClientRect();
      const bubbles = [...element.querySelectorAll(".bubble")];
      const first = bubbles.find((bubble) => bubble.getBoundingClientRect().bottom > top);
      return Number(/\d+/.exec(first?.textContent ?? "")?.[0]);
    });
  /** The longest way between two looks while the wheel is turned until `isThere`. */
  async function turn(wheel: "4" | "5", everyMs: number, isThere: (day: number) => boolean) {
    let longest = 0;
    for (let day = await firstInSight(); !isThere(day); ) {
      // Several at once: whoever waits for the page in between never turns the wheel while it draws.
      app.display?.hand("click", "--repeat", "5", "--delay", String(everyMs), wheel);
      const next = await firstInSight();
      longest = Math.max(longest, Math.abs(next - day));
      day = next;
    }
    return longest;
  }
  expect(await turn("4", 50, (day) => day < 150)).toBeLessThan(15);
  // At this pace the next turn comes when the list has just come to rest.
  expect(await turn("4", 310, (day) => day < 110)).toBeLessThan(15);
  await page.getByRole("button", { name: "Наверх" }).click();
  await expect.poll(firstInSight).toBe(1);
  expect(await turn("5", 50, (day) => day > 60)).toBeLessThan(15);
}, 120_000);
