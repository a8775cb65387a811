/*
 * Takes the voice commands through downloading, choosing, mending and removing packages, with the
 * sample service as the host of the files. A download goes on after its command has answered, so
 * the tests poll the downloader before they rely on a package. The last test is about the choice,
 * kept for each dialog, to have answers read aloud.
 */
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { startCommands } from "../../testing/startCommands.ts";

test("an installed package offers its voices", async () => {
  const { dispatch, service, voiceDownloader, preferences } = await startCommands();
  await preferences.setUpdateHostOverride(service.origin);
  const download = async (engineId: "kokoro" | "irina") => {
    await dispatch("voice.download", { engineId });
    await expect.poll(() => voiceDownloader.isDownloading(engineId)).toBe(false);
  };
  // Gives the voice that would speak or the reason why none can, so that both outcomes compare as
  // strings.
  const speaker = async (voiceId?: string) => {
    const engine = await dispatch("voice.resolveEngine", { voiceId, text: "Раз" });
    return engine.ok ? engine.voiceId : engine.reason;
  };

  expect(await speaker()).toBe("no_bundle");
  await download("kokoro");
  expect(await dispatch("voice.status")).toMatchObject({
    bundles: {
      kokoro: {
        installed: true,
        downloading: null,
        voices: [{ id: "sveta", sid: 0 }, { sid: 1 }, { sid: 2 }],
      },
      irina: { installed: false, sizeBytes: 0, voices: [{ label: "Ирина" }] },
    },
    prefs: { voice: "sveta", slowHintShown: false },
    active: { engineId: "kokoro", voiceId: "sveta" },
  });
  const { base64 } = await dispatch("voice.readPreview", { engineId: "kokoro", voiceId: "maria" });
  // A WAV file opens with these four letters.
  expect(Buffer.from(base64, "base64").toString("latin1", 0, 4)).toBe("RIFF");

  await expect(dispatch("voice.setVoice", { voiceId: "anna" })).rejects.toThrow("Неизвестный голос");
  await dispatch("voice.setVoice", { voiceId: " marina " });
  // With "marina" chosen, "maria" is granted when asked for, while the unknown "anna" falls back
  // to the choice. The spaces around the chosen name were cut off.
  expect([await speaker(), await speaker("maria"), await speaker("anna")]).toEqual([
    "marina",
    "maria",
    "marina",
  ]);
  // Whoever chose the light voice doesn't get a heavy one in its place; the other way round one does.
  await dispatch("voice.setVoice", { voiceId: "irina" });
  // The heavy package is still installed here, and yet nobody speaks, because the chosen light
  // voice has no package.
  expect(await speaker()).toBe("no_bundle");
  await dispatch("voice.deleteBundle", { engineId: "kokoro" });
  await download("irina");
  await dispatch("voice.setVoice", { voiceId: "irina" });
  // Now the light package alone is installed, so a request for a heavy voice ends with "irina".
  expect(await speaker("marina")).toBe("irina");
});

test("a question for the voices mends an installed package", async () => {
  const { dispatch, service, voiceBundles, voiceDownloader, preferences } = await startCommands();
  await preferences.setUpdateHostOverride(service.origin);
  await dispatch("voice.download", { engineId: "kokoro" });
  // The package is ready a moment before its download has ended, and a question before that mends nothing.
  await expect.poll(() => voiceDownloader.isDownloading("kokoro")).toBe(false);
  const folder = voiceBundles.bundleDir("kokoro");
  // Reads the file anew at each call, which the polling below depends on.
  const tokens = () => readFileSync(join(folder, "sherpa/tokens.txt"), "utf8");
  expect(tokens()).toMatch(/ɵ \d+\n/);

  // A vocabulary without "o" has nothing to lend to "ɵ".
  writeFileSync(join(folder, "kokoro-config.json"), JSON.stringify({ vocab: { l: 2, ʐ: 7, ʒ: 1 } }));
  await dispatch("voice.status");
  // The vocabulary comes in the order of its numbers. After it stand the borrowed signs: "ɭ" takes
  // 2 from "l" and "ʑ" takes 1 from "ʒ".
  await expect.poll(tokens).toBe("ʒ 1\nl 2\nʐ 7\nɭ 2\nʑ 1\n");

  const dictionary = join(folder, "stress-dict/accents.bin");
  rmSync(dictionary);
  // Marks the place in the log, so that just the requests caused by the two questions are counted.
  const before = service.log.length;
  await Promise.all([dispatch("voice.status"), dispatch("voice.status")]);
  await expect.poll(() => voiceDownloader.isDownloading("kokoro")).toBe(true);
  // A lost dictionary doesn't make the package unusable: it counts as ready while the file is
  // being fetched.
  expect(voiceBundles.bundleReady("kokoro")).toBe(true);
  await expect.poll(() => voiceDownloader.isDownloading("kokoro")).toBe(false);
  const fetched = service.log.slice(before).map(({ path }) => path.split("/").at(-1));
  // Two questions at once lead to one download, and it brings the overwritten settings and the
  // deleted dictionary but none of the intact files.
  expect(fetched).toEqual(["manifest.json", "kokoro-config.json", "accents.bin"]);
});

test("answers are read by themselves in one dialog, not in that of another group with its number", async () => {
  const { dispatch, service, withWindowGroup } = await startCommands();
  const groups = [...service.groups.keys()];
  // Asks each group about its own dialog 1, in the order of `groups`.
  const choices = () =>
    Promise.all(
      groups.map((group) =>
        withWindowGroup(
          group,
          async () => (await dispatch("voice.getAutoPlayDialog", { dialogId: 1 })).enabled,
        ),
      ),
    );
  await withWindowGroup("sales", () => dispatch("voice.setAutoPlayDialog", { dialogId: 1, enabled: true }));
  // The expected list is true at the place of "sales" and false elsewhere.
  expect(await choices()).toEqual(groups.map((group) => group === "sales"));
  await withWindowGroup("sales", () => dispatch("voice.setAutoPlayDialog", { dialogId: 1, enabled: false }));
  expect(await choices()).not.toContain(true);
});
