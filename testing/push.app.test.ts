import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { startApp } from "./driver/startApp.ts";
import { SAMPLE_PASSWORD } from "./service/sampleGroups.ts";
import { startProcessing } from "./service/startProcessing.ts";
import { startService } from "./service/startService.ts";
import { startSessionBus } from "./startSessionBus.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

let service: Awaited<ReturnType<typeof startService>>;
let bus: Awaited<ReturnType<typeof startSessionBus>>;
let homeFolder: string;

/** An application that has never run, whose gateway and push server are the stand-in. */
beforeEach(async () => {
  service = await startService();
  onTestFinished(() => service.stop());
  bus = await startSessionBus();
  homeFolder = temporaryFolder();
  const dataFolder = join(homeFolder, ".config/korvan");
  mkdirSync(dataFolder, { recursive: true });
  const preferences = JSON.stringify({ updateHostOverride: service.origin });
  writeFileSync(join(dataFolder, "secure-store.json"), JSON.stringify({ qel_preferences_v1: preferences }));
});

const start = (display: "none" | "virtual" = "none") =>
  startApp({
    homeFolder,
    display,
    env: {
      NODE_EXTRA_CA_CERTS: service.caFile,
      KORVAN_PUSH_SERVER: service.origin,
      DBUS_SESSION_BUS_ADDRESS: bus.address,
    },
  });

const call = (page: Page, command: string, payload?: unknown) =>
  page.evaluate(([name, value]) => window.desktop.domain(name, value), [command, payload] as const);

async function connectGroups(page: Page) {
  for (const group of ["sales", "logistika"]) {
    const link = `${service.origin}/g/${group}`;
    await call(page, "connectGroup", { link, email: "anna@example.org", password: SAMPLE_PASSWORD });
  }
  await expect.poll(() => service.push.registrations.map(({ group }) => group)).toHaveLength(2);
  await expect.poll(() => service.push.connections).toBe(1);
}

const titles = () => bus.cards.map(({ title }) => title);

test("a click on a card opens the right page of the right group, wherever the window is", async () => {
  await using app = await start("virtual");
  const page = app.mainPage;
  await connectGroups(page);
  await page.reload();
  await page.getByRole("button", { name: "Не сейчас" }).click();
  const groupChip = page.locator(".group-chip");
  const hand = (...action: string[]) => app.display?.hand(...action);

  for (const group of ["sales", "logistika"]) {
    await expect.poll(() => hand("search", "--name", "Korvan", "windowminimize")).toBe("");
    service.push.notify(
      { group, category: "documents", documentId: 1, message: "Документ обработан" },
      `Договор ${group}`,
    );
    await bus.click(`Договор ${group}`);
    await expect.poll(() => groupChip.textContent()).toContain(group);
    await expect.poll(() => page.locator(".tab.active").textContent()).toContain("Документы");
    await expect.poll(() => hand("getactivewindow", "getwindowname")).toContain("Korvan");
  }
  await expect.poll(() => bus.cards).toEqual([]);
}, 120_000);

test("a card leads to the pages of connected groups and nowhere else", async () => {
  await using app = await start();
  const page = app.mainPage;
  await connectGroups(page);
  const links: string[] = [];
  await page.exposeFunction("noteLink", (link: string) => links.push(link));
  await page.evaluate(() => void window.desktop.onDeepLink((link) => Object(window).noteLink(link)));

  const cards = [
    { group: "sales", click: "korvan://chat?dialogId=1&group=forgotten" },
    { group: "sales", click: "korvan://connect?g=https%3A%2F%2Fevil.example" },
    { group: "sales", click: "korvan://g/evil", documentId: 1 },
  ];
  for (const [number, card] of cards.entries()) {
    service.push.notify({ ...card, message: "Нажмите" }, `Карточка ${number}`);
    await bus.click(`Карточка ${number}`);
  }
  await expect.poll(() => links).toEqual(["korvan://documents?group=sales"]);
}, 60_000);

test("what the user has seen is read: the dialog he looks at, not the same number elsewhere, and a clicked card", async () => {
  await using app = await start();
  await connectGroups(app.mainPage);
  // Once the page takes clicks, it has said itself what it shows.
  await app.mainPage.reload();
  await app.mainPage.getByText("logistika · anna@example.org").waitFor();
  await app.mainPage.getByRole("button", { name: "Не сейчас" }).click();
  await call(app.mainPage, "push.setUiContext", { kind: "chat", id: 42, focused: true });
  for (const group of ["logistika", "sales"]) {
    service.push.notify({ group, category: "chat", dialogId: 42, message: "Ответ готов" }, group);
  }
  // Cards come in their order, so the other one would be there before it.
  await expect.poll(titles).toEqual(["sales"]);
  const numberOnIcon = () => JSON.stringify(bus.counts.at(-1));
  await expect.poll(numberOnIcon).toContain("[1]");
  await bus.click("sales");
  await expect.poll(numberOnIcon).toContain("[0]");
  expect(await call(app.mainPage, "push.notificationsList")).toMatchObject({ items: [{}, {}] });
});

test("an uploaded document is told of once it has been processed", async () => {
  onTestFinished(startProcessing(service));
  await using app = await start();
  await connectGroups(app.mainPage);
  const path = join(homeFolder, "Договор.txt");
  writeFileSync(path, "Поставка крепёжных изделий");
  const files = [{ path, name: "Договор.txt", title: "Договор поставки" }];
  await call(app.mainPage, "docs.uploadFiles", { files });
  await expect.poll(titles, { timeout: 30_000 }).toEqual(["Договор поставки"]);
});

test("nothing is missed while the line is cut and the application dead, and nothing comes twice", async () => {
  const send = (number: number) =>
    service.push.notify(
      { group: "sales", category: "news", message: `Новость ${number}` },
      `Новость ${number}`,
    );
  const first = await start();
  await connectGroups(first.mainPage);
  send(1);
  await expect.poll(titles).toEqual(["Новость 1"]);
  await service.goAway();
  send(2);
  await service.comeBack();
  await expect.poll(titles, { timeout: 30_000 }).toEqual(["Новость 1", "Новость 2"]);
  send(3);
  await expect.poll(titles).toHaveLength(3);
  first.kill("SIGKILL");
  await first.ended;
  await first.stop();
  send(4);

  await using second = await start();
  const history = async () => {
    const { items } = (await call(second.mainPage, "push.notificationsList")) as {
      items: { title: string }[];
    };
    return items.map(({ title }) => title);
  };
  await expect
    .poll(history, { timeout: 30_000 })
    .toEqual(["Новость 4", "Новость 3", "Новость 2", "Новость 1"]);

  await call(second.mainPage, "removeGroup", "logistika");
  expect(await history()).toHaveLength(4);
  await call(second.mainPage, "removeGroup", "sales");
  expect(await history()).toEqual([]);
  await expect.poll(() => service.push.registrations).toEqual([]);
  await expect.poll(() => service.push.connections).toBe(0);

  const logs = join(homeFolder, ".config/korvan/logs");
  const written = [
    first.output(),
    second.output(),
    ...readdirSync(logs).map((name) => readFileSync(join(logs, name), "utf8")),
  ];
  const secrets = [SAMPLE_PASSWORD, ...(service.groups.get("sales")?.sessions.keys() ?? [])];
  for (const request of service.log)
    secrets.push(...(/up-[0-9a-f]+-[0-9a-f]+/.exec(request.path + request.body) ?? []));
  expect(secrets.length).toBeGreaterThan(2);
  for (const secret of new Set(secrets)) expect(written.join("\n")).not.toContain(secret);
}, 120_000);
