// Makes the fingerprints of all Russian word forms with which recognised text is checked.
// The word list is that of Debian's package hunspell-ru:
//   node scripts/makeWordFingerprints.ts /usr/share/hunspell/ru_RU resources/models/ppocr/ru_words_fp.bin
import { readFileSync, writeFileSync } from "node:fs";
import { fnvPairParts } from "../src/domain/utils/wordFingerprints.ts";

/** Words that end in `condition` lose `strip` and get `ending`. */
type Suffix = { strip: string; ending: string; condition: RegExp };

const [dictionary, target] = process.argv.slice(2);
if (!dictionary || !target) throw new Error("Usage: makeWordFingerprints.ts DICTIONARY TARGET");

const suffixes = readSuffixes(readFileSync(`${dictionary}.aff`, "utf8"));
const forms = new Set<string>();
for (const entry of readFileSync(`${dictionary}.dic`, "utf8").split(/\r?\n/).slice(1)) {
  const [word = "", flags = ""] = entry.split("/");
  addForm(word);
  for (const flag of flags) {
    for (const { strip, ending, condition } of suffixes.get(flag) ?? []) {
      if (word.endsWith(strip) && condition.test(word))
        addForm(word.slice(0, word.length - strip.length) + ending);
    }
  }
}

const fingerprints = Array.from(forms, fnvPairParts).sort((a, b) => a.hi - b.hi || a.lo - b.lo);
const bytes = Buffer.alloc(fingerprints.length * 8);
for (const [index, { hi, lo }] of fingerprints.entries()) {
  bytes.writeUInt32LE(lo, index * 8);
  bytes.writeUInt32LE(hi, index * 8 + 4);
}
writeFileSync(target, bytes);
console.log(`${fingerprints.length} word forms`);

function addForm(word: string) {
  const form = word.toLowerCase().replaceAll("ё", "е");
  if (/^[а-я]+$/.test(form)) forms.add(form);
}

function readSuffixes(rules: string) {
  const byFlag = new Map<string, Suffix[]>();
  for (const line of rules.split(/\r?\n/)) {
    const [kind, flag = "", strip = "", ending = "", condition] = line.trim().split(/\s+/);
    // The first line of each group has no condition; it only counts the rules.
    if (kind !== "SFX" || !condition) continue;
    const suffix = {
      strip: strip === "0" ? "" : strip,
      ending: ending === "0" ? "" : ending,
      condition: new RegExp(`${condition}$`),
    };
    byFlag.set(flag, [...(byFlag.get(flag) ?? []), suffix]);
  }
  return byFlag;
}
