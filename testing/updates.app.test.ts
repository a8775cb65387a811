/*
 * Runs the application against a local service that offers build 900, and walks through the update
 * by its visible buttons. The first download breaks off, the dialog reports the lost connection,
 * and a second attempt ends with the install command for the package. Service, offer, fault and
 * profile all have to be in place before the application starts.
 */
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { prepareProfile } from "../scripts/demo.ts";
import { startApp } from "./driver/startApp.ts";
import { officeGroup } from "./service/officeGroup.ts";
import { startService } from "./service/startService.ts";
import { offerUpdate } from "./service/updates.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

test("an update is found, and fetched over a line that breaks once", { timeout: 120_000 }, async () => {
  const service = await startService();
  onTestFinished(() => service.stop());
  service.groups.set("verbokray", officeGroup());
  const content = Buffer.alloc(5_000_000, "a package");
  offerUpdate(service, { version: "9.0.0", build_number: 900, content });
  // Status 200 with the full content makes the answer begin like a good one and fail midway. With
  // `times: 1` the fault is used up by the first download, so "Попробовать снова" gets the real
  // package.
  const broken = { status: 200, body: content, fault: "drop-in-body" } as const;
  service.switches.unshift({ match: "GET /updates/", times: 1, ...broken });
  const homeFolder = temporaryFolder();
  prepareProfile(join(homeFolder, ".config"), service.origin);
  // Node reads NODE_EXTRA_CA_CERTS only when a process starts, so the certificate has to come with
  // the launch.
  await using app = await startApp({ homeFolder, env: { NODE_EXTRA_CA_CERTS: service.caFile } });

  const page = app.mainPage;
  await page.getByRole("button", { name: "Не сейчас" }).click();
  await page.getByRole("button", { name: /Обновления приложения/ }).click();
  await page.getByRole("button", { name: "Проверить сейчас" }).click();
  await page.getByRole("button", { name: "Обновить", exact: true }).click();
  const dialog = page.getByRole("dialog", { name: "Обновление Korvan" });
  await dialog.getByRole("alert").filter({ hasText: "нет соединения с сервером обновлений" }).waitFor();
  await dialog.getByRole("button", { name: "Попробовать снова" }).click();
  await dialog.getByText("9.0.0 (сборка 900) скачано в папку загрузок и проверено.").waitFor();
  const file = join(homeFolder, "Downloads/korvan-desktop-9.0.0-build900.deb");
  await expect.poll(() => dialog.locator("code").innerText()).toBe(`sudo apt install -y "${file}"`);
});
