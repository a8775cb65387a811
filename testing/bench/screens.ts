/*
 * Drives the real application against a local service: it signs in, opens 50 tabs and times the
 * switch to each, then types into a form while the page records its frames. Both measurements run
 * inside the page, so the driver's messages are not part of a single switch or frame.
 */
import { readFileSync } from "node:fs";
import { getCACertificates, setDefaultCACertificates } from "node:tls";
import { startApp } from "../driver/startApp.ts";
import { median } from "../durations.ts";
import { SAMPLE_PASSWORD } from "../service/sampleGroups.ts";
import { startService } from "../service/startService.ts";
import type { Report } from "./run.ts";

const TABS = 50;

/** Daily handwork in the real application: many tabs, and typing. */
export async function bench(report: Report) {
  const service = await startService();
  // The call replaces the whole list, so the default certificates are passed along. The
  // application is a process of its own and gets the same file through its environment.
  setDefaultCACertificates([...getCACertificates("default"), readFileSync(service.caFile, "utf8")]);
  try {
    await using app = await startApp({ env: { NODE_EXTRA_CA_CERTS: service.caFile } });
    const page = app.mainPage;
    await page.getByLabel("Ссылка группы или имя").fill(`${service.origin}/g/sales`);
    await page.getByLabel("Email").fill("anna@example.org");
    await page.getByLabel("Пароль", { exact: true }).fill(SAMPLE_PASSWORD);
    await page.getByRole("button", { name: "Войти" }).click();
    await page.getByRole("heading", { name: "Ваши группы" }).waitFor();
    const offer = page.getByRole("button", { name: "Не сейчас" });
    // The offer may not appear; after five seconds without it the run goes on.
    await offer.click({ timeout: 5000 }).catch(() => {});

    // One tab is open already, so 49 middle clicks make 50.
    for (let count = 1; count < TABS; count += 1) {
      await page.getByRole("button", { name: "Теги", exact: true }).click({ button: "middle" });
    }
    const switches = await page.evaluate(async () => {
      // A frame callback runs before its frame is painted. The timer set in it fires afterwards,
      // so the measured time includes the drawing.
      const drawn = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      const times: number[] = [];
      for (const tab of document.querySelectorAll<HTMLElement>(".tab-main")) {
        const start = performance.now();
        tab.click();
        await drawn();
        times.push(performance.now() - start);
      }
      return times;
    });
    if (switches.length !== TABS) throw new Error(`${switches.length} tabs were found`);
    report(`Switch among ${TABS} tabs until drawn, median`, median(switches), "ms", 50);

    await page.getByRole("button", { name: "На главную" }).click();
    await page.getByRole("button", { name: "Подключить группу" }).click();
    // Left running without `await`, so that it records frames while the keys arrive. At 60 frames
    // a second, 90 stamps span about 1.5 seconds, and 30 characters at 40 ms take about 1.2.
    const longestFrame = page.evaluate(async () => {
      const times: number[] = [];
      while (times.length < 90) times.push(await new Promise<number>(requestAnimationFrame));
      return Math.max(...times.slice(1).map((time, index) => time - (times[index] ?? time)));
    });
    await page
      .getByLabel("Ссылка группы или имя")
      .pressSequentially("https://korvan.example/g/sales", { delay: 40 });
    report("Typing in a form, longest frame", await longestFrame, "ms", 32);
  } finally {
    await service.stop();
  }
}
