/*
 * Tries the voices, the reading aloud and the dictation in the whole application, with real
 * engines and a recording in place of the microphone. Unlike tests that share one start, each of
 * these begins with its own service, home folder and application, so downloaded voices and killed
 * processes don't reach the others. The first two work in the application's own window, while the
 * last two open the kit page in it and get a way to kill the voice process. Cleaning up is
 * registered as soon as something has started, so it also happens when a later step fails.
 */
import { execFileSync } from "node:child_process";
import { readFileSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, inject, onTestFinished, test } from "vitest";
import { prepareProfile } from "../../scripts/demo.ts";
import { startApp } from "../driver/startApp.ts";
import { officeGroup } from "../service/officeGroup.ts";
import { startService } from "../service/startService.ts";
import { temporaryFolder } from "../temporaryFolder.ts";

/** Real engines, and a microphone in real time, are slow where other tests run beside them. */
const timeout = 120_000;

/** Somebody who speaks a second after the microphone was opened. */
function recordSpeaker(folder: string) {
  const wav = readFileSync(join(import.meta.dirname, "../fixtures/speech/conference.wav"));
  // Zero bytes are silence in these samples, and by the length of this recording's format 32,000
  // of them last the second named above.
  const pause = Buffer.alloc(32_000);
  // The header holds two lengths, and both must grow with the pause or a reader would stop before
  // the end. At byte 4 stands the file less 8, at byte 40 the sound less the 44 bytes of the
  // header. For a file of 100,044 bytes they become 132,036 and 132,000.
  wav.writeUInt32LE(wav.length - 8 + pause.length, 4);
  wav.writeUInt32LE(wav.length - 44 + pause.length, 40);
  const path = join(folder, "speaker.wav");
  // The pause goes between the header and the sound. This relies on the sound starting right at
  // byte 44, with no other block before it.
  writeFileSync(path, Buffer.concat([wav.subarray(0, 44), pause, wav.subarray(44)]));
  return path;
}

/** The demo with a recording in place of the microphone. */
async function startDemo(env: NodeJS.ProcessEnv = {}) {
  const service = await startService();
  onTestFinished(() => service.stop());
  service.groups.set("verbokray", officeGroup());
  const homeFolder = temporaryFolder();
  // The profile names the service's address, so both it and the group have to be ready before the
  // application starts.
  prepareProfile(join(homeFolder, ".config"), service.origin);
  // The browser grants the microphone without asking and takes its sound from the file. With
  // %noloop the recording plays once instead of starting over.
  const switches = [
    "--remote-debugging-port=0",
    "--use-fake-ui-for-media-stream",
    "--use-fake-device-for-media-stream",
    `--use-file-for-fake-audio-capture=${recordSpeaker(homeFolder)}%noloop`,
  ];
  // The certificate file lets Node accept the service's own certificate. What the caller passes in
  // env comes last and wins over the settings here.
  const app = await startApp({
    homeFolder,
    env: { NODE_EXTRA_CA_CERTS: service.caFile, KORVAN_BROWSER_SWITCHES: switches.join(" "), ...env },
  });
  onTestFinished(() => app.stop());
  return { service, app, page: app.mainPage };
}

