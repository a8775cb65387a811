/*
 * Runs the real application against a test service and checks that a window pinned to one group
 * keeps talking to that group. The same person is signed in to both groups, so something else must
 * tell them apart: the admin flag in the first test, the text of the answer in the second. Each
 * test starts its own service and application.
 */
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import type { ViewName } from "../src/domain/utils/tabView.ts";
import { type RunningApp, startApp } from "./driver/startApp.ts";
import { addDialog } from "./service/dialogs.ts";
import { SAMPLE_PASSWORD } from "./service/sampleGroups.ts";
import { startService } from "./service/startService.ts";

const GROUPS = [
  { group: "sales", isAdmin: true },
  { group: "logistika", isAdmin: false },
] as const;

/**
 * `evaluate` passes a single argument, hence the pair; a rejected command rejects here too.
 */
const call = (page: Page, command: string, payload?: unknown) =>
  page.evaluate(([name, value]) => window.desktop.domain(name, value), [command, payload] as const);

/** Connects the group and opens a window that stays with it. */
async function openGroup(
  { mainPage, waitForWindow }: RunningApp,
  origin: string,
  group: string,
  name: ViewName,
) {
  const link = `${origin}/g/${group}`;
  await call(mainPage, "connectGroup", { link, email: "anna@example.org", password: SAMPLE_PASSWORD });
  // The window must be opened inside the callback: `waitForWindow` first notes the existing pages,
  // then takes the one that was not among them.
  return waitForWindow(() =>
    mainPage.evaluate(([name, pin]) => window.desktop.popOutTab({ name }, "", pin), [name, group] as const),
  );
}

test("windows of two groups work at the same time, whichever group is active", async () => {
  const service = await startService();
  onTestFinished(() => service.stop());
  await using app = await startApp({ env: { NODE_EXTRA_CA_CERTS: service.caFile } });
  const { mainPage } = app;
  const windows: { page: Page; isAdmin: boolean }[] = [];
  for (const { group, isAdmin } of GROUPS) {
    windows.push({ page: await openGroup(app, service.origin, group, "users"), isAdmin });
  }

  // Anna runs one group and is a guest of the other; the first user of both bears the number 1.
  for (const active of ["sales", "logistika"]) {
    // Both windows start ten calls each before the switch is sent, so 20 requests compete with the
    // change of the active group. An answer from the wrong group would carry the opposite
    // `is_admin`.
    const calls = windows.flatMap(({ page, isAdmin }) =>
      Array.from({ length: 10 }, async () => {
        const profile = await call(page, "profile.get");
        expect(profile).toMatchObject({ email: "anna@example.org", is_admin: isAdmin });
      }),
    );
    await Promise.all([...calls, call(mainPage, "switchGroup", active)]);
  }

  const [sales] = windows;
  await call(mainPage, "removeGroup", "sales");
  // A window whose group is gone must fail, not fall back to the group that is left.
  await expect(sales && call(sales.page, "profile.get")).rejects.toThrow("Missing baseUrl/group");
});

test("an answer is shown only in its own group, though both dialogs bear the same number", async () => {
  const service = await startService();
  onTestFinished(() => service.stop());
  await using app = await startApp({ env: { NODE_EXTRA_CA_CERTS: service.caFile } });
  const windows: Page[] = [];
  for (const [name, group] of service.groups) {
    const anna = group.users.find(({ email }) => email === "anna@example.org");
    if (!anna) continue;
    group.dialogs = [];
    addDialog(group, { user_id: anna.id, title: "Договоры" });
    group.scripts.push((job) => {
      job.send({ type: "done", answer: job.store(`Отвечает ${name}`).content });
    });
    const page = await openGroup(app, service.origin, name, "dialogs");
    await page.getByRole("button", { name: /^Договоры/ }).click();
    // Both dialogs must have the number 1, or a mix-up by number could not show itself here.
    expect(await call(page, "chat.getDialogs")).toMatchObject([{ id: 1 }]);
    windows.push(page);
  }

  const shown = () => Promise.all(windows.map((page) => page.locator(".bubble").allInnerTexts()));
  for (const page of windows) {
    await page.getByRole("textbox", { name: "Вопрос…" }).fill("Кто?");
    await page.keyboard.press("Enter");
    await page.getByRole("main").getByText("Отвечает").waitFor();
  }
  // Whole lists are compared, so a bubble from the other group would keep them from matching.
  await expect.poll(shown).toEqual([
    ["Кто?", "Отвечает sales"],
    ["Кто?", "Отвечает logistika"],
  ]);
});
