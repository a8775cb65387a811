/** Sounds that the voices did not learn, and what comes closest. */
const IPA_REPLACEMENTS = [
  ['u"', "u"],
  ["ɭ", "l"],
  ["ɵ", "o"],
  ["ʑ", "ʒ"],
  ["ʐ", "ʒ"],
  ["ʧʲ", "ʧ"],
] as const;

const VOWELS = "aɑoeiuyʌəɪɐɛɨ";
const REDUCIBLE = "aɑoʌə";
const PALATAL = ["ʲ", "j"];
const PRIMARY = "ˈ";
const SECONDARY = "ˌ";

/**
 * Has to run before reduceAndLengthen, whose lists of vowels lack "ɵ".
 */
export function ipaNormalize(phonemes: string) {
  return IPA_REPLACEMENTS.reduce((text, [sound, known]) => text.replaceAll(sound, known), phonemes);
}

/** Weakens the vowels without stress, as Russian speakers do, and makes every щ long. */
export function reduceAndLengthen(phonemes: string) {
  return phonemes
    .split(" ")
    .map(reduceToken)
    .join(" ")
    .replace(/ɕ(?!ː)/g, "ɕː");
}

/**
 * Works on one word. In "xʌrʌʂˈo" the mark stresses the "o"; the "ʌ" right before it becomes "ɐ",
 * the earlier one "ə": "xərɐʂˈo".
 */
function reduceToken(token: string) {
  const sounds = [...token];
  const vowels = sounds.flatMap((sound, index) => (VOWELS.includes(sound) ? [index] : []));
  if (vowels.length === 0) return token;

  const primary = sounds.indexOf(PRIMARY);
  // A secondary stress behind the primary one counts for nothing: its mark is dropped and its
  // vowel weakened, so "pˈɛrvˌʌja" gives "pˈɛrvəjɪ".
  const isVoid = (index: number) => sounds[index] === SECONDARY && primary >= 0 && index > primary;
  const stressed = new Set<number>();
  for (const [index, sound] of sounds.entries()) {
    // Consonants may stand between a mark and its vowel, so the next vowel is sought.
    const vowel = vowels.find((place) => place > index);
    if ([PRIMARY, SECONDARY].includes(sound) && !isVoid(index) && vowel !== undefined) stressed.add(vowel);
  }

  const reduce = (sound: string, index: number) => {
    if (isVoid(index)) return "";
    if (!REDUCIBLE.includes(sound) || stressed.has(index)) return sound;
    // Comes before the rule of position: after a soft consonant even the vowel before the stress
    // turns into "ɪ".
    if (PALATAL.includes(sounds[index - 1] ?? "")) return "ɪ";
    const next = vowels.find((place) => place > index);
    return index === 0 || (next !== undefined && stressed.has(next)) ? "ɐ" : "ə";
  };
  return sounds.map(reduce).join("");
}