test("a cut download of a voice goes on with the next press, and its sample can be heard", {
  timeout,
}, async () => {
  const { service, page } = await startDemo();
  await page.getByRole("button", { name: "Не сейчас" }).click();
  await page.getByRole("button", { name: "Настройки" }).click();
  const section = page.getByRole("region", { name: "Голосовая озвучка" });
  const spoken = page.getByRole("region", { name: "Уведомления" });
  await spoken.getByRole("checkbox", { name: "Озвучивать уведомления голосом" }).check();
  await spoken.getByText("Голоса не установлены").waitFor();
  const download = section.getByRole("button", { name: "Скачать" }).first();
  // The connection breaks once in the middle of the file, so the first press fails with part of it
  // already received.
  service.switches.push({ match: "kokoro-ru.onnx", fault: "drop-in-body", times: 1 });
  await download.click();
  await section.getByText("Ошибка скачивания: Нет соединения с сервером").waitFor();
  await download.click();
  await section.getByRole("radio", { name: "Мария" }).check();
  await section.getByText("Голос выбран").waitFor();
  // Notifications are spoken by the same voice.
  await expect.poll(() => spoken.getByRole("radio", { name: "Мария" }).isChecked()).toBe(true);
  // Exactly two requests are expected: one for the whole file, and one asking for the rest from
  // some byte on. A download begun anew would have no range the second time either.
  const ranges = service.log.filter(({ path }) => path.endsWith("kokoro-ru.onnx"));
  expect(ranges.map(({ headers }) => headers.range)).toEqual([
    undefined,
    expect.stringMatching(/^bytes=\d+-$/),
  ]);

  // The sample belongs to Марина while Мария is chosen, and listening must not change the choice.
  const sample = section.getByRole("button", { name: "Прослушать Марина" });
  await sample.click();
  await expect.poll(() => sample.getAttribute("aria-busy")).toBe("true");
  // The attribute is removed when the sample has ended, which reads as null and not as "false".
  await expect.poll(() => sample.getAttribute("aria-busy")).toBe(null);
  expect(await section.getByRole("radio", { name: "Мария" }).isChecked()).toBe(true);
});

test("an answer in chapters that is read by itself is stopped at its message, not at one with the same words", {
  timeout,
}, async () => {
  const { page } = await startDemo();
  const voices = () => page.evaluate(() => window.desktop.domain("voice.status"));
  // The voice is fetched through the bridge to the desktop side, since the settings are not what
  // is tested here.
  await page.evaluate(() => window.desktop.domain("voice.download", { engineId: "irina" }));
  await expect.poll(voices, { timeout }).toMatchObject({ active: { engineId: "irina" } });
  await page.getByRole("button", { name: "Не сейчас" }).click();
  await page.getByRole("button", { name: "AI-помощник", exact: true }).click();
  const read = page.getByRole("button", { name: "Озвучить" });
  const stop = page.getByRole("button", { name: "Остановить озвучку" });

  await page.getByPlaceholder("Спросите о документах").fill("Расскажи подробно, как прошёл IV квартал");
  await page.keyboard.press("Enter");
  // Switched on after the question was sent, and the answer must still be read without a press on
  // «Озвучить».
  await page.getByRole("button", { name: "Авто-озвучка ответов" }).click();
  await stop.click({ timeout });
  await read.waitFor();

  // The same question brings the same words again, so a message can't be told from the earlier one
  // by its text.
  await page.getByPlaceholder("Вопрос…").fill("Расскажи подробно, как прошёл IV квартал");
  await page.keyboard.press("Enter");
  await page.getByRole("article").last().filter({ has: stop }).waitFor({ timeout });
  // The last message offers to stop and the earlier one to read. If the words decided, both would
  // offer to stop.
  expect([await read.count(), await stop.count()]).toEqual([1, 1]);
});

/** The kit has what the chat will have, here with the application behind it. */
async function openKit() {
  // The test keeps the path of the voices, so that it can damage a package later.
  const voicesFolder = temporaryFolder();
  const { app, page } = await startDemo({
    KORVAN_DEV_SERVER: inject("pagesAddress"),
    KORVAN_TTS_DIR: voicesFolder,
  });
  await page.goto(new URL("/kit.html", inject("pagesAddress")).href);
  const kit = page.getByRole("region", { name: "Вопрос" });
  return {
    page,
    kit,
    field: kit.getByRole("textbox", { name: "Вопрос…" }),
    voicesFolder,
    killVoiceProcess() {
      // The search covers only the process group led by this application, so voice processes of
      // tests running beside it are left alone. -f looks at the whole command line, where the name
      // of the worker stands.
      const found = ["-g", String(app.process.pid), "-f", "sherpaWorker"];
      // One process has to be found. With none pgrep itself fails, and with two the lines don't
      // make a number and the call throws. SIGKILL leaves the process no chance to tidy up or say
      // goodbye.
      process.kill(Number(execFileSync("pgrep", found, { encoding: "utf8" })), "SIGKILL");
    },
  };
}

