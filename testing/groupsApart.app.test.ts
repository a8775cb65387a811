import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { startApp } from "./driver/startApp.ts";
import { SAMPLE_PASSWORD } from "./service/sampleGroups.ts";
import { startService } from "./service/startService.ts";

const GROUPS = [
  { group: "sales", isAdmin: true },
  { group: "logistika", isAdmin: false },
] as const;

const call = (page: Page, command: string, payload?: unknown) =>
  page.evaluate(([name, value]) => window.desktop.domain(name, value), [command, payload] as const);

test("windows of two groups work at the same time, whichever group is active", async () => {
  const service = await startService();
  onTestFinished(() => service.stop());
  await using app = await startApp({ env: { NODE_EXTRA_CA_CERTS: service.caFile } });
  const { mainPage } = app;
  const windows: { page: Page; isAdmin: boolean }[] = [];
  for (const { group, isAdmin } of GROUPS) {
    const link = `${service.origin}/g/${group}`;
    await call(mainPage, "connectGroup", { link, email: "anna@example.org", password: SAMPLE_PASSWORD });
    const page = await app.waitForWindow(() =>
      mainPage.evaluate((pin) => window.desktop.popOutTab({ name: "users" }, "", pin), group),
    );
    windows.push({ page, isAdmin });
  }

  // Anna runs one group and is a guest of the other; the first user of both bears the number 1.
  for (const active of ["sales", "logistika"]) {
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
  await expect(sales && call(sales.page, "profile.get")).rejects.toThrow("Missing baseUrl/group");
});
