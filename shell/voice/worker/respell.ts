/** Stands behind the stressed vowel. */
const ACUTE = "\u0301";

const VOWELS = "аеёиоуыэюя";

/** Words that are not spoken as they are written. */
const RESPELL_WORD = new Map([
  ["дорого", "дорога"],
  ["недорого", "недорога"],
  ["настрого", "настрога"],
  ["конечно", "конешно"],
  ["скучно", "скушно"],
  ["скучный", "скушный"],
  ["нарочно", "нарошно"],
  ["яичница", "яишница"],
  ["девичник", "девишник"],
  ["двоечник", "двоешник"],
  ["троечник", "троешник"],
  ["прачечная", "прашечная"],
  ["горчичник", "горчишник"],
  ["пустячный", "пустяшный"],
  ["скворечник", "скворешник"],
]);

/** Parts of words in which a consonant is silent. */
const RESPELL_SUBSTR = [
  ["солнц", "сонц"],
  ["чувств", "чуств"],
  ["здравств", "здраств"],
  ["счастлив", "счаслив"],
  ["завистлив", "завислив"],
  ["участлив", "учаслив"],
  ["совестлив", "совеслив"],
] as const;

/** Their г stays a г. */
const OGO_BLACKLIST = new Set(
  "много немного намного ненамного строго нестрого настрого дорого недорого полого убого лего диего ого огого".split(
    " ",
  ),
);

/** Turns "+" before a stressed vowel into the acute behind it. */
export function plusToAcute(text: string) {
  return text.replace(new RegExp(`\\+([${VOWELS}])`, "gi"), `$1${ACUTE}`);
}

/** Writes the words of a text in small letters as they are pronounced; their stress stays on the same vowel. */
export function respell(text: string) {
  return text.replace(/(?:[а-яё]|\u0301)+/gi, respellWord);
}

function respellWord(word: string) {
  const bare = word.replaceAll(ACUTE, "");
  const respelled = RESPELL_WORD.get(bare);
  if (respelled) return stressLike(word, respelled);

  const ended = OGO_BLACKLIST.has(bare) ? word : word.replace(/([ое]\u0301?)г(о\u0301?)$/, "$1в$2");
  const bareEnded = ended.replaceAll(ACUTE, "");
  if (!RESPELL_SUBSTR.some(([written]) => bareEnded.includes(written))) return ended;
  return stressLike(
    ended,
    RESPELL_SUBSTR.reduce((text, [written, spoken]) => text.replaceAll(written, spoken), bareEnded),
  );
}

/** Stresses the vowel of `respelled` that has the same number as the stressed one of `word`. */
function stressLike(word: string, respelled: string) {
  const stress = word.indexOf(ACUTE);
  if (stress < 0) return respelled;
  let vowelsLeft = countVowels(word.slice(0, stress));
  return respelled.replace(new RegExp(`[${VOWELS}]`, "g"), (vowel) =>
    --vowelsLeft === 0 ? vowel + ACUTE : vowel,
  );
}

const countVowels = (text: string) => [...text].filter((letter) => VOWELS.includes(letter)).length;
