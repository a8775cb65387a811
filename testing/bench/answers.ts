/*
 * Measures in a real page how long a dialog of 2,000 messages takes to open, and how smoothly a
 * long answer is drawn while it streams in. Messages and answer are put straight into the service,
 * and the page is worked like a user would. Frames and delays are measured side by side inside the
 * page, with the resting page taken first for comparison.
 */
import { median, quantile } from "../durations.ts";
import { addDialog } from "../service/dialogs.ts";
import type { Job } from "../service/Job.ts";
import { startSignedIn } from "../startSignedIn.ts";
import type { Report } from "./run.ts";

const TOKENS = 10_000;
const TOKENS_AT_ONCE = 5;
/** The answer takes half a minute. */
const INTERVAL_MS = 15;
const LONG_DIALOG = "Год переписки";

/** What people see of the assistant: long dialogs, and long answers as they are written. */
export async function bench(report: Report) {
  const running = await startSignedIn();
  try {
    const { page, group } = running;
    const anna = group.users.find(({ email }) => email === "anna@example.org");
    const dialog = addDialog(group, { user_id: anna?.id ?? 0, title: LONG_DIALOG });
    // Short questions and long answers take turns, a minute apart.
    dialog.messages = Array.from({ length: 2000 }, (_, index) => ({
      id: 100_000 + index,
      uuid: `message-${index}`,
      role: index % 2 ? "assistant" : "user",
      content: "Договор поставки действует до конца марта. ".repeat(index % 2 ? 20 : 1),
      created: new Date(Date.UTC(2026, 0, 1) + index * 60_000).toISOString(),
      sources: null,
      trace_id: null,
    }));
    await page.getByRole("button", { name: "AI-помощник", exact: true }).first().click();
    // The dialog was added behind the back of the page, so the list has to be fetched again.
    await page.getByRole("button", { name: "Обновить список" }).click();
    const row = page.getByRole("button", { name: new RegExp(`^${LONG_DIALOG}`) });
    await row.waitFor();

    const openings: number[] = [];
    for (let round = 0; round < 5; round += 1) {
      // Playwright sends the source of the function to the page, so the measuring functions can
      // use their arguments and browser globals but nothing from this module.
      openings.push(await row.evaluate(openDialog));
      // By then the whole dialog has come, too.
      await page.waitForTimeout(2000);
      // Clears the messages away; openDialog would otherwise find an old one and stop at once.
      await page.getByRole("button", { name: "Новый диалог", exact: true }).click();
    }
    report("Open a dialog of 2,000 messages until drawn, median", median(openings), "ms", 200);

    await row.click();
    const restingFrames = await page.evaluate(measureFrames, 5000);
    group.scripts.push(writeLongAnswer);
    await page.getByRole("textbox", { name: "Вопрос…" }).fill("Расскажи обо всём");
    await page.keyboard.press("Enter");
    await page.getByRole("button", { name: "Стоп" }).waitFor();
    // Left running while the frames are measured, and awaited only for the last report.
    const delays = page.evaluate(measureDelays);
    // 10,000 / 5 = 2,000 rounds of 15 ms make 30,000 ms.
    const frames = await page.evaluate(measureFrames, (TOKENS / TOKENS_AT_ONCE) * INTERVAL_MS);
    report("Longest frame while 10,000 words arrive", Math.max(...frames), "ms", 32);
    report("99 of 100 frames are shorter than", quantile(frames, 0.99), "ms", 32);
    report("Longest frame while nothing happens", Math.max(...restingFrames), "ms");
    report("From a word on the wire to the screen, median", median(await delays), "ms", 50);
  } finally {
    await running.stop();
  }
}

async function writeLongAnswer(job: Job) {
  for (let sent = 0; sent < TOKENS; sent += TOKENS_AT_ONCE) {
    // A stamp every 100 words makes 100 in all. measureDelays ends after 90 changes, so a few may
    // be missed.
    if (sent % 100 === 0) job.send({ type: "content", text: `\n\n- **Пункт** @${Date.now()}@` });
    for (let word = 0; word < TOKENS_AT_ONCE; word += 1) job.send({ type: "content", text: " поставка" });
    await job.wait(INTERVAL_MS);
  }
  job.send({ type: "done" });
}

// These run in the page.

async function openDialog(row: Element) {
  const begin = performance.now();
  (row as HTMLElement).click();
  while (!document.querySelector(".message")) await new Promise(requestAnimationFrame);
  // A frame callback runs before painting and the timeout inside it after, so the time includes
  // the drawing.
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  return performance.now() - begin;
}

async function measureFrames(lastsMs: number) {
  const times: number[] = [];
  const end = performance.now() + lastsMs;
  while (performance.now() < end) times.push(await new Promise<number>(requestAnimationFrame));
  // After the slice, index points at the frame before: 0, 16, 50 gives 16 and 34.
  return times.slice(1).map((time, index) => time - (times[index] ?? time));
}

/** The words bear the time at which they were sent. */
async function measureDelays() {
  const delays: number[] = [];
  let last = "";
  while (delays.length < 90) {
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    const lines = document.querySelectorAll(".message:last-child .md-li");
    const sentAt = /@(\d+)@/.exec(lines[lines.length - 1]?.textContent ?? "")?.[1] ?? "";
    // Date.now on both ends, because performance.now counts from a different start in each
    // process. A stamp is counted once, on the first look that finds it.
    if (sentAt !== last) delays.push(Date.now() - Number(sentAt));
    last = sentAt;
  }
  return delays;
}
