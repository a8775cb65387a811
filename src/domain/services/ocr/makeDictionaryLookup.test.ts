/*
 * Checks the lookup against the shipped word list, then against shortened copies of it that must
 * give null instead of a lookup.
 */
import { copyFileSync, truncateSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "../../../../testing/temporaryFolder.ts";
import { resourcesBase } from "../../../platform/resourcesBase.ts";
import { fnvPairParts } from "../../utils/wordFingerprints.ts";
import { makeDictionaryLookup } from "./makeDictionaryLookup.ts";

const modelsFolder = join(resourcesBase(), "models", "ppocr");

test("the shipped list knows the forms of Russian words", async () => {
  const lookup = await makeDictionaryLookup(modelsFolder);
  // The first five are known; the misspelt word and the empty one must be missing from the answer.
  const words = ["договоре", "поставщиками", "еще", "абажур", "ящерицами", "договорщкж", ""];

  expect(await lookup?.(words)).toEqual(new Set(words.slice(0, 5)));
  // Lists made elsewhere must fit too, so the hashes are fixed.
  expect(fnvPairParts("abc")).toEqual({ hi: 0x1a47e90b, lo: 0x016d9863 });
});

// 8001 bytes leave a remainder of 1 after records of 8, so the length alone rules the list out.
// 8000 bytes make 1000 whole records, so only the probe words can tell that something is missing.
test.each([
  { list: "cut within a record", sizeBytes: 8001 },
  { list: "cut to a part of the words", sizeBytes: 8000 },
])("a list $list is refused", async ({ sizeBytes }) => {
  const folder = temporaryFolder();
  // Truncating works in place, so it is done on a copy and the shipped list stays whole.
  copyFileSync(join(modelsFolder, "ru_words_fp.bin"), join(folder, "ru_words_fp.bin"));
  truncateSync(join(folder, "ru_words_fp.bin"), sizeBytes);

  expect(await makeDictionaryLookup(folder)).toBeNull();
});
