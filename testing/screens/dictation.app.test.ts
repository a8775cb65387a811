/*
 * Checks dictation into the assistant's question field on pages with a fake desktop, without a
 * service or real speech. The test plays the recogniser: it waits for the page's calls, such as
 * `voice.sttStart`, and emits the events that would follow. So it decides when words arrive,
 * between keystrokes or after the question is sent.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startPages } from "../startPages.ts";

let pages: Awaited<ReturnType<typeof startPages>>;
beforeAll(async () => {
  pages = await startPages();
});
afterAll(() => pages.close());

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });
const microphone = (page: Page) => button(page, "Голосовой ввод");
/**
 * Counts the calls the page has made to the fake desktop under one name, so a test can wait until
 * the page has asked before it answers.
 */
const calls = (page: Page, name: string) =>
  page.evaluate((wanted) => window.fakeDesktop.calls.filter((call) => call.name === wanted).length, name);
const hear = (page: Page, event: object) =>
  page.evaluate((said) => window.fakeDesktop.emit("onVoiceEvent", said), event);

/** The start page of the assistant, or a dialog. The microphone hears nothing: the test says what is understood. */
async function openAssistant({ dialog }: { dialog?: string } = {}) {
  const row = { id: 3, server_id: 9, title: "Отпуск", access_level: "group_members" };
  const sales = { short_name: "sales", display_name: "Отдел продаж", is_active: true };
  const page = await pages.open("/", {
    answers: {
      authStatus: { data: { groups: [sales], hasCookie: true, cachedUser: { id: 1, name: "Анна Иванова" } } },
      "backups.checkRecovery": { data: {} },
      "shortcuts.status": { data: {} },
      "chat.getDialogs": { data: [row] },
      "chat.getMessages": { data: { dialog: row, messages: [], resumable: false } },
      "chat.getNewestMessages": { data: { dialog: row, messages: [], earlierCount: 0 } },
      "chat.send": { pending: true },
    },
  });
  // Replaces the microphone with a silent stream before it is first pressed, so no device or
  // permission is needed.
  await page.evaluate(() => {
    navigator.mediaDevices.getUserMedia = async () =>
      new AudioContext().createMediaStreamDestination().stream;
  });
  await button(page, "AI-помощник").click();
  if (dialog) await button(page, new RegExp(`^${dialog}`)).click();
  return page;
}

async function beginDictation(page: Page) {
  await microphone(page).click();
  await expect.poll(() => calls(page, "voice.sttStart")).toBe(1);
  // Sent only after the page has asked to start, as the answer to that call.
  await hear(page, { kind: "stt-ready", payload: {} });
  // Nobody has spoken for long here, and the next press would be the second half of a double click.
  await page.keyboard.press("Shift");
}

/**
 * A partial result carries everything understood so far and not just the new words: "сколько дней"
 * is followed by "сколько дней отпуска".
 */
const understand = (page: Page, text: string) =>
  hear(page, { kind: "stt-partial", payload: { text, isEndpoint: false } });

test("Enter sends what was dictated, and the next question begins without its last words", async () => {
  const page = await openAssistant({ dialog: "Отпуск" });
  const field = page.getByRole("textbox", { name: "Вопрос…" });
  await beginDictation(page);
  await understand(page, "сколько дней");
  await microphone(page).click();
  await expect.poll(() => calls(page, "voice.sttFinish")).toBe(1);
  // Enter comes after the dictation was ended but before its final text. That text arrives late,
  // and must not fill the field that the sent question has left empty.
  await page.keyboard.press("Enter");
  await expect.poll(() => calls(page, "chat.send")).toBe(1);
  await hear(page, { kind: "stt-final", payload: { text: "сколько дней отпуска осталось" } });
  expect(await field.inputValue()).toBe("");
});

test("while one dictates, a correction stays where it is made, and so does the button that ends it", async () => {
  const page = await openAssistant();
  const field = page.getByPlaceholder("Спросите о документах");
  const place = async () => (await microphone(page).boundingBox())?.y;
  await beginDictation(page);
  const before = await place();
  await understand(page, "сколько дней");
  await field.press("Home");
  await page.keyboard.type("Анна, ");
  await understand(page, "сколько дней отпуска");
  await page.keyboard.type("скажи, ");
  // Selects the space after "скажи,", and the same key below adds the comma. If the text arriving
  // in between moved the selection, ": " would replace something else than ", ".
  await field.press("Shift+ArrowLeft");
  await understand(page, "сколько дней отпуска осталось");
  await field.press("Shift+ArrowLeft");
  await page.keyboard.type(": ");
  expect(await field.inputValue()).toBe("Анна, скажи: сколько дней отпуска осталось");

  await field.press("End");
  // A hundred more words overflow the field. With the cursor at the end, it must scroll along
  // until less than a pixel is hidden below.
  await understand(page, `сколько дней отпуска${" осталось".repeat(100)}`);
  const hidden = ({ scrollHeight, scrollTop, clientHeight }: Element) =>
    scrollHeight - scrollTop - clientHeight;
  expect(await field.evaluate(hidden)).toBeLessThan(1);
  await page.keyboard.type("?");
  expect(await field.inputValue()).toMatch(/осталось\?$/);
  // The button is as high on the screen as before the field filled up, so whoever dictates finds
  // it without looking.
  expect(await place()).toBe(before);

  // The cursor is put at the very beginning on purpose: ending the dictation has to take it to the
  // end, where " Срочно" is typed.
  await field.press("Control+Home");
  await microphone(page).click();
  await page.keyboard.type(" Срочно");
  expect(await field.inputValue()).toMatch(/осталось\? Срочно$/);
});
