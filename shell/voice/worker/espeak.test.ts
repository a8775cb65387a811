import { spawnSync } from "node:child_process";
import { closeSync, openSync, writeSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { extractZipToDir } from "../../../src/domain/services/zip/unzip.ts";
import { temporaryFolder } from "../../../testing/temporaryFolder.ts";
import { espeakInit } from "./espeak.ts";

// Both would end the process if the library met them unprepared.
test("missing data are refused, and those of another version replaced by the system's own", () => {
  const folder = temporaryFolder();
  const paths = { libPath: "libespeak-ng.so.1", dataPath: join(folder, "espeak-data") };
  expect(() => espeakInit(paths)).toThrow("espeak: нет данных");

  const voices = join(import.meta.dirname, "../../../testing/service/voices");
  extractZipToDir(join(voices, "irina-v1.0/espeak-data.zip"), folder);
  const phonemes = openSync(join(paths.dataPath, "phondata"), "r+");
  writeSync(phonemes, Uint8Array.of(1, 2, 3));
  closeSync(phonemes);
  // In a process of its own: the library complains on the error output, past all that could catch it.
  const program = `
    import { espeakInit } from ${JSON.stringify(new URL("espeak.ts", import.meta.url).href)};
    const { toPhonemes } = espeakInit(${JSON.stringify(paths)});
    console.log("said:", toPhonemes("мир, труд"));`;
  const { stdout, stderr } = spawnSync(process.execPath, ["--input-type=module", "-e", program], {
    encoding: "utf8",
  });
  expect(stderr).toContain("Wrong version");
  expect(stdout).toMatch(/said: .*m.*r.*t.*r.*t/);
});
