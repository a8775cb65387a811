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
  expect(espeakInit(paths).toPhonemes("мир, труд")).toMatch(/m.*r.*t.*r.*t/);
});