test("what was dictated outlives the voice process, and the next press works", { timeout }, async () => {
  const { kit, field, killVoiceProcess } = await openKit();
  const microphone = kit.getByRole("button", { name: "Голосовой ввод" });
  // While it listens the button has another title, so the return of this one means that dictation
  // has ended.
  const isIdle = () => expect.poll(() => microphone.getAttribute("title")).toBe("Голосовой ввод");
  /** What exactly is understood depends on how busy the computer is. */
  const waitForWordsAfter = async (start: string) => {
    // Counts characters instead of comparing words. After «Пожалуйста,», which has 11, at least 24
    // must be there.
    await expect
      .poll(async () => (await field.inputValue()).length, { timeout })
      .toBeGreaterThan(start.length + 12);
    return field.inputValue();
  };
  await field.fill("Пожалуйста,");
  await microphone.click();
  const first = await waitForWordsAfter("Пожалуйста,");
  killVoiceProcess();
  await isIdle();
  // Words already written stay in the field when the process that heard them is gone.
  expect((await field.inputValue()).length).toBeGreaterThanOrEqual(first.length);

  await microphone.click();
  // Starts from whatever the field holds now, so only words heard after the second press count.
  await waitForWordsAfter(await field.inputValue());
  await microphone.click();
  await isIdle();
});

test("a text is read after its voice was fetched, and again after the voice process was killed", {
  timeout,
}, async () => {
  const { page, kit, field, voicesFolder, killVoiceProcess } = await openKit();
  const read = kit.getByRole("button", { name: "Озвучить" });
  const stop = kit.getByRole("button", { name: "Остановить озвучку" });
  // 28 characters a thousand times over keep the engine reading long enough to be stopped or
  // killed in the middle.
  await field.fill("Откройте список документов! ".repeat(1000));
  await read.click();
  const voices = page.getByRole("dialog", { name: "Голосовая озвучка" });
  const downloads = voices.getByRole("button", { name: "Скачать" });
  // Removes the installed package and fetches it again. It needs the dialog open with one voice
  // installed, and leaves it closed with that voice ready.
  async function fetchAnew() {
    // «Скачать» may just have been pressed there, and a second click would count as a slip.
    await voices.getByRole("button", { name: "Удалить" }).press("Enter");
    await voices.getByRole("button", { name: "Удалить пакет" }).click();
    // Both voices on offer again means that the removal is done, and only then is the last one the
    // right one to fetch.
    await expect.poll(() => downloads.count()).toBe(2);
    await downloads.last().click();
    await voices.getByRole("button", { name: "Удалить" }).waitFor();
    await voices.getByRole("button", { name: "Закрыть" }).last().click();
  }
  await downloads.last().click();
  await fetchAnew();

  await read.click();
  await stop.waitFor();
  killVoiceProcess();
  // The reading ends with a message, and the next press has to start a new process by itself.
  await kit.getByText("Озвучка не удалась: Голосовой движок остановлен").waitFor();
  await read.click();
  await stop.click();
  await read.waitFor();

  // The engine ends over a damaged package, every time.
  truncateSync(join(voicesFolder, "irina-v1.0/ru_RU-irina-medium.onnx"), 1000);
  // The living process may already hold the voice in memory. A new one has to read the shortened
  // file.
  killVoiceProcess();
  await read.click();
  await voices.getByText("удалите голосовой пакет и скачайте его снова").waitFor();
  // Fetching replaces the damaged file, after which reading works again without restarting the
  // application.
  await fetchAnew();
  await read.click();
  await stop.click();
  await read.waitFor();
});
