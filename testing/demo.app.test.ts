import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { prepareProfile } from "../scripts/demo.ts";
import { startApp } from "./driver/startApp.ts";
import { officeGroup } from "./service/officeGroup.ts";
import { startService } from "./service/startService.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

test("the demo opens with its group connected and active", async () => {
  const service = await startService();
  onTestFinished(() => service.stop());
  service.groups.set("verbokray", officeGroup());
  const homeFolder = temporaryFolder();
  prepareProfile(join(homeFolder, ".config"), service.origin);

  await using app = await startApp({ homeFolder, env: { NODE_EXTRA_CA_CERTS: service.caFile } });
  await expect.poll(() => app.mainPage.title()).toBe("Korvan — Мастерская «Вербокрай» — Главная");
  await app.mainPage.getByText("verbokray · anna@example.org").waitFor();
});
