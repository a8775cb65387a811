/*
 * Checks what needs no installed voice: speech commands refuse without a package and leave the
 * voice process unstarted, and the log is emptied once it has outgrown its cap.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { createVoiceLog } from "./createVoiceLog.ts";
import { createSpeechCommands } from "./speechCommands.ts";
import { VoiceBridge } from "./VoiceBridge.ts";

test("without an installed voice nothing is started", async () => {
  const commands = createSpeechCommands({
    voiceBridge: new VoiceBridge({ emit: () => {}, log: () => {} }),
    resolveEngine: async () => ({ ok: false, reason: "no_bundle" }),
    resourcesFolder: "",
  });
  const refusal = { name: "NoBundle", message: "Голосовой пакет не установлен" };
  await expect(commands["voice.ttsSpeak"]({ text: "Раз" })).rejects.toMatchObject(refusal);
  await expect(commands["voice.ttsPreload"]({})).rejects.toMatchObject(refusal);
  // Asked after both refusals, so it shows that neither of them started the process.
  expect(await commands["voice.ttsStatus"]({})).toMatchObject({ ttsState: "idle", workerRunning: false });
});

test("a long log begins anew with its next line", () => {
  const folder = temporaryFolder();
  const file = join(folder, "voice-worker.log");
  const log = createVoiceLog(folder);
  // Exactly the cap, which is not yet too long: the first line is still appended, and only the
  // second finds the file above the cap and empties it.
  writeFileSync(file, "x".repeat(256 * 1024));
  log("раз");
  expect(readFileSync(file, "utf8")).toMatch(/^x+\S+Z раз\n$/);
  log("два");
  log("три");
  expect(readFileSync(file, "utf8")).toMatch(/^\S+Z два\n\S+Z три\n$/);
});
